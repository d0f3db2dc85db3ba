import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { expect, test } from 'vitest'
import { hasWine } from '../scripts/windows.mjs'
import { openDisplay } from './program/display'

/** These tests work the mouse and the keyboard, so they get a screen of their own. */
test.runIf(hasWine())(
  'on Windows, the model’s hands work in other programs, and Escape is heard there',
  async () => {
    const display = await openDisplay()
    const script = join(import.meta.dirname, '../scripts/windows.mjs')
    const tests = ['desktop/win32/hands/', 'desktop/win32/keys']
    const env = { ...process.env, DISPLAY: display.name, OWN_SCREEN: '1', NO_COLOR: '1' }
    const { stdout } = await promisify(execFile)(process.execPath, [script, 'test', ...tests], { env }).finally(
      display.close,
    )
    expect(stdout).toMatch(/Tests +8 passed \(8\)/)
  },
  400_000,
)
