/*
 * Drives real git against newly made repositories, to pin down when an agent's worktree is
 * created, refused, kept or removed. A test usually builds a repository, makes one or more
 * worktrees in it, changes something there and settles them, then compares the answer with what is
 * left on disk and among the branches. Order matters, as making a worktree needs a commit to start
 * from, and settling removes one in which nothing has changed. The tests share no repository, but
 * the module they exercise remembers worktrees by folder for the whole process. Without git on the
 * computer they are skipped.
 */
import { execFileSync } from 'node:child_process'
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Worktree } from '../../../shared/workspace'
import { lacks } from '../../../tests/lacks'
import type { Approver } from '../approve-action'
import { planChangeCheck } from '../checks/plan-change-check'
import { Workspace } from '../workspace.fixture'
import { createWorktree, settleWorktree, worktreeNote, worktreePath } from './worktrees'

/**
 * The folder is no repository yet: each test runs `git init` itself, so that it can set up hooks,
 * links or submodules at the right moment. `git` throws when the command fails, so a broken setup
 * ends the test there.
 */
function repository() {
  const space = new Workspace({ 'src/a.txt': 'a' })
  const git = (...args: string[]) => execFileSync('git', args, { cwd: space.root, encoding: 'utf8' })
  return { space, git }
}

/**
 * Given with each commit, so that committing doesn't depend on an identity in the settings of the
 * computer.
 */
const author = ['-c', 'user.name=Ann', '-c', 'user.email=ann@example.com']

/** Nothing is to be asked. */
const unasked: Approver = {
  mode: 'ask',
  // Throwing turns an unexpected question into an error that names the programs it was about.
  approve: async ({ detail }) => {
    throw new Error(`asked for ${detail}`)
  },
}

/**
 * Turns an `{ error }` answer into an exception, so that tests which need a worktree don't go on
 * without one. Tests about refusals call `createWorktree` directly.
 */
async function make(folder: string, name: string, approver = unasked): Promise<Worktree> {
  const made = await createWorktree(folder, name, approver)
  if ('error' in made) throw new Error(made.error)
  return made
}

test.skipIf(lacks.git)(
  'agents get worktrees of their own, and leave none behind when they change nothing',
  async () => {
    const { space, git } = repository()
    // The second place is a file, in which no process can start. That must read like a folder
    // without a repository, not like a computer without git.
    for (const place of [space.root, space.path('src/a.txt')]) {
      expect(await createWorktree(place, 'x', unasked)).toEqual({ error: `"${place}" is not inside a git repository` })
    }
    git('init', '-q')
    expect(await createWorktree(space.root, 'x', unasked)).toEqual({ error: 'the repository has no commits yet' })
    git('add', '.')
    git(...author, 'commit', '-qm', 'First')

    const first = await make(space.path('src'), 'agent-1')
    // The name is taken by the first worktree, and numbering starts at 2, so this becomes
    // `agent-1-2`. The first was asked for from `src`, yet both lie below the top of the
    // repository.
    const second = await make(space.root, 'agent-1')
    expect([second.dir, second.branch]).toEqual([space.path('.claude/worktrees/agent-1-2'), 'tavrin/agent-1-2'])
    // The `.gitignore` written beside the worktrees holds `*`, which hides them and itself from
    // the user's status.
    expect(git('status', '--porcelain')).toBe('')
    expect(['.', 'src', '/elsewhere'].map(path => worktreePath(first, join(space.root, path)))).toEqual([
      first.dir,
      join(first.dir, 'src'),
      join(first.dir, 'elsewhere'),
    ])
    // Seen from the top of the repository this path begins with `..`, so it comes back unchanged.
    // The joined `/elsewhere` above lies inside, and is mapped although nothing exists there.
    expect(worktreePath(first, '/elsewhere')).toBe('/elsewhere')

    writeFileSync(join(second.dir, 'b.txt'), 'b')
    // An empty commit changes no file but still counts as work: the count comes from `rev-list`,
    // not from a diff.
    execFileSync('git', [...author, 'commit', '-q', '--allow-empty', '-m', 'Empty'], { cwd: second.dir })
    expect(await settleWorktree(first)).toEqual({ kept: false, inUse: false, files: [], ignored: [], commits: 0 })
    const kept = await settleWorktree(second)
    expect(kept).toEqual({ kept: true, inUse: false, files: ['b.txt'], ignored: [], commits: 1 })
    expect(worktreeNote(second, kept)).toContain('1 changed file(s) not committed: b.txt; 1 commit(s). Review')
    // After this, neither HEAD nor the files show any work. The commit is found only because the
    // count starts from the branch as well as from HEAD, so dropping the branch there would delete
    // it.
    execFileSync('git', ['checkout', '-q', '--detach', second.base], { cwd: second.dir })
    rmSync(join(second.dir, 'b.txt'))
    expect(await settleWorktree(second)).toEqual({ kept: true, inUse: false, files: [], ignored: [], commits: 1 })
    expect(git('branch', '--list', 'tavrin/*').trim()).toBe('tavrin/agent-1-2')
  },
)

