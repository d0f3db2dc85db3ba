/*
 * Builds a test page with vite, serves it and opens it in a browser, once with our view and once
 * with react-markdown, chosen by the who parameter. For both lengths three rounds are run and the
 * medians compared. frameCost does the measuring: it gives a new page the start of a text, lets it
 * settle, then adds small pieces and divides the thread's time by their number.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Browser, chromium } from 'playwright-core'
import { build, preview } from 'vite'
import { findBrowser } from '../desktop/browser/find-browser.mjs'
import { median, ms, row, times } from './measure'

const root = join(import.meta.dirname, '..')
const answers = join(root, 'tests/demo/answers')

/** About as much as a quick model writes between two frames. */
const piece = 35
const frames = 20

/** A long answer while it streams in: the processor time of a frame, beside react-markdown with the same text. */
export async function main(): Promise<void> {
  const outDir = mkdtempSync(join(tmpdir(), 'bench-answer-'))
  await build({
    root,
    configFile: false,
    logLevel: 'error',
    base: './',
    resolve: { dedupe: ['react', 'react-dom'] },
    build: {
      outDir,
      target: 'chrome120',
      chunkSizeWarningLimit: 10_000,
      rolldownOptions: { input: join(root, 'bench/pages/answer.html') },
    },
  })
  // Port 0 takes a free one, so the address is read from the server afterwards.
  const server = await preview({ root, configFile: false, logLevel: 'error', build: { outDir }, preview: { port: 0 } })
  const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })
  const address = `${server.resolvedUrls?.local[0]}bench/pages/answer.html`
  try {
    for (const length of [20_000, 200_000]) {
      const ours: number[] = []
      const theirs: number[] = []
      // The two sides take turns, so a machine that grows slower slows both.
      for (let round = 0; round < 3; round++) {
        ours.push(await frameCost(browser, `${address}?who=ours`, length))
        theirs.push(await frameCost(browser, `${address}?who=theirs`, length))
      }
      const [mine, other] = [median(ours), median(theirs)]
      row(
        `A frame while an answer of ${length / 1000} kB grows`,
        ms(mine),
        `${times(mine, other)} react-markdown`,
        '0.2',
      )
    }
  } finally {
    await browser.close()
    await server.close()
    rmSync(outDir, { recursive: true, force: true })
  }
}

/** Headings, lists, tables, code and formulas, over and over. */
function longText(length: number): string {
  // Takes off a command at the start of a line: "#say Hello" becomes "Hello". Headings stay, as a
  // space or another # follows their first #.
  const texts = readdirSync(answers).map(name => readFileSync(join(answers, name), 'utf8').replace(/^#\w+ /gm, ''))
  const all = texts.join('\n\n')
  return all.repeat(Math.ceil(length / all.length)).slice(0, length)
}

async function frameCost(browser: Browser, address: string, length: number): Promise<number> {
  const page = await browser.newPage({ viewport: { width: 800, height: 800 } })
  await page.goto(address)
  // The page's own script sets grow, which may be later than the load.
  await page.waitForFunction(() => 'grow' in window)
  // 20 pieces of 35 make 700 characters more: of 20,700 the first 20,000 are put in at once,
  // before the count begins.
  const text = longText(length + piece * frames)
  await page.evaluate(start => window.grow(start), text.slice(0, length))
  await page.waitForTimeout(1500)
  const devtools = await page.context().newCDPSession(page)
  // Counts the time the thread really works, not the time that passes, so waiting for a frame
  // costs nothing.
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const spent = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    // TaskDuration is in seconds and has added up since the page began, hence the difference of
    // two readings below.
    return (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0) * 1000
  }
  const before = await spent()
  await page.evaluate(
    async ({ text, length, piece, frames }) => {
      // Hands over the whole text so far, not just the new piece, and waits for each step before
      // the next: 20,035 characters, then 20,070, up to 20,700.
      for (let i = 1; i <= frames; i++) await window.grow(text.slice(0, length + i * piece))
    },
    { text, length, piece, frames },
  )
  const cost = ((await spent()) - before) / frames
  await page.close()
  return cost
}
