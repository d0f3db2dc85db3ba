import { dirname, join, relative, sep } from 'node:path'
import { fileKind, isDocument } from '../../../shared/formats/file-kinds'
import { isInsideFolders } from '../../shell'
import { isThere } from '../../shell/disk/is-there'
import { readProjectInstructions } from '../files/project-instructions'
import { entersWorktrees } from '../git/own-worktrees'
import { type ChangedFiles, canBeChecked, hasMarkersLeft } from './check-changed-files'
import { detectTestCommand, testCommandIn } from './test-command'

export interface ChangeCheckPlan {
  /** To be checked for syntax; or, when the model has run the tests, what it changed. */
  files: string[]
  /** Runs the tests. */
  command?: { command: string; cwd: string }
  /** The tests that the model has run itself, and that passed. */
  modelRan?: string
  /** Tests that only the model can tell whether to run. They haven't been since the change. */
  untested?: string
}

export interface ChangedWork {
  roots: readonly string[]
  changed: ChangedFiles
  /** Whether commands are allowed. */
  commands: boolean
  /** The user's words. */
  said: string
  /** The last test or build that the model ran after its last change. */
  modelTest: { command: string; ok: boolean } | null
}

/** How the changes of a turn can be checked. Null when there is nothing to check. */
export async function planChangeCheck({
  roots,
  changed,
  commands,
  said,
  modelTest,
}: ChangedWork): Promise<ChangeCheckPlan | null> {
  const own = [...changed.keys()].filter(path => roots.some(root => !entersWorktrees(root, path)))
  const existing = await filterAsync(own, async path => !isDocument(path) && (await isThere(path)))
  if (existing.length === 0) return null
  const unmerged = await filterAsync(existing, path => hasMarkersLeft(path, changed.get(path)?.backup))
  if (unmerged.length > 0) return { files: unmerged } // whatever the tests say
  if (modelTest?.ok === false) return null // it has seen the failure

  const root = folderOfMost(existing, roots)
  const files = existing.filter(canBeChecked)
  const tests = commands && root ? await testsOf(existing[0] ?? root, root) : null
  // Where there are tests, a build that succeeds says nothing of them.
  const areRun = (command: string) => !tests || command.includes(tests.command) || runsTests.test(command)
  if (modelTest && areRun(modelTest.command)) return { files: existing, modelRan: modelTest.command }
  // What instructions and the user say of tests, the model understands, and patterns don't.
  if (tests && !tests.isTold && !speaksOfTests.test(said)) return { files, command: tests }
  if (tests && existing.some(path => fileKind(path) === 'code')) return { files, untested: callFor(tests, roots[0]) }
  return files.length > 0 ? { files } : null
}

/** Commands run in the first folder unless they are given another one. */
const callFor = ({ command, cwd }: ProjectTests, first: string | undefined) =>
  `\`${command}\`${cwd === first ? '' : ` with cwd \`${cwd}\``}`

interface ProjectTests {
  command: string
  cwd: string
  /** There are instructions for working there. */
  isTold: boolean
}

/** The open folder may hold the project only further down, on the way to what was changed. */
async function testsOf(file: string, root: string): Promise<ProjectTests | null> {
  let isTold = false
  const names = isInsideFolders(file, [root]) ? relative(root, dirname(file)).split(sep).filter(Boolean) : []
  for (const cwd of [root, ...names.map((_, i) => join(root, ...names.slice(0, i + 1)))]) {
    const instructions = await readProjectInstructions(cwd, [])
    isTold ||= instructions !== null
    const command = testCommandIn(instructions?.text ?? '') ?? (await detectTestCommand(cwd))
    if (command) return { command, cwd, isTold }
  }
  return null
}

const runsTests = /test|tst|jest|mocha|tox|npm t\b/i
const speaksOfTests = /test|\brun|测试|运行/i

/** The first of the folders that hold the most files. */
function folderOfMost(files: string[], roots: readonly string[]): string {
  const counts = roots.map(root => files.filter(path => isInsideFolders(path, [root])).length)
  return roots[counts.indexOf(Math.max(...counts))] ?? ''
}

async function filterAsync<T>(items: T[], fits: (item: T) => Promise<boolean>): Promise<T[]> {
  const answers = await Promise.all(items.map(fits))
  return items.filter((_, i) => answers[i])
}
