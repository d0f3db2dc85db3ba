import { expect, test } from 'vitest'
import { windowsProgram } from './program-path'

test('a program is looked for in the folders of the system, and never where it is to run', () => {
  const env = { PATH: '.;tools;C:\\Git\\cmd;D:\\more', SystemRoot: 'C:\\Windows' }
  const isThere = (path: string) => ['git.exe', 'tools\\git.exe', 'D:\\more\\git.exe'].includes(path)
  expect(['git', 'node', 'C:\\x\\a.exe', '.\\a'].map(name => windowsProgram(name, env, isThere))).toEqual([
    'D:\\more\\git.exe',
    'C:\\Windows\\System32\\node.exe',
    'C:\\x\\a.exe',
    '.\\a',
  ])
})
