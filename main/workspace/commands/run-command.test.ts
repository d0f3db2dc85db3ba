/*
 * Runs real command lines on a workspace of files and checks which changes `runCommand` reports,
 * how often the user was asked, and whether undoing brings the files back. All tests but the first
 * go through `chatIn`: its `run` returns the listed changes, and its `undo` hands them to
 * `putBack`. Tables of lines get a new workspace for each line, so most of them can run at once.
 * Tests about what an earlier command has left run their lines one after the other in a single
 * chat. Outcomes usually carry their line, so that a failed comparison names the command.
 */
import { execFileSync } from 'node:child_process'
import {
  chmodSync,
  existsSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  utimesSync,
} from 'node:fs'
import { join, relative } from 'node:path'
import { expect, test } from 'vitest'
import type { CommandMeta, RewindEntry } from '../../../shared/workspace'
import { lacks } from '../../../tests/lacks'
import { enginesFromPackages } from '../../safety/engines.fixture'
import { putBack } from '../undo/put-back'
import { Workspace } from '../workspace.fixture'
import { CommandTurn } from './command.fixture'
import { runCommandTask } from './command-task'
import { type CommandContext, runCommand } from './run-command'

enginesFromPackages()

test('a command whose folder went while the user was asked does not run, and says why', async () => {
  const space = new Workspace({ 'site/a.txt': '' })
  const site = space.path('site')
  // The folder goes away inside the answer, when `checkAndRun` has already resolved it once. Only
  // its second look at the folder, after the approval, can notice.
  space.answer = () => {
    renameSync(site, `${site}-renamed`)
    return true
  }
  // If the command got this far, the rejection would become another error text, and the comparison
  // below would fail.
  const shell = () => Promise.reject(new Error('it ran'))
  const context = { ...space.context, commands: true, left: new Set<string>(), shell }
  const result = await runCommand({ command: 'npm test', cwd: 'site' }, context)
  expect(result).toMatchObject({ ok: false, text: `Error: 不是文件夹：${site}` })
})

/** Runs commands, usually as in "Auto". */
function chatIn(space: Workspace, more: Partial<CommandContext> = {}) {
  // The turn and the set `left` are made once for each chat, so a later command knows what earlier
  // ones have left. `more` is spread last, which lets a test replace the mode or add `onlyLooks`.
  const turn = new CommandTurn()
  const left = new Set<string>()
  const context = { ...space.context, mode: 'auto' as const, commands: true, left, ...more }
  const run = async (command: string) => {
    const shell = (request: Parameters<typeof runCommandTask>[2]) =>
      runCommandTask(turn.registry, turn.context, request)
    // A result that names no changes, such as a refusal, counts as an empty list.
    const { changes = [] } = (await runCommand({ command }, { ...context, shell })).meta as CommandMeta
    return changes.filter(({ unlisted }) => !unlisted)
  }
  const { backupDir, trash } = space.context
  const undo = (changes: RewindEntry[]) => {
    // Every changed path is put down as agreed, so these tests do not cover an undo to which the
    // user agrees only in part.
    const agreed = changes.map(({ path }) => path)
    return putBack(changes, { agreed }, { folders: [space.root], backupDir, trash })
  }
  return { run, undo }
}

function commitAll(space: Workspace, folder = '.') {
  // The name and address are given with the commit itself, so that it works on a computer where
  // git has no identity set. With `folder`, a test can leave the other files untracked.
  const git = (...args: string[]) => execFileSync('git', args, { cwd: space.root })
  git('init', '-q')
  git('add', folder)
  git('-c', 'user.name=a', '-c', 'user.email=a', 'commit', '-qm', 'a')
}