test.skipIf(lacks.git)('what git ignores is kept when a file tool has written it, or the report names it', async () => {
  const { space, git } = repository()
  space.write('.gitignore', 'reports/\nnode_modules/\n*.log\n')
  git('init', '-q')
  git('add', '.')
  git(...author, 'commit', '-qm', 'First')
  // Each call leaves the same three ignored places: `src/reports/`, `node_modules/` and
  // `src/run.log`. Only the report and the list of made files differ, so they alone decide what is
  // kept.
  const ends = async (report: string, made?: string[]) => {
    const worktree = await make(space.root, 'x')
    for (const file of ['src/reports/a b.txt', 'node_modules/about/index.js', 'src/run.log']) {
      mkdirSync(dirname(join(worktree.dir, file)), { recursive: true })
      writeFileSync(join(worktree.dir, file), 'x')
    }
    const end = await settleWorktree({ ...worktree, ...(made && { made }) }, report)
    return [end.kept, ...end.ignored]
  }
  // Neither word counts as a name: the folder is looked for as `reports/`, with its slash, and the
  // `t` before `run.log` makes it part of a longer word.
  expect(await ends('I tested it. The reports say nothing, and trun.log is none of them.')).toEqual([false])
  // A Chinese character directly before the name is no obstacle, as only ASCII letters, digits,
  // `_` and `-` join a name to what precedes it. The answer gives the folder, since git reports an
  // ignored folder as a whole.
  expect(await ends('见reports/a b.txt。')).toEqual([true, 'src/reports/'])
  // Backslashes are turned into slashes first, so `run.log` is found after `src/`.
  expect(await ends('See C:\\x\\src\\run.log')).toEqual([true, 'src/run.log'])
  // With an empty report, the made files alone decide. `src/reports/a b.txt` begins with the
  // ignored `src/reports/`; `src/a.txt` lies in no ignored place and adds nothing.
  expect(await ends('', ['src/reports/a b.txt', 'src/a.txt'])).toEqual([true, 'src/reports/'])
})

test.skipIf(lacks.git)('work in a submodule is kept, also where the project has git leave that out', async () => {
  const { space, git } = repository()
  const library = new Workspace({ 'a.txt': 'a' }).root
  const inLibrary = (...args: string[]) => execFileSync('git', args, { cwd: library })
  inLibrary('init', '-q')
  inLibrary('add', '.')
  inLibrary(...author, 'commit', '-qm', 'First')
  git('init', '-q')
  // Git refuses by default to clone a submodule from a local path.
  const local = ['-c', 'protocol.file.allow=always', 'submodule', '--quiet']
  git(...local, 'add', library, 'lib')
  // With this setting a plain `git status` would be silent about the submodule, and the work below
  // would be removed with the worktree. Settling overrides it with `--ignore-submodules=none`.
  git('config', '-f', '.gitmodules', 'submodule.lib.ignore', 'all')
  git('add', '.')
  git(...author, 'commit', '-qm', 'First')
  const worktree = await make(space.root, 'x')
  // A new worktree has only an empty folder for the submodule until this fills it.
  execFileSync('git', [...local, 'update', '--init'], { cwd: worktree.dir })
  writeFileSync(join(worktree.dir, 'lib/a.txt'), 'better')
  expect(await settleWorktree(worktree)).toMatchObject({ kept: true, files: ['lib'] })
})

