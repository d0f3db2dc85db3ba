/*
 * Runs the program on an X display and lets a scripted model use the computer there, then compares
 * what reached two terminals, a red Bank and a blue Notes, with what the user allowed. The chat
 * message itself carries the model's calls, so a test is mostly one message followed by clicks on
 * the cards it brings up. The program, the model service and both terminals are shared, and the
 * tests depend on their order: the settings test needs Notes as the first test allowed it.
 */
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { settingsDefaults } from '../shared/settings/settings'
import { accessibilityFindings } from './program/accessibility'
import { handsOn } from './program/hands'
import { type RunningProgram, startProgram } from './program/program'
import { openSettingsTab, say, startChat } from './program/user'
import { XApps } from './program/x-apps'
import { type ModelService, startModelService } from './services/model'
import { call } from './services/script'

/**
 * Gives one call in the script's notation: act('wait', { duration: 1 }) becomes #call computer
 * {"action":"wait","duration":1}.
 */
const act = (action: string, args: object = {}) => `#call computer ${JSON.stringify({ action, ...args })}`

let service: ModelService
let program: RunningProgram
let hands: ReturnType<typeof handsOn>
let apps: XApps
let notes: Awaited<ReturnType<XApps['terminal']>>
let bank: typeof notes

beforeAll(async () => {
  service = await startModelService()
  const power = { ...settingsDefaults.power, mode: 'full' as const }
  const memory = { ...settingsDefaults.memory, auto: false } // its requests would come between those looked at
  program = await startProgram({
    visible: true,
    env: { TAVRIN_COMPUTER_EDGE: '1600', TAVRIN_COMPUTER_PNG: '1' },
    settings: {
      ...service.settings,
      onboarded: true,
      introSeen: true,
      language: 'en',
      autoTitle: false,
      power,
      memory,
    },
  })
  hands = handsOn(program)
  apps = new XApps(program.display)
  // Bank starts at 300,200 and Notes at 100,100. The point 200,200 lies left of Bank and so hits
  // Notes, while 600,450 is meant for Bank; the coordinates in the tests depend on these
  // positions.
  bank = await apps.terminal('Bank', '60x20+300+200', '-bg', '#ff0000')
  notes = await apps.terminal('Notes', '60x20+100+100', '-bg', '#0000ff')
})
afterAll(async () => {
  // The terminals run on the program's display, so they are closed while it still exists.
  apps.close()
  await program.stop()
  service.stop()
})

/**
 * Arguments are joined by #then, which makes them successive steps, whereas calls joined by a
 * space stay within one step.
 */
const ask = (...steps: string[]) => say(program.page, `On my computer: ${steps.join(' #then ')}`)
const results = () => service.toolResults()
const pill = () =>
  program.page
    .context()
    .pages()
    .find(page => page.url().includes('overlay.html'))
const pillSays = (text: string) => expect.poll(() => pill()?.getByRole('status').textContent()).toContain(text)
/**
 * A command that fails counts as an empty window title, so the answer is then false and not an
 * error.
 */
const ourWindowIsUp = async () => (await hands('getactivewindow getwindowname').catch(() => '')).includes('Tavrin')