test.skipIf(lacks.shell)('what a command overwrites comes back, and nobody was asked', async () => {
  const lines = [
    'mv new.txt old.txt',
    'cp -f new.txt old.txt',
    'install new.txt old.txt',
    'echo x > old.txt',
    'echo x >> old.txt',
    'sort missing > old.txt',
    'sort -r old.txt > old.txt',
    'true | tee old.txt',
    'echo 1 > a.json; python3 -m json.tool a.json old.txt',
    "sed -i 's/o/0/' old.txt",
    'tar cf old.txt new.txt',
    'git apply 1.diff',
    'tar cf a.tar -C from old.txt; tar xf a.tar',
    'ln -s . l; cp new.txt l/old.txt',
    'for d in . f*/; do cp new.txt "$d/old.txt"; done',
    'cp -r from/. .',
    'cd from && cp old.txt ..',
    'echo x > old.txt; cd from || exit 1; echo x > old.txt',
    'echo x > link.txt',
    'ln -s old.txt l && echo x > l',
    'mv old.txt t && echo x > t',
    'mkdir t; mv new.txt t; mv t/* old.txt',
    'for f in old; do echo x > "$f.txt"; done',
    'ls old.txt | while read f; do echo x > "$f"; done',
    "find . -name 'old*' -exec cp new.txt {} ';'",
    'for f in new.txt from/old.txt; do mv "$f" "$(echo old).txt"; done',
    'for f in *.txt; do mv "$f" missing; done',
    'mv "$(ls new*)" old.txt',
    'grep -rl old . | xargs sed -i s/old/new/',
  ]
  // The three texts differ, so that a file put back with the content of another one is noticed.
  const files = { 'old.txt': 'old\n', 'new.txt': 'new\n', 'from/old.txt': 'other\n' }
  const diff = '--- a/old.txt\n+++ b/old.txt\n@@ -1 +1 @@\n-old\n+new\n'
  const outcomes = lines.map(async line => {
    const space = new Workspace({ ...files, '1.diff': diff })
    symlinkSync('old.txt', space.path('link.txt'))
    const { run, undo } = chatIn(space)
    const changes = await run(line)
    // Without this, a line that did nothing at all would pass, since its files would also be as
    // they were. It has to be read before the undo.
    const isChanged = !existsSync(space.path('old.txt')) || space.read('old.txt') !== 'old\n'
    await undo(changes)
    return [line, isChanged, space.asked.length, ...Object.keys(files).map(name => space.read(name))]
  })
  expect(await Promise.all(outcomes)).toEqual(lines.map(line => [line, true, 0, ...Object.values(files)]))
})

test.skipIf(lacks.shell)(
  'so do files whose size and time tell nothing, and whose names tar writes as numbers',
  async () => {
    // All texts have three characters, and the loop below gives the files the same time. After "mv
    // new.txt old.txt", old.txt therefore has the size and time that it had before, and only its
    // content or identity can show the change.
    const files = { 'new.txt': 'new', 'old.txt': 'old', '报告.txt': 'one' }
    const lines = ['mv new.txt old.txt', 'cp -p new.txt old.txt', 'tar xf a.tar']
    const outcomes = lines.map(async line => {
      const space = new Workspace({ '报告.txt': 'two' })
      // The archive is packed while the file still says "two". The loop then writes "one", which
      // unpacking overwrites.
      execFileSync('tar', ['cf', 'a.tar', '报告.txt'], { cwd: space.root })
      for (const [name, text] of Object.entries(files)) {
        space.write(name, text)
        utimesSync(space.path(name), 1e9, 1e9)
      }
      const { run, undo } = chatIn(space)
      const changes = await run(line)
      await undo(changes)
      return [line, changes.length > 0, space.asked.length, ...Object.keys(files).map(name => space.read(name))]
    })
    expect(await Promise.all(outcomes)).toEqual(lines.map(line => [line, true, 0, ...Object.values(files)]))
  },
)

