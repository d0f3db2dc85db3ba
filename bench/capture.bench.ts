/*
 * Times the way from the screenshot shortcut to an overlay that covers the screen, with and
 * without a preparing call beforehand, and then compares the program's own screen capture as a
 * JPEG with a package. The program runs visibly on a display of its own. This process connects to
 * the same display over X11, so it sees the overlay from outside the program.
 */
import { createRequire } from 'node:module'
import { setTimeout as wait } from 'node:timers/promises'
import { createX11Screen } from '../desktop/linux/screen'
import { call, connectX11, type X11 } from '../desktop/linux/x11'
import { pictures } from '../desktop/system/pictures'
import { settingsDefaults } from '../shared/settings/settings'
import { handsOn } from '../tests/program/hands'
import { type RunningProgram, startProgram } from '../tests/program/program'
import { ms, race, row, times } from './measure'

/**
 * Loaded with require and given its type by hand.
 */
const screenshot: () => Promise<Buffer> = createRequire(import.meta.url)('screenshot-desktop')

export async function main(): Promise<void> {
  // The window stays: no wait for it to go is part of the time.
  const settings = { onboarded: true, introSeen: true, capture: { ...settingsDefaults.capture, hideWindow: false } }
  const program = await startProgram({ visible: true, settings })
  // The variable belongs to the whole process, so its old value is kept and put back in the end,
  // also when there is no X11 connection.
  const display = process.env.DISPLAY
  process.env.DISPLAY = program.display
  try {
    const x11 = await connectX11()
    if (!x11) return
    const { prepared, cold } = await race(7, {
      prepared: () => freeze(program, x11, true),
      cold: () => freeze(program, x11, false),
    })
    row('screenshot: key to overlay, prepared', ms(prepared), '', '150 ms')
    row('screenshot: key to overlay, not prepared', ms(cold), '', '400 ms')
    const screen = await createX11Screen(x11, pictures)
    // Takes the first picture of the capture and encodes it at quality 95; the result is dropped,
    // as only the time counts.
    const grab = async () => void (await [...(await screen.capture()).values()][0]?.jpeg(95))
    const { ours, theirs } = await race(7, { ours: grab, theirs: async () => void (await screenshot()) })
    row('a JPEG of the screen', ms(ours), `${times(ours, theirs)} the package screenshot-desktop`, '1 times')
    x11.client.terminate()
  } finally {
    // Assigning undefined would store the text "undefined", so a variable that wasn't set is
    // deleted.
    if (display) process.env.DISPLAY = display
    else delete process.env.DISPLAY
    await program.stop()
  }
}

async function freeze(program: RunningProgram, x11: X11, prepare: boolean): Promise<number> {
  const { page } = program
  if (prepare) await page.evaluate(() => window.zivel.invoke('capture:prepare'))
  // Both cases wait equally long before the key, so they differ only in the preparation.
  await page.waitForTimeout(1500)
  const pressed = performance.now()
  await page.keyboard.press('Control+Shift+S')
  while (!(await screenIsCovered(x11))) await wait(2)
  const time = performance.now() - pressed
  // Closes the overlay after the time is taken; left open, it would make the next run end at once.
  await handsOn(program)('key Escape')
  return time
}

/** By the window that has the keyboard. The keyboard alone tells nothing: a new window may get it while still unseen. */
async function screenIsCovered({ client, root, size }: X11): Promise<boolean> {
  // The focus may be no real window, or one that has just gone. Its geometry then fails, which
  // counts as not covered yet.
  const { focus } = await call<{ focus: number }>(done => client.GetInputFocus(done))
  const place = await call<{ xPos: number; width: number }>(done => client.GetGeometry(focus, done)).catch(() => null)
  return focus !== root && place?.xPos === 0 && place.width === size.width
}
