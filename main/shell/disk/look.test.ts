import { Dirent, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { lacks } from '../../../tests/lacks'
import { eachEntryIn, entriesIn } from './look'

test.skipIf(lacks.links)('what OneDrive keeps is listed as it lies there, though Windows tells of links', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'look-'))
  const { platform } = process
  onTestFinished(() => {
    Object.defineProperty(process, 'platform', { value: platform })
    vi.restoreAllMocks()
    rmSync(folder, { recursive: true })
  })
  mkdirSync(join(folder, 'a folder'))
  writeFileSync(join(folder, 'file'), '')
  symlinkSync('file', join(folder, 'link'))
  Object.defineProperty(process, 'platform', { value: 'win32' })
  vi.spyOn(Dirent.prototype, 'isSymbolicLink').mockReturnValue(true)
  vi.spyOn(Dirent.prototype, 'isDirectory').mockReturnValue(false)
  vi.spyOn(Dirent.prototype, 'isFile').mockReturnValue(false)

  const kind = (entry: Dirent) => [entry.name, entry.isDirectory(), entry.isFile(), entry.isSymbolicLink()]
  const kinds = [
    ['a folder', true, false, false],
    ['file', false, true, false],
    ['link', false, false, true],
  ]
  expect(entriesIn(folder).map(kind).sort()).toEqual(kinds)
  const each: unknown[][] = []
  for await (const entry of eachEntryIn(folder)) each.push(kind(entry))
  expect(each.sort()).toEqual(kinds)
})
