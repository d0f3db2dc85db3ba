/*
 * Drives real zenity dialogs on a display of the test's own and checks what the caller gets back.
 * A dialog's pending promise goes to answer, which presses keys through xdotool until it settles.
 * Folding is checked without a window.
 */
import { once } from 'node:events'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { dialogs, folded } from './dialogs'
import { TestSession } from './session.fixture'

const session = new TestSession()

beforeAll(async () => {
  await session.startDisplay()
  for (const [name, value] of Object.entries(session.env)) vi.stubEnv(name, value)
  await session.startWindowManager()
})
afterAll(async () => {
  await session.close()
  vi.unstubAllEnvs()
})

/** Presses the keys until the dialog has taken them. */
async function answer<T>(dialog: Promise<T>, ...keys: string[]): Promise<T> {
  let open = true
  void dialog.then(() => {
    open = false
  })
  const find = ['search', '--onlyvisible', '--name', '^Desk$']
  // The window may not be there at the first try, or may miss a key, so the presses are repeated.
  // The pause gives a closing dialog time to settle its promise.
  while (open) {
    await once(session.start('xdotool', [...find, 'windowfocus', 'key', ...keys]), 'exit')
    await wait(200)
  }
  await once(session.start('xdotool', ['keyup', ...keys]), 'exit') // the dialog may have gone before it came up again
  return dialog
}

it('a question is answered by the button that was pressed, and cancelled by Escape', async () => {
  const message = 'Delete <b>all</b> of C:\\new?'
  const question = { title: 'Desk', message, buttons: ['Delete', 'Keep', 'Cancel'], default: 0, cancel: 2 }
  expect(await answer(dialogs.ask(null, question), 'Return')).toBe(0)
  // Default and cancel are both 2 here: 'Delete' stays the accepting button, but Return falls on
  // 'Cancel', whose exit code and empty output lead back to 2.
  expect(await answer(dialogs.ask(null, { ...question, default: 2 }), 'Return')).toBe(2)
  expect(await answer(dialogs.ask(null, question), 'Escape')).toBe(2)
})

it('long texts are broken between words and characters', () => {
  const width = (line: string) => [...line].reduce((sum, letter) => sum + (letter > '\u2e80' ? 2 : 1), 0)
  const text = `Stop?\n\n${'Background commands are stopped. '.repeat(5)}\n${'后台的 3 个命令会停掉。'.repeat(9)}`
  const lines = folded(text).split('\n')
  expect(folded(text).replaceAll('\n', '')).toBe(text.replaceAll('\n', ''))
  // Blanks never move to a new line, so they may hang over the limit and aren't counted.
  expect(Math.max(...lines.map(line => width(line.trimEnd())))).toBeLessThan(67)
  expect(lines.filter(line => /^(，|。|\w+$)/.test(line))).toEqual([])
  expect(folded('/a/path/without/any/blank/'.repeat(9))).not.toContain('\n')
})

it('a file to save gets the ending that belongs to it', async () => {
  const filters = [{ name: 'PDF', extensions: ['pdf'] }]
  const save = (name: string) => dialogs.save(null, { title: 'Desk', path: join(session.home, name), filters })
  expect(await answer(save('报告 1'), 'Return')).toBe(join(session.home, '报告 1.pdf'))
  expect(await answer(save('x.pdf'), 'Escape')).toBeNull()
  vi.stubEnv('LC_ALL', 'es_ES.UTF-8') // not installed here
  // The typed letter replaces the whole suggested name. Without the CHARSET that zenity is given,
  // it would come back as a question mark.
  expect(await answer(save('x.pdf'), 'ctrl+a', 'eacute', 'Return')).toBe(join(session.home, 'é.pdf'))
  expect(await answer(save('María'), 'Return')).toBe(join(session.home, 'María.pdf'))
})