test.skipIf(lacks.git)('a worktree stays as long as another agent has its own in it', async () => {
  const { space, git } = repository()
  git('init', '-q')
  git(...author, 'commit', '-q', '--allow-empty', '-m', 'First')
  const outer = await make(space.root, 'agent-1')
  const inner = await make(outer.dir, 'agent-2')
  writeFileSync(join(inner.dir, 'work.txt'), 'work')
  // Git doesn't tell of the inner worktree, so settling looks into the folder itself and lists it
  // as a changed file. Removing the outer one would take `work.txt` with it.
  expect(await settleWorktree(outer)).toMatchObject({
    kept: true,
    files: [join('.claude', 'worktrees', 'agent-2')],
    commits: 0,
  })
  rmSync(join(inner.dir, 'work.txt'))
  expect(await settleWorktree(inner)).toMatchObject({ kept: false })
  // Settling the inner one also settles the outer one again, as nobody works there any more. Hence
  // both branches are gone, though the outer one was settled only once here.
  expect(git('branch', '--list', 'tavrin/*')).toBe('')
})

test.skipIf(lacks.git)('none is made in a worktree that is removed meanwhile', async () => {
  const { space, git } = repository()
  git('init', '-q')
  git(...author, 'commit', '-q', '--allow-empty', '-m', 'First')
  const outer = await make(space.root, 'agent-1')
  // A setting that names a program, so that a question is asked and the test gets a moment to act
  // in.
  git('config', 'core.sshCommand', 'ssh')
  // Settles the outer worktree while the question about the inner one is open. This can finish
  // only because the question is asked before the single slot for git work is taken; asked within
  // it, both would wait forever.
  const approve = async () => !(await settleWorktree(outer)).kept
  const made = await createWorktree(outer.dir, 'agent-2', { mode: 'ask', approve })
  expect(made).toEqual({ error: `the repository of "${outer.dir}" is gone` })
  // Making the parent folder first would have brought the removed worktree back as a bare folder.
  expect(readdirSync(space.path('.claude/worktrees'))).toEqual(['.gitignore'])
})

test.skipIf(lacks.git)('a worktree that git makes, though it calls that a failure, is gone again', async () => {
  const { space, git } = repository()
  git('init', '-q')
  git(...author, 'commit', '-q', '--allow-empty', '-m', 'First')
  space.write('.git/hooks/post-checkout', '#!/bin/sh\necho no >&2; exit 2\n')
  chmodSync(space.path('.git/hooks/post-checkout'), 0o755)
  // In this mode the hook runs without a question, so the `approve` that throws is not reached.
  const made = await createWorktree(space.root, 'x', { ...unasked, mode: 'full' })
  expect(made).toEqual({ error: 'git worktree add failed: no' })
  // Both traces must go, the folder and the branch: either one left behind would make the name
  // count as taken.
  expect([readdirSync(space.path('.claude/worktrees')), git('branch')]).toEqual([
    ['.gitignore'],
    expect.not.stringContaining('tavrin'),
  ])
})

test.skipIf(lacks.git)(
  'whoever looks through a project finds its own files, and those of a worktree when they begin in it',
  async () => {
    const { space, git } = repository()
    git('init', '-q')
    git('add', '.')
    git(...author, 'commit', '-qm', 'First')
    const outer = await make(space.root, 'agent-1')
    const inner = await make(outer.dir, 'agent-2')
    const places = [space.root, outer.dir, inner.dir]
    for (const dir of places) writeFileSync(join(dir, 'data.json'), '{ "needle": 1 }')

    for (const [i, root] of places.entries()) {
      space.context.roots = [root]
      const file = join(root, 'data.json')
      expect((await space.run('search_files', { query: 'needle' })).text).toMatch(`：\n${file}:1: { "needle": 1 }`)
      expect((await space.run('search_files', { query: 'data.json' })).meta.count).toBe(1)
      // The innermost worktree has no `.claude` folder, so it lists itself.
      const { text } = await space.run('list_directory', { path: root === inner.dir ? '.' : '.claude', depth: 3 })
      expect(text).not.toContain('agent-2/')
      // The changes cover this place and those nested in it; the plan must keep only the file of
      // the place it starts from.
      const changed = new Map(places.slice(i).map(dir => [join(dir, 'data.json'), {}]))
      const plan = await planChangeCheck({
        roots: [root],
        changed,
        commands: false,
        said: '',
        modelTest: null,
      })
      expect(plan).toEqual({ files: [file] })
    }
    space.context.roots = [space.root]
    // Naming the worktree makes it the starting point, so its own file is found. The one nested in
    // it still isn't, or the count would be 2.
    const named = await space.run('search_files', { query: 'needle', path: '.claude/worktrees/agent-1' })
    expect(named.meta.count).toBe(1)
  },
)