test.skipIf(lacks.shell)('files that a line has renamed or gathered were moved, and are moved back', async () => {
  const files = { 'a/1/x.txt': 'x', 'a/2/y.txt': 'y', 'a/y.txt': 'mine', 'b.txt': 'b', 'c.txt': 'c' }
  // Each line stands with the moves expected of it, as "from to". In the first, a/y.txt exists, so
  // "-n" leaves a/2/y.txt where it is and only x.txt moves. Without "-n", y.txt moves as well and
  // overwrites "mine", which the undo must bring back, too. In the last, the folder a/1 counts as
  // one move, and c.txt then overwrites the x.txt inside it.
  const lines: [line: string, moved: string[]][] = [
    ['mv -n a/*/* a/', ['a/1/x.txt a/x.txt']],
    ['mv a/*/* a/', ['a/1/x.txt a/x.txt', 'a/2/y.txt a/y.txt']],
    ['for f in ?.txt; do mv "$f" "$(echo new)-$f"; done', ['b.txt new-b.txt', 'c.txt new-c.txt']],
    ['mv c.txt d.txt; mv b.txt c.txt; mv a/y.txt b.txt', ['a/y.txt b.txt', 'b.txt c.txt', 'c.txt d.txt']],
    ['mv b.txt t; mv c.txt b.txt; mv t c.txt', []], // they have changed
    ['mv a/1 1; mv c.txt 1/x.txt', ['a/1 1', 'c.txt 1/x.txt']],
  ]
  const outcomes = lines.map(async ([line]) => {
    const space = new Workspace(files)
    const { run, undo } = chatIn(space)
    const changes = await run(line)
    await undo(changes)
    const short = (path: string) => relative(space.root, path).replaceAll('\\', '/')
    // Only changes with a `to` are moves. Files that were overwritten on the way have none and are
    // left out of this comparison.
    const moved = changes.flatMap(({ path, to }) => (to ? `${short(path)} ${short(to)}` : []))
    // Lists what is really on the disk after the undo instead of looking up the expected names. A
    // file left behind under a new name, such as new-b.txt, would make the comparison fail.
    const left = readdirSync(space.root, { recursive: true, withFileTypes: true }).filter(one => one.isFile())
    const now = left.map(({ parentPath, name }) => short(join(parentPath, name)))
    return [line, moved.sort(), Object.fromEntries(now.map(name => [name, space.read(name)]))]
  })
  expect(await Promise.all(outcomes)).toEqual(lines.map(([line, moved]) => [line, moved, files]))
})

test.skipIf(lacks.shell)('so does what a line overwrites or deletes that asks, in any mode', async () => {
  const files = { 'prices.txt': '10\n', 'AGENTS.md': 'Be brief.\n', 'old/a.txt': 'a', 'old/b/c.txt': 'c' }
  // Some lines do their damage although a program in them fails or gets nothing: the shell empties
  // prices.txt before it finds that no-such-program is missing, and tee empties AGENTS.md because
  // the output of echo has gone to a file.
  const lines = [
    'rm -r old && sed -i s/10/12/ prices.txt',
    'mv old t && rm -r t; find . -name "*.txt" -delete',
    'mkdir t && mv prices.txt old/b t && rm -r t',
    'mkdir -p old && rm -r old',
    'ln -sf AGENTS.md prices.txt',
    'ln -f AGENTS.md prices.txt',
    'sed -i s/10/12/ prices.txt; rm -rf o* missing',
    'cp /etc/hosts prices.txt',
    'no-such-program > prices.txt',
    'cat missing $(no-such-program) > prices.txt',
    'for f in prices; do chmod 600 $f.txt && echo 12 > $f.txt; done',
    'echo 12 > prices.txt | tee AGENTS.md',
    'cp -r old/. /no/such/place; mv old/a.txt AGENTS.md',
    'perl -pi -e s/10/12/ *.txt',
  ]
  // 14 lines in three modes make 42 cases, each with its own workspace.
  const cases = lines.flatMap(line => (['ask', 'auto', 'full'] as const).map(mode => ({ line, mode })))
  const outcomes = cases.map(async ({ line, mode }) => {
    const space = new Workspace(files)
    const { run, undo } = chatIn(space, { mode })
    const changes = await run(line)
    // Gives false for a file that is gone. It is called twice: before the undo to see that the
    // line did something, and in the returned row to see that all is back.
    const now = () => Object.keys(files).map(name => existsSync(space.path(name)) && space.read(name))
    const isChanged = now().join() !== Object.values(files).join()
    await undo(changes)
    return [line, mode, isChanged, space.asked.length, ...now()]
  })
  // In "ask" and "auto" there is exactly one question for a whole line, however many of its parts
  // change something. In "full" there is none.
  expect(await Promise.all(outcomes)).toEqual(
    cases.map(({ line, mode }) => [line, mode, true, mode === 'full' ? 0 : 1, ...Object.values(files)]),
  )
})

