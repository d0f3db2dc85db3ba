// Pictures of the gallery: node tests/gallery/shots.mjs [folder] [scene …]. Light, dark, Chinese, English. The scene
// "chat:files" is the window with that one of the recorded chats.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { createServer } from 'vite'

/**
 * Scenes can be named only after a folder, because the first argument is taken as the folder
 * whatever it says.
 */
const [folder = 'out/gallery', ...scenes] = process.argv.slice(2)
mkdirSync(folder, { recursive: true })

/**
 * Each run gets its own cache folder, so that packages prepared by an earlier run are not reused.
 * It is deleted in the finally block below.
 */
const cacheDir = mkdtempSync(join(tmpdir(), 'gallery-'))
const root = join(import.meta.dirname, '../..')
const server = await createServer({
  root,
  cacheDir,
  configFile: false,
  logLevel: 'error',
  optimizeDeps: { entries: ['tests/gallery/*.html'] }, // found late, a package makes the page load again
  server: { port: 0, hmr: false },
})
await server.listen()
/**
 * Port 0 lets the system choose a free port, so the address is known only once the server listens.
 * It already ends with a slash.
 */
const address = `${server.resolvedUrls.local[0]}tests/gallery/`

const browser = await chromium.launch({ executablePath: process.env.TAVRIN_BROWSER ?? '/usr/bin/chromium' })
// Without named scenes this makes 8 × 2 × 2 = 32 pictures, one after another. The finally block
// shuts everything down even if a scene fails.
try {
  for (const scene of scenes.length > 0
    ? scenes
    : ['kit', 'settings', 'dialog', 'logo', 'toasts', 'confirm', 'palette', 'drop']) {
    for (const theme of ['light', 'dark']) {
      for (const lang of ['zh', 'en']) await shoot({ scene, theme, lang })
    }
  }
} finally {
  await browser.close()
  await server.close()
  rmSync(cacheDir, { recursive: true, force: true })
}

async function shoot({ scene, theme, lang }) {
  // "chat:files" gives "files", which also names the picture, as in files-light-zh.png. Any other
  // scene leaves this undefined and goes to index.html.
  const chat = /^chat:(.+)/.exec(scene)?.[1]
  const viewport = chat ? { width: 1000, height: 2400 } : { width: 780, height: 890 }
  // A plain scene comes out at 1560 × 1780 pixels, twice its viewport; a chat is tall already and
  // stays at 1000 × 2400.
  const page = await browser.newPage({ viewport, deviceScaleFactor: chat ? 1 : 2 })
  page.on('pageerror', error => console.error(scene, error.message))
  page.on('console', message => message.type() === 'error' && console.error(scene, message.text()))
  if (chat) {
    await page.goto(`${address}window.html?${new URLSearchParams({ chat, narrow: '1', theme, lang })}`)
    await page.waitForSelector('.msg')
  } else {
    await page.goto(`${address}index.html?${new URLSearchParams({ scene, theme, lang })}`)
    await page.waitForSelector('body.ready', { state: 'attached' })
  }
  // States are forced before the pause, so that transitions they set off are over as well.
  await forceStates(page)
  await page.evaluate(() => document.fonts.ready)
  await page.waitForTimeout(900) // entrances are over
  await page.screenshot({ path: join(folder, `${chat ?? scene}-${theme}-${lang}.png`) })
  await page.close()
}

/** Elements with data-force="hover" are drawn as if the pointer were on them. */
async function forceStates(page) {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('DOM.enable')
  await devtools.send('CSS.enable')
  // The document has to be requested first: node ids for the query start from its root.
  const { root: document } = await devtools.send('DOM.getDocument')
  const { nodeIds } = await devtools.send('DOM.querySelectorAll', { nodeId: document.nodeId, selector: '[data-force]' })
  for (const nodeId of nodeIds) {
    const { attributes } = await devtools.send('DOM.getAttributes', { nodeId })
    // Attributes come as one flat list of names and values in turn, so the value stands right
    // after its name: class, btn, data-force, hover gives "hover".
    const state = attributes[attributes.indexOf('data-force') + 1]
    await devtools.send('CSS.forcePseudoState', { nodeId, forcedPseudoClasses: state.split(' ') })
  }
}
