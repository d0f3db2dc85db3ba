/*
 * Checks how resolveToolPath reads a leading ~, with a real folder below the home folder, and
 * which names fitsWindows lets pass.
 */
import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { fitsWindows, resolveToolPath } from './tool-path'

test('a path from the home folder leads there, and makes no folder named ~', async () => {
  const project = join(homedir(), 'project')
  mkdirSync(project, { recursive: true })
  expect(await resolveToolPath('~/project/a.txt', [project])).toBe(join(project, 'a.txt'))
  expect(await resolveToolPath('~$a.docx', [project])).toBe(join(project, '~$a.docx')) // a lock of Word's
  // Both lie above the project and are refused. The message names the full path, which shows that
  // ~ was replaced before the check.
  for (const path of ['~', '~/a.txt']) await expect(resolveToolPath(path, [project])).rejects.toThrow(homedir())
})

test('names that Windows would hide or never let go of are told from others', () => {
  const good = ['Größen (neu).csv', '.gitignore', 'Console.txt', 'com.txt', 'null', 'a – b & Co.txt']
  const bad = ['Angebot: Schäfer.txt', 'Müller & Co.', 'Liste ', 'nul', 'AUX.txt', 'com1.tar.gz', 'Warum?.txt', 'a|b']
  // Names of devices count only when whole: null and com.txt pass, nul and com1.tar.gz don't.
  expect([...good, ...bad].filter(fitsWindows)).toEqual(good)
})