test.skipIf(lacks.shell)('and what git throws away because it has not stored it', async () => {
  // Three kinds of work that no commit holds: docs/a.md differs from its committed "old",
  // docs/new/b.md is untracked, and c.txt is only staged. "git clean -fd docs" deletes the second,
  // while "git reset --hard" takes the first and the third.
  const files = { 'docs/a.md': 'mine', 'docs/new/b.md': 'new', 'c.txt': 'staged' }
  const lines = [
    'git checkout -- docs',
    'git checkout HEAD -- .',
    'git restore docs/*.md',
    'cd docs && git -C .. reset --hard',
    'git clean -fd docs',
    'git stash -u && git stash list',
    'git stash push -u -m "before the update" docs',
    'git stash save -u before the update',
    'sed -i s/mine/x/ $(git grep -l mine)',
  ]
  const outcomes = lines.map(async line => {
    const space = new Workspace({ 'docs/a.md': 'old' })
    commitAll(space)
    for (const [name, text] of Object.entries(files)) space.write(name, text)
    // Staged but never committed, c.txt is a file that "git reset --hard" removes from the folder.
    execFileSync('git', ['add', 'c.txt'], { cwd: space.root })
    const { run, undo } = chatIn(space)
    const changes = await run(line)
    await undo(changes)
    return [line, changes.length > 0, ...Object.keys(files).map(name => space.read(name))]
  })
  expect(await Promise.all(outcomes)).toEqual(lines.map(line => [line, true, ...Object.values(files)]))
})

test.skipIf(lacks.shell)(
  'Undo has nothing to do with what else changes meanwhile, and no copy of it is left',
  async () => {
    // Here a program makes the changes, not the shell: one file is rewritten, one is new and one
    // is deleted. The second line does much the same through a script.
    const code = 'fs.writeFileSync("a.txt", "by code"); fs.writeFileSync("b.txt", "new"); fs.rmSync("c.txt")'
    const lines = [
      `node -e '${code}'`,
      'sh run.sh; mv d.txt e.txt; echo x > f.txt',
      'grep -rL zzz . | xargs sed -i s/zzz/y/',
    ]
    for (const line of lines) {
      const space = new Workspace({ 'a.txt': 'a', 'c.txt': 'c', 'd.txt': 'd', 'run.sh': 'echo x > a.txt; rm c.txt' })
      const { backupDir } = space.context
      expect([line, await chatIn(space).run(line)]).toEqual([line, []])
      // The backup folder need not exist when nothing was copied. Empty folders in it are allowed,
      // files are not.
      const copies = existsSync(backupDir) ? readdirSync(backupDir, { recursive: true, withFileTypes: true }) : []
      expect([line, copies.filter(entry => entry.isFile())]).toEqual([line, []])
    }
  },
)

test.skipIf(lacks.shell)('what is too much to copy keeps nothing else from it', async () => {
  const lines = [
    'rm -r old && sed -i s/10/12/ new/prices.txt',
    'git checkout -- .',
    'grep -rl 10 new | xargs sed -i s/10/12/',
    'find new -name "*.txt" -exec sed -i s/10/12/ {} +',
  ]
  const outcomes = lines.map(async line => {
    const space = new Workspace({ 'new/prices.txt': '9\n', 'old/large.bin': '' })
    // Sets the length to 600 MiB without writing any content, which keeps the test quick.
    truncateSync(space.path('old/large.bin'), 600 * 1024 * 1024)
    // Only new/ is committed, so the large file stays untracked. The price is changed to 10 after
    // that, which gives "git checkout -- ." something to throw away.
    commitAll(space, 'new')
    space.write('new/prices.txt', '10\n')
    const changes = await chatIn(space).run(line)
    return changes.map(({ path }) => relative(space.root, path))
  })
  // The small file must be listed for every line, even for the first, which also deletes the large
  // one. The large one is not listed.
  expect(await Promise.all(outcomes)).toEqual(lines.map(() => [join('new', 'prices.txt')]))
})

