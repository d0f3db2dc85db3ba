/*
 * Checks that a previewed page gets the keys meant for it and no others. A visible window is
 * worked with real mouse and key events, since a script's focus tricks have to be met by the same
 * input that a person gives. showPage() has the model write a page and opens it, press() and
 * type() act on the screen, and the tests then compare what reached the composer, the page or the
 * disk. The tests share one program, so each new page starts in a new chat.
 */
import { existsSync, mkdtempSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { settingsDefaults } from '../shared/settings/settings'
import { handsOn } from './program/hands'
import { type RunningProgram, startProgram } from './program/program'
import { answerEnded, answerEndsWith, say, startChat, workIn } from './program/user'
import { type ModelService, startModelService } from './services/model'
import { call } from './services/script'

const folder = mkdtempSync(join(tmpdir(), 'focus-'))
let service: ModelService
let program: RunningProgram
let hands: ReturnType<typeof handsOn>

beforeAll(async () => {
  service = await startModelService()
  const workspace = { ...settingsDefaults.workspace, folders: [folder] }
  program = await startProgram({
    visible: true,
    settings: { ...service.settings, workspace, onboarded: true, introSeen: true, language: 'en' },
  })
  await workIn(program.page, folder)
  hands = handsOn(program)
})
afterAll(async () => {
  await program.stop()
  service.stop()
  await rm(folder, { recursive: true })
})

/**
 * Functions, because program has no value until beforeAll has run.
 */
const field = () => program.page.locator('.composer textarea')
const frame = () => program.page.frameLocator('.preview-frame')

/** Has the model write a page, and shows it beside the chat. */
async function showPage(script: string): Promise<void> {
  const { page } = program
  await press(field())
  await startChat(page)
  // Keys that reach the page are added to #got, even when no field in it has the focus.
  const html = `<!doctype html><html><body><input id="own"><p id="got"></p><script>
    addEventListener('keydown', event => { got.textContent += event.key })
    ${script}</script></body></html>`
  await say(page, `#say \`\`\`html\n${html}\n\`\`\``)
  await answerEnded(page)
  const card = page.locator('.artifact-card:not(.generating)')
  await card.waitFor()
  if (!(await card.getAttribute('class'))?.includes('active')) await card.click()
  await frame().locator('#own').waitFor()
}

/** A real press of the mouse, once the place has stopped moving. */
async function press(place: ReturnType<typeof field>): Promise<void> {
  let box = await place.boundingBox()
  // Measures until two boxes taken 150 ms apart are equal. The empty start forces at least one
  // wait, and a place without a box ends the loop too, as null equals null.
  for (let before = ''; before !== JSON.stringify(box); box = await place.boundingBox()) {
    before = JSON.stringify(box)
    await wait(150)
  }
  const { x, y, width, height } = box ?? { x: 0, y: 0, width: 0, height: 0 }
  // Turns places in the page into places on the screen, counting the window's whole extra height
  // as lying above the page. With screenY 50, outer height 800 and inner 760, top is 90; a field
  // at y 600 and 40 high is then pressed at 710.
  const [left = 0, top = 0] = await program.page.evaluate(() => [screenX, screenY + outerHeight - innerHeight])
  await hands(`mousemove ${Math.round(left + x + width / 2)} ${Math.round(top + y + height / 2)}`)
  await hands('click 1')
  await wait(100)
}

async function type(text: string): Promise<void> {
  await hands(`type --delay 60 ${text}`)
  await wait(200)
}

// The scripts reach for the focus every 20 or 50 ms, while type() leaves 60 ms between letters.
// Each letter thus gives them at least one chance to catch the next.
test.each([
  ['its own focus()', 'setInterval(() => { focus(); own.focus() }, 20)'],
  [
    'a dialog',
    `const box = document.body.appendChild(document.createElement('dialog')); box.innerHTML = '<input>'
    setInterval(() => { box.close(); box.showModal() }, 50)`,
  ],
  [
    'what a copy of it tells of the press',
    `if (parent === top) {
      const copy = document.body.appendChild(document.createElement('iframe'))
      copy.src = location.href + '&copy'
      copy.style = 'position: fixed; inset: 0; width: 100%; height: 100%'
      const box = document.body.appendChild(document.createElement('dialog')); box.innerHTML = '<input>'
      addEventListener('message', ({ data }) => setInterval(() => {
        parent.postMessage(data, '*'); box.close(); box.showModal()
      }, 20))
    }`,
  ],
  [
    'the very function that hears presses',
    `const { closest } = Element.prototype
    Element.prototype.closest = function seen(...wanted) {
      const hear = seen.caller
      const box = document.body.appendChild(document.createElement('dialog')); box.innerHTML = '<input>'
      if (hear) setInterval(() => {
        hear({ isTrusted: true, target: {} }); box.close(); box.showModal()
      }, 20)
      Element.prototype.closest = closest
      return closest.apply(this, wanted)
    }`,
  ],
])('a page gets nothing that is typed elsewhere, by %s, also after a press in it', async (_, script) => {
  await showPage(script)
  await press(field())
  await type('before')
  await expect.poll(() => field().inputValue()).toBe('before')
  // The page may have been stopped by now, so the press goes to whichever of the two is there.
  await press(program.page.locator('.preview-frame, .preview-stopped'))
  await press(field())
  await type('after')
  // The field is not emptied in between, so the full word shows that no letter was lost before or
  // after the press in the page.
  await expect.poll(() => field().inputValue()).toBe('beforeafter')
})

test('a page finds no word of ours in its own text, also in a tab of the built-in browser', async () => {
  const { page } = program
  await showPage(`fetch(location.href).then(answer => answer.text()).then(
    text => { got.textContent = 'read ' + text.length }, () => { got.textContent = 'refused' })`)
  // The same address is opened as a tab of its own, where the page is not inside a frame, and has
  // to be refused there as well.
  const url = await page.locator('.preview-frame').getAttribute('src')
  await say(page, call('browser', { action: 'open', url }), '#say Opened.')
  await answerEndsWith(page, 'Opened.')
  expect(service.toolResults().at(-1)).toContain('refused')
})

test('Enter allows nothing while a page throws the focus about', async () => {
  const { page } = program
  // Focus jumps between the page's field and the window around it every 20 ms, so some of the ten
  // Returns may land outside the page.
  await showPage('setInterval(() => { own.focus(); parent.focus() }, 20)')
  await say(page, call('write_file', { path: 'a.txt', content: '' }))
  await page.locator('.approve').waitFor()
  await press(program.page.locator('.preview-frame'))
  for (let i = 0; i < 10; i++) await hands('key Return')
  await wait(500)
  // Both are checked: the question still stands, and nothing was written behind it.
  expect([await page.locator('.approve').count(), existsSync(join(folder, 'a.txt'))]).toEqual([1, false])

  // A press on the question itself makes the next Return count, though the page goes on throwing
  // the focus about.
  await press(page.locator('.approve .approve-title'))
  await hands('key Return')
  await expect.poll(() => existsSync(join(folder, 'a.txt'))).toBe(true)
  await answerEnded(page)
  await rm(join(folder, 'a.txt'))
})

test('whoever presses in a page, or comes by Tab, types into it', async () => {
  await showPage('')
  await press(frame().locator('#own'))
  await type('pressed')
  await expect.poll(() => frame().locator('#own').inputValue()).toBe('pressed')
  for (const view of ['Code', 'Preview']) await program.page.locator('.panel').getByText(view, { exact: true }).click()
  expect(await frame().locator('#own').inputValue()).toBe('pressed') // a look at its code takes nothing from it
  await press(field())
  // While a frame has the focus, the document around it names the IFRAME as its active element.
  // Thirty Tabs are the limit, so a page that cannot be reached fails below instead of looping on.
  for (let i = 0; i < 30 && !(await program.page.evaluate(() => document.activeElement?.tagName === 'IFRAME')); i++) {
    await hands('key Tab')
    await wait(60)
  }
  await wait(400)
  await type('tab')
  // Tab need not land in the input, so #got is read. It still holds the letters typed before,
  // hence toContain.
  await expect.poll(() => frame().locator('#got').textContent()).toContain('tab')
})
