/*
 * Lists one real folder with both entriesIn and eachEntryIn while every Dirent claims to be a
 * link. Both must ask lstat for the truth and agree on it.
 */
import { type Dirent, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { lacks } from '../../../tests/lacks'
import { eachEntryIn, entriesIn } from './look'
import { listAsInOneDrive } from './one-drive.fixture'

test.skipIf(lacks.links)('what OneDrive keeps is listed as it lies there, though Windows tells of links', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'look-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  mkdirSync(join(folder, 'a folder'))
  writeFileSync(join(folder, 'file'), '')
  symlinkSync('file', join(folder, 'link'))
  // The mocks sit on Dirent.prototype, so what asItLies sets on an entry itself wins over them.
  // The real link keeps the mocked answers.
  listAsInOneDrive()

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