test.skipIf(lacks.shell)('to learn what git would throw away runs no program that the repository names', async () => {
  const space = new Workspace({ 'a.txt': 'a', '.gitattributes': '* filter=own' })
  commitAll(space)
  // A "clean" filter is a program that git runs on a file's content when it compares or stages it.
  // This one leaves the file "ran" behind, so its run can be seen.
  execFileSync('git', ['config', 'filter.own.clean', `touch ${space.path('ran')}; cat`], { cwd: space.root })
  space.write('a.txt', 'b')
  // Looks while the question is open: by then the changes have been worked out, but the command
  // itself, which may run the filter, has not started.
  space.answer = () => {
    expect(existsSync(space.path('ran'))).toBe(false)
    return true
  }
  expect(await chatIn(space).run('git checkout -- a.txt')).toMatchObject([{ path: space.path('a.txt') }])
  // Without a question, the check inside `answer` would never have been made.
  expect(space.asked).toHaveLength(1)
})

test.skipIf(lacks.shell)(
  'to overwrite what the chat’s commands have left, nobody is asked, however large it is',
  async () => {
    const space = new Workspace({ 'mine.bin': '' })
    const { run } = chatIn(space)
    // As large as the file that cannot be copied in other tests, but made by the test and not by a
    // command, so it counts as the user's.
    truncateSync(space.path('mine.bin'), 600 * 1024 * 1024)
    await run('head -c 600000000 /dev/zero > made.bin')
    await run('echo x > made.bin')
    // made.bin holds 600,000,000 bytes, but a command of this chat wrote it, so replacing it needs
    // no question.
    expect(space.asked).toHaveLength(0)
    await run('mv mine.bin moved.bin')
    await run('echo x > moved.bin')
    // Moving the user's file does not make it the chat's: the question comes when moved.bin is
    // overwritten.
    expect(space.asked).toHaveLength(1)
  },
)

test.skipIf(lacks.shell)(
  'each command tells all files that it has changed, whoever had changed them before, and they go back to how they were',
  async () => {
    const files = { 'a.txt': 'a0', 'b.txt': 'b0', 'run.sh': 's0', '.env': 'e0', 'dist/c.txt': 'c0' }
    const names = Object.keys(files)
    // git ignores .env and dist/, so its status alone could not tell that they have changed.
    const space = new Workspace({ ...files, '.gitignore': '.env\ndist\n' })
    chmodSync(space.path('run.sh'), 0o755)
    commitAll(space)
    const { run, undo } = chatIn(space)
    const now = () => names.map(name => existsSync(space.path(name)) && space.read(name))
    // A random number makes a second write to a.txt differ from the first, so that it counts as a
    // change again.
    const write = (...files: string[]) => files.map(name => `echo "$RANDOM" > ${name}`).join('; ')
    const steps: [line: string, changed: string[]][] = [
      [write('a.txt'), ['a.txt']],
      [write('a.txt', 'b.txt', '.env'), ['.env', 'a.txt', 'b.txt']],
      ['echo 1 > dist/c.txt', [join('dist', 'c.txt')]],
      ['echo 2 > dist/c.txt', [join('dist', 'c.txt')]],
      ['rm run.sh', ['run.sh']],
      ['cat a.txt; git status', []],
    ]
    const done: [Awaited<ReturnType<typeof run>>, unknown][] = []
    for (const [line, changed] of steps) {
      // Taken before each step, because undoing that step has to lead to this state and not to the
      // one at the start.
      const before = now()
      const changes = await run(line)
      expect([line, changes.map(({ path }) => relative(space.root, path)).sort()]).toEqual([line, changed])
      done.push([changes, before])
    }
    // Goes backwards, since the changes of a step fit only the files as that step left them.
    for (const [changes, before] of done.toReversed()) {
      await undo(changes)
      expect(now()).toEqual(before)
    }
    // At least one of the execute bits set above must survive the deletion of run.sh and its
    // return. Windows does not keep such bits.
    if (process.platform !== 'win32') expect(statSync(space.path('run.sh')).mode & 0o111).not.toBe(0)
  },
)

