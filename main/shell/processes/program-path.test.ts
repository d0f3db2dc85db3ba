/*
 * Checks how a bare program name becomes a Windows path, and which directory entries count as
 * programs. The first test hands in its own environment and lookup, so it needs neither Windows
 * nor a disk; the second uses real links in a temporary folder.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { lacks } from '../../../tests/lacks'
import { isProgram } from '../disk/look'
import { windowsProgram } from './program-path'

test('a program is looked for in the folders of the system, and never where it is to run', () => {
  const env = { PATH: '.;tools;C:\\Git\\cmd;D:\\more', SystemRoot: 'C:\\Windows' }
  // The hits in "." and "tools" must be ignored: both folders are relative and get filtered out,
  // so git comes from D:\more.
  const isThere = (path: string) => ['git.exe', 'tools\\git.exe', 'D:\\more\\git.exe'].includes(path)
  expect(['git', 'node', 'C:\\x\\a.exe', '.\\a'].map(name => windowsProgram(name, env, isThere))).toEqual([
    'D:\\more\\git.exe',
    'C:\\Windows\\System32\\node.exe',
    'C:\\x\\a.exe',
    '.\\a',
  ])
})

test.skipIf(lacks.links)(
  'a program may be a link that nobody can follow, as Windows has them, but none to nothing',
  () => {
    const folder = mkdtempSync(join(tmpdir(), 'programs-'))
    onTestFinished(() => rmSync(folder, { recursive: true }))
    writeFileSync(join(folder, 'program'), '')
    mkdirSync(join(folder, 'folder'))
    // A link to itself: it exists, but following it ends in a loop.
    symlinkSync('alias', join(folder, 'alias'))
    symlinkSync('gone', join(folder, 'dead'))
    const names = ['program', 'folder', 'alias', 'dead', 'missing', 'program/x']
    expect(names.filter(name => isProgram(join(folder, name)))).toEqual(['program', 'alias'])
  },
)