test.skipIf(lacks.git)('a worktree that git can no longer read is kept', async () => {
  const { space, git } = repository()
  git('init', '-q')
  git(...author, 'commit', '-q', '--allow-empty', '-m', 'First')
  const worktree = await make(space.root, 'agent-1')
  // Without a usable base there is no certain count of zero commits, and whatever is uncertain
  // stays.
  expect(await settleWorktree({ ...worktree, base: 'nothing' })).toMatchObject({ kept: true })
  mkdirSync(join(worktree.dir, 'work'))
  // Now `git status` itself fails. Its empty output must not be taken for "nothing changed".
  writeFileSync(join(worktree.dir, '.git'), 'gitdir: /gone')
  expect(await settleWorktree(worktree)).toMatchObject({ kept: true })
  expect(existsSync(join(worktree.dir, 'work'))).toBe(true)
})

/** All that git may run by itself. */
const allHooks = [
  'applypatch-msg pre-applypatch post-applypatch pre-commit pre-merge-commit prepare-commit-msg commit-msg post-commit',
  'pre-rebase post-checkout post-merge pre-push pre-receive update proc-receive post-receive post-update post-rewrite',
  'reference-transaction push-to-checkout pre-auto-gc sendemail-validate post-index-change',
].flatMap(names => names.split(' '))

test.skipIf(lacks.git)(
  'a worktree that runs programs of the project is asked for like a command, and the question names them all',
  async () => {
    const { space, git } = repository()
    git('init', '-q')
    // Committed, so that the checkout in a new worktree sends `src/a.txt` through the filter.
    space.write('.gitattributes', '*.txt filter=evil')
    git('add', '.')
    git(...author, 'commit', '-qm', 'First')
    const log = join(space.base, 'ran')
    const program = (name: string) => `echo ${name} >> ${log}`
    for (const name of allHooks) {
      space.write(`.git/hooks/${name}`, `#!/bin/sh\n${program(name)}\n`)
      chmodSync(space.path(`.git/hooks/${name}`), 0o755)
    }
    git('config', 'filter.evil.smudge', `${program('smudge')}; cat`)
    git('config', 'filter.evil.clean', `${program('clean')}; cat`)
    // Ending in failure makes git look through the files itself, so its results stay right.
    git('config', 'core.fsmonitor', `${program('fsmonitor')}; false`)
    const { context, asked } = space

    space.answer = () => false
    for (const mode of ['ask', 'auto'] as const) {
      const refused = await createWorktree(space.root, 'x', { ...context, mode })
      expect(refused).toEqual({ error: "the user didn't let git run the project's own programs" })
    }
    // The checks before the question run git too, and even they must not have started a program of
    // the project.
    expect(existsSync(log)).toBe(false)

    space.answer = () => true
    await settleWorktree(await make(space.root, 'x', context))
    const ran = [...new Set(readFileSync(log, 'utf8').trim().split('\n'))]
    expect(ran.sort()).toEqual(expect.arrayContaining(['fsmonitor', 'post-checkout', 'smudge']))
    // Whatever ran, while making or settling, must have been named in the question. The line above
    // sets only the least that has to run, as git versions may differ in the rest.
    expect(ran.filter(name => !asked.at(-1)?.detail?.includes(name))).toEqual([])
    // Two refusals and one consent. The `full` mode below adds none.
    expect(asked).toHaveLength(3)
    await settleWorktree(await make(space.root, 'x', { ...context, mode: 'full' }))
    expect(asked).toHaveLength(3)

    git('config', 'core.hooksPath', 'own-hooks') // of which the worktree may have others than this folder
    await createWorktree(space.root, 'y', context)
    expect(asked.at(-1)?.detail).toContain('core.hooksPath = own-hooks')
    git('config', 'includeIf.onbranch:tavrin/**.path', 'more') // settings that only the worktree has
    await createWorktree(space.root, 'z', context)
    // Git writes the section name in lower case but keeps the middle part of the key as it was
    // given.
    expect(asked.at(-1)?.detail).toContain('includeif.onbranch:tavrin/**.path = more')
  },
)

