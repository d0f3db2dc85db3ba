/*
 * Pins the platform to Windows and checks that EBUSY and a refused rename name the path as held
 * elsewhere, while a refused open does not.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { failureText } from './failure-text'

test('on Windows, what is open in another program is told from what may not be changed', () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  onTestFinished(() => void vi.restoreAllMocks())
  const failure = (code: string, syscall: string) =>
    failureText(Object.assign(new Error(`${code}: ${syscall}`), { code, syscall, path: 'C:\\docs' }))
  // The last message already begins with its code, which is not repeated.
  expect([failure('EBUSY', 'unlink'), failure('EPERM', 'rename'), failure('EPERM', 'open')]).toEqual([
    expect.stringContaining('C:\\docs 正在别的程序里打开着'),
    expect.stringContaining('C:\\docs 正在别的程序里打开着'),
    'EPERM: open',
  ])
})
