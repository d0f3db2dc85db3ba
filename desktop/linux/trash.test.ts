/*
 * Moves real files into a trash inside a temporary folder, then checks the names, the notes and
 * what a failed move leaves behind.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { moveToTrash } from './trash'

const root = mkdtempSync(join(tmpdir(), 'trash-'))
const trash = join(root, 'data', 'Trash')
// Keeps the trash in the test's folder instead of the home of whoever runs it.
beforeAll(() => vi.stubEnv('XDG_DATA_HOME', join(root, 'data')))
afterAll(() => {
  vi.unstubAllEnvs()
  rmSync(root, { recursive: true })
})

it('keeps things of one name apart, and notes where they came from', async () => {
  const path = join(root, '报告 1%.txt')
  for (const text of ['first', 'second']) {
    writeFileSync(path, text)
    await moveToTrash(path)
  }
  // A file without a note still occupies its name, so the folder moved next must become stray.2.
  writeFileSync(join(trash, 'files', 'stray'), 'without a note')
  mkdirSync(join(root, 'stray'))
  await moveToTrash(join(root, 'stray'))
  expect(readdirSync(join(trash, 'files')).sort()).toEqual(['stray', 'stray.2', '报告 1%.2.txt', '报告 1%.txt'])
  expect(readFileSync(join(trash, 'files', '报告 1%.2.txt'), 'utf8')).toBe('second')
  const note = readFileSync(join(trash, 'info', '报告 1%.2.txt.trashinfo'), 'utf8')
  expect(decodeURIComponent(/^Path=(.*)$/m.exec(note)?.[1] ?? '')).toBe(path)
  expect(note).toMatch(/^DeletionDate=\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d$/m)
})

it('leaves alone what it cannot move', async () => {
  await expect(moveToTrash(join(root, 'nothing'))).rejects.toThrow('ENOENT')
  await expect(moveToTrash(root)).rejects.toThrow() // the trash lies in it
  expect(statSync(root).isDirectory()).toBe(true)
  // Two reports and one folder make three notes. The missing path failed before a note was
  // written, and the note for root was removed after its rename failed.
  expect(readdirSync(join(trash, 'info'))).toHaveLength(3)
})