test.skipIf(lacks.shell)('what a commit or another branch has changed is left to git', async () => {
  const space = new Workspace({ 'a.txt': 'a\n', 'b.txt': 'b\n' })
  commitAll(space)
  const { run } = chatIn(space, { mode: 'full' })
  const git = 'git -c user.name=a -c user.email=a'
  expect(
    await run(
      `git checkout -qb other && echo x > new.txt && git add new.txt && ${git} rm -q b.txt && ${git} commit -qm b`,
    ),
  ).toEqual([])
  // The order matters: "-" means the branch that was left last, so the first line goes back to
  // where the test began, whatever that branch is called. The second returns to "other", whose
  // commit the third takes back without touching the files.
  for (const line of ['git checkout -q -', 'git checkout -q other', 'git reset --soft HEAD~1'])
    expect([line, await run(line)]).toEqual([line, []])
})

test.skipIf(lacks.shell)('what the user has changed since a command is copied before the next one', async () => {
  const space = new Workspace({ 'notes.md': 'mine' })
  const { run, undo } = chatIn(space)
  const write = (text: string) => run(`echo ${text} > notes.md`)
  const first = await write('one')
  // This version comes from the user, so the next command must not take the file for one that the
  // chat has left.
  space.write('notes.md', 'mine again')
  const second = await write('three')
  expect(second).toHaveLength(1)
  // Only moved, or left alone by a command that failed, it is still the user's.
  space.write('same.md', 'mine')
  // The command fails and leaves same.md as it was, so the write that follows must still report
  // it.
  await run('mv missing same.md')
  expect(await run('echo x > same.md')).toHaveLength(1)
  space.write('notes.md', 'moved')
  await run('mv notes.md other.md')
  const third = await run('echo x > other.md')
  await undo(third)
  expect(space.read('other.md')).toBe('moved')
  // Both lists name notes.md, once with "mine" and once with "mine again". Undone together, they
  // must end at the older text.
  await undo([...first, ...second])
  expect(space.read('notes.md')).toBe('mine')
})

test.skipIf(lacks.shell)('what the user does while the question is open is copied, too', async () => {
  const space = new Workspace({ 'a.txt': 'a', 'b.txt': 'b', 'old/c.txt': 'c' })
  // Changes the files after the command has been judged and before it runs. b.txt is gone by then,
  // so cp only creates it, and it is not among the changes. new.txt and old/new.txt have appeared,
  // and the command overwrites the one and deletes the other.
  space.answer = () => {
    rmSync(space.path('b.txt'))
    for (const name of ['new.txt', 'old/new.txt']) space.write(name, 'mine')
    return true
  }
  const changes = await chatIn(space, { mode: 'ask' }).run('cp a.txt b.txt; cp a.txt new.txt; rm -r old')
  const names = changes.map(({ path }) => relative(space.root, path)).sort()
  expect(names).toEqual(['new.txt', join('old', 'c.txt'), join('old', 'new.txt')])
})

test.skipIf(lacks.shell)('where no copy can be made, it asks', async () => {
  const space = new Workspace({ 'a.txt': 'a', 'large.bin': '' })
  truncateSync(space.path('large.bin'), 600 * 1024 * 1024)
  const { run } = chatIn(space)
  // The file is overwritten, yet the list is empty, as there is no copy that an undo could use.
  // That is why even "auto" asks first.
  expect(await run('cp a.txt large.bin')).toEqual([])
  expect(space.asked).toHaveLength(1)
})

test.skipIf(lacks.shell)('for an agent that only looks, what changes something is refused, not asked', async () => {
  const space = new Workspace({ 'a.txt': 'mine' })
  const { run } = chatIn(space, { onlyLooks: true, mode: 'ask' })
  await run('echo x > a.txt')
  // No question was put, and the file is untouched: the refusal comes before the approval.
  expect([space.asked, space.read('a.txt')]).toEqual([[], 'mine'])
  await run('cat a.txt')
  // A command that only reads passes the refusal but still goes through the approval, which asks
  // in this mode.
  expect(space.asked).toHaveLength(1)
})