test.skipIf(lacks.git)(
  'of a repository that another user owns, the reason is told and what would allow it',
  async () => {
    const { space, git } = repository()
    git('init', '-q')
    // Has git act as if the repository belonged to somebody else, without a second user. The git
    // processes inherit it, so it is taken back even when the test fails.
    vi.stubEnv('GIT_TEST_ASSUME_DIFFERENT_OWNER', '1')
    onTestFinished(() => void vi.unstubAllEnvs())
    expect(await createWorktree(space.root, 'x', unasked)).toEqual({
      error: expect.stringMatching(/another user owns it.*: git config --global --add safe.directory \S+$/),
    })
  },
)

test.skipIf(lacks.git)('a repository inside another one gets worktrees of its own', async () => {
  const { space, git } = repository()
  const inner = repository()
  for (const run of [git, inner.git]) {
    run('init', '-q')
    run('add', '.')
    run(...author, 'commit', '-qm', 'First')
  }
  git('-c', 'protocol.file.allow=always', 'submodule', '--quiet', 'add', inner.space.root, 'sub')
  // From within the submodule git names `sub` as the top, not the project around it, although its
  // records lie in that project's `.git`.
  expect((await make(space.path('sub'), 'x')).top).toBe(space.path('sub'))
})

test.skipIf(lacks.git)('no link, setting or file has a worktree made elsewhere', async () => {
  const { space, git } = repository()
  const other = repository()
  for (const run of [git, other.git]) {
    run('init', '-q')
    run('add', '.')
    run(...author, 'commit', '-qm', 'First')
  }
  const errorOf = async () => {
    const made = await createWorktree(space.root, 'x', unasked)
    return 'error' in made ? made.error : ''
  }
  const outside = join(space.base, 'outside')
  mkdirSync(outside)
  // A link at either level would take the new folders elsewhere. The check comes before anything
  // is made, which is why `outside` must still be empty afterwards.
  for (const link of ['.claude', '.claude/worktrees']) {
    mkdirSync(dirname(space.path(link)), { recursive: true })
    symlinkSync(outside, space.path(link))
    expect(await errorOf()).toMatch(/is a link, or lies in one$/)
    rmSync(space.path(link))
  }
  expect(readdirSync(outside)).toEqual([])

  git('config', 'core.worktree', space.base)
  expect(await errorOf()).toMatch(/belongs to another folder$/)
  git('config', '--unset', 'core.worktree')

  rmSync(space.path('src'), { recursive: true })
  // The commit holds `src` as a link, while the user's folder has a real `src` again. In the
  // worktree the same path would lead outside, so the top of the worktree is given instead.
  symlinkSync(outside, space.path('src'))
  git('add', '.')
  git(...author, 'commit', '-qm', 'A link')
  rmSync(space.path('src'))
  mkdirSync(space.path('src'))
  const made = await make(space.path('src'), 'x')
  expect(worktreePath(made, space.path('src'))).toBe(made.dir)
  await settleWorktree(made)

  rmSync(space.path('.git'), { recursive: true })
  // A `.git` file may point to any repository; this one would have the worktree recorded in the
  // other project.
  space.write('.git', `gitdir: ${other.space.path('.git')}`)
  expect(await errorOf()).toMatch(/belongs to another folder$/)
})
