import { expect, it, vi } from 'vitest'
import { createShell } from './shell'

it('opens addresses of the web and of mail, and nothing else that a page may ask for', async () => {
  const open = vi.fn(async () => '')
  const shell = createShell({ open, showInFolder: async () => {}, trash: async () => {} })
  const refused = ['file:///etc/passwd', 'javascript:1', 'smb://host/x', 'ms-settings:x', '/bin/sh', '--version', '']
  for (const address of refused) expect([address, await shell.openAddress(address)]).toEqual([address, false])
  expect(open).not.toHaveBeenCalled()
  expect(await shell.openAddress('HTTPS://example.com/a b?c=$(id)')).toBe(true)
  expect(open).toHaveBeenCalledWith('https://example.com/a%20b?c=$(id)')
  expect(await shell.openPath('/no/such/file')).not.toBe('')
})

it('opens a thing once for a double click, and again for a later one', async () => {
  vi.useFakeTimers()
  const open = vi.fn(async () => '')
  const shell = createShell({ open, showInFolder: async () => {}, trash: async () => {} })
  const click = () => shell.openAddress('https://example.com/')
  expect([await click(), await click()]).toEqual([true, true])
  expect(open).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(500)
  await click()
  expect(open).toHaveBeenCalledTimes(2)
  vi.useRealTimers()
})