test('the model works in the app that the user allowed, and neither sees nor reaches the one behind it', async () => {
  await ask(
    act('request_access', { apps: ['notes', 'bank'] }),
    act('screenshot'),
    act('left_click', { coordinate: [600, 450] }),
    [
      act('left_click', { coordinate: [200, 200] }),
      act('type', { text: 'Milk 和 tea' }),
      act('key', { text: 'Esc' }),
    ].join(' '),
    '#say Written.',
  )
  const card = program.page.locator('.approve')
  await card.locator('.approve-app', { hasText: 'Bank' }).getByText('Not allowed').click()
  await card.getByRole('checkbox').check()
  await card.getByRole('button', { name: /^Allow/ }).click()
  await program.page.locator('.md', { hasText: 'Written.' }).waitFor()

  expect([notes.typed(), bank.typed()]).toEqual(['Milk 和 tea\u001b', ''])
  expect(results()[1]).toMatch(/^The screen \(1600×1000\)\. .*Painted over \(not allowed\): Bank \[300, 200, /)
  expect(results()[2]).toContain("that is in Bank, which you haven't been allowed to use")
  const [, png = ''] = /data:image\/png;base64,([^"]+)/.exec(JSON.stringify(service.lastAsked()?.messages)) ?? []
  const pixels = await sharp(Buffer.from(png, 'base64')).ensureAlpha().raw().toBuffer()
  // The copy into a new Uint8Array has a buffer of its own that starts at zero, while a Buffer may
  // be a window into a larger one. Four bytes are read as one little-endian number: blue, 00 00 ff
  // ff, becomes 0xffff0000, and red, ff 00 00 ff, becomes 0xff0000ff.
  const colours = new Set(new Uint32Array(new Uint8Array(pixels).buffer))
  expect([colours.has(0xffff0000), colours.has(0xff0000ff)]).toEqual([true, false]) // blue, and no pixel of red
  await expect.poll(ourWindowIsUp).toBe(true)
})

test('the mouse pauses it, the pill hands the computer back, and Escape stops it in the middle of a text', async () => {
  const before = notes.typed()
  const look = act('screenshot')
  const typing = [look, act('open_application', { app: 'Notes' }), act('type', { text: 'x'.repeat(5000) })]
  await ask(look, act('wait', { duration: 1 }), typing.join(' '))
  let x = 0
  // The pointer alternates between x 1500 and 1501, so a repeated poll still moves it; at an
  // unchanged place there would be no movement to notice.
  const paused = () => hands(`mousemove ${1500 + (x++ % 2)} 900`).then(() => pill()?.getByText('Continue').count())
  await expect.poll(paused).toBe(1)
  await program.page.locator('.computer-step.held').waitFor({ state: 'attached' })
  const overlay = pill()
  expect(overlay && (await accessibilityFindings(overlay))).toEqual([])
  // A real click at a point on the screen, where the pill's button has to be; a new place or size
  // of the pill needs new numbers here.
  await hands('mousemove 990 34 click 1')

  await pillSays('xxx')
  await expect.poll(notes.typed).toContain('xxx')
  await hands('key Escape')
  await expect.poll(ourWindowIsUp).toBe(true)
  // Cuts off what earlier tests typed. Of 5000 letters at least 3 and at most 2000 may have
  // arrived, and an Escape that got through to Notes would break the pattern.
  expect(notes.typed().slice(before.length)).toMatch(/^x{3,2000}$/)
  expect(await program.page.locator('.composer textarea').inputValue()).toBe('')
})

// Under X the middle button pastes the selected text, so a click with it can write into an app.
test('an app that may only be clicked gets no text by the middle button', async () => {
  await ask(
    act('request_access', { apps: ['bank'] }),
    act('screenshot'),
    act('middle_click', { coordinate: [600, 450] }),
    '#say Tried.',
  )
  const card = program.page.locator('.approve')
  await card.getByRole('radio', { name: 'Click only' }).click()
  await card.getByRole('button', { name: /^Allow/ }).click()
  await program.page.locator('.md', { hasText: 'Tried.' }).waitFor()
  expect(results().at(-1)).toContain('Bank is click-only')
})

test('the settings show what the model would see, and an app taken off the list is hidden again', async () => {
  const { page } = program
  await openSettingsTab(page, 'Computer use')
  await apps.run('xdotool', 'search', '--class', 'Notes', 'windowraise')
  const hidden = async () => {
    await page.getByRole('button', { name: 'Check', exact: true }).click()
    return page.locator('.computer-check .s-hint > span').textContent()
  }
  await expect.poll(hidden).toMatch(/: (Bank, Tavrin|Tavrin, Bank)$/)
  await page.locator('.allowed-app .icon-btn').click()
  await expect.poll(hidden).toContain('Notes')
})

test('a workflow’s agent asks on the card of its run, gets no more than was chosen there, and gives the screen back', async () => {
  const { page } = program
  await page.keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await startChat(page)
  const steps = [act('request_access', { apps: ['notes'] }), act('screenshot'), act('type', { text: 'Unasked' })]
  const job = JSON.stringify(`On my computer: ${steps.join(' #then ')}`)
  await ask(call('workflow', { script: `export const meta = { name: 'write' }\nreturn await agent(${job})` }))
  await page.getByRole('button', { name: /^Run/ }).click()
  await page.locator('.wf-ask').getByRole('radio', { name: 'Click only' }).click()
  // Puts Notes in front first, or the later check that our window is up would prove nothing.
  await apps.run('xdotool', 'search', '--class', 'Notes', 'windowactivate', '--sync')
  await page.locator('.wf-ask .btn-primary').click()
  await expect.poll(() => JSON.stringify(service.requests.slice(-3))).toContain('Notes is click-only')
  await expect.poll(ourWindowIsUp).toBe(true)
  expect(notes.typed()).not.toContain('Unasked')
})

test('for a question of another tool our window comes up, with Escape for itself, and then the app has the keyboard', async () => {
  const { page } = program
  await startChat(page)
  const click = act('left_click', { coordinate: [200, 200] })
  const run = call('workflow', { script: "export const meta = { name: 'count' }\nreturn 1" })
  await ask(act('request_access', { apps: ['notes'] }), act('screenshot'), click, run, act('type', { text: 'Honey' }))
  await page
    .locator('.approve')
    .getByRole('button', { name: /^Allow/ })
    .click()
  const start = page.getByRole('button', { name: /^Run/ })
  await start.waitFor()
  await expect.poll(ourWindowIsUp).toBe(true)
  // Here Escape belongs to our window and must not end the task, or Honey would not be typed.
  await hands('key Escape')
  await start.click()
  await expect.poll(notes.typed).toContain('Honey')
})
