/*
 * Checks how renameNew orders and retries its steps, on real files in a temporary folder. The
 * functions of node:fs/promises do their real work but are spied on, so single calls can be made
 * to fail. The platform is switched by hand, since only Windows gets retries.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { open, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { removeTemporary, renameNew } from './just-written'

vi.mock('node:fs/promises', { spy: true })

test('on Windows a scanner that holds a new file for a moment does no harm', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'new-'))
  const { platform } = process
  onTestFinished(() => {
    Object.defineProperty(process, 'platform', { value: platform })
    rmSync(folder, { recursive: true, force: true })
  })
  const held = Object.assign(new Error('held'), { code: 'EPERM' })
  const [from, to] = [join(folder, 'a'), join(folder, 'b')]
  writeFileSync(from, '')
  Object.defineProperty(process, 'platform', { value: 'linux' })
  vi.mocked(rename).mockRejectedValueOnce(held)
  await expect(renameNew(from, to)).rejects.toThrow('held')

  Object.defineProperty(process, 'platform', { value: 'win32' })
  // Two refusals cost two waits of 100 ms, well below the 5000 ms allowed; the third try renames
  // for real.
  vi.mocked(rename).mockRejectedValueOnce(held).mockRejectedValueOnce(held)
  await renameNew(from, to)
  expect(readdirSync(folder)).toEqual(['b'])
  // The first name is gone by now, so lstat fails before a rename is tried.
  await expect(renameNew(from, to)).rejects.toThrow('ENOENT')
  vi.mocked(rm).mockRejectedValueOnce(held)
  await removeTemporary(folder)
})

test('a file has its name only once the disk has its content, which no power cut then takes away', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'new-'))
  const [from, to] = [join(folder, 'a'), join(folder, 'b')]
  writeFileSync(from, 'content')
  const file = await open(from)
  const sync = vi.spyOn(Object.getPrototypeOf(file), 'sync')
  onTestFinished(async () => {
    sync.mockRestore()
    await file.close()
    rmSync(folder, { recursive: true })
  })
  vi.mocked(rename).mockClear()
  await renameNew(from, to)
  const [synced = Infinity] = sync.mock.invocationCallOrder
  // Both spies number their calls from one shared counter. Had either not been called, Infinity
  // would be compared with 0 and fail.
  expect(synced).toBeLessThan(vi.mocked(rename).mock.invocationCallOrder[0] ?? 0)
  sync.mockRejectedValue(new Error('EIO'))
  await expect(renameNew(to, from)).rejects.toThrow('EIO')
  expect(readdirSync(folder)).toEqual(['b'])
})
