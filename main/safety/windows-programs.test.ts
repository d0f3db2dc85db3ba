/*
 * Checks which names count as batch files, against empty files in a workspace, and how words come
 * apart after being joined into one line.
 */
import { expect, test } from 'vitest'
import { Workspace } from '../workspace/workspace.fixture'
import { asProgramsRead, isBatchFile } from './windows-programs'

test('batch files are told from other programs, also without their ending', () => {
  const { root } = new Workspace({ 'gradlew.bat': '', gradlew: '', 'tool.cmd': '', 'tool.ps1': '', 'app.exe': '' })
  const names = ['./gradlew', './tool', './tool.cmd', './app', './app.exe', './missing', 'no-such-program']
  // `./tool` is not among them, since `tool.ps1` is found before `tool.cmd`.
  expect(names.filter(name => isBatchFile(name, [root]))).toEqual(['./gradlew', './tool.cmd'])
})

test('words are cut apart as a program does that gets them from Windows PowerShell', () => {
  // In the second case the word's own quote closes the one put around it, so the blank after `y`
  // cuts.
  const cases: [string[], string[]][] = [
    [
      ['log', 'a b', 'C:\\my folder\\'],
      ['log', 'a b', 'C:\\my folder\\'],
    ],
    [['x "y --output=a'], ['x y', '--output=a']],
    [['print("a b")'], ['print(a b)']],
    [['{\\"a\\": 1}'], ['{"a": 1}']],
  ]
  for (const [given, read] of cases) expect(asProgramsRead(given)).toEqual(read)
})
