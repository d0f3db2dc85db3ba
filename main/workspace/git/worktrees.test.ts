import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { Worktree } from '../../../shared/workspace'
import { Workspace } from '../workspace.fixture'
import { createWorktree, settleWorktree, worktreeNote, worktreePath } from './worktrees'

function repository() {
  const space = new Workspace({ 'src/a.txt': 'a' })
  const git = (...args: string[]) => execFileSync('git', args, { cwd: space.root, encoding: 'utf8' })
  return { space, git }
}

const author = ['-c', 'user.name=Ann', '-c', 'user.email=ann@example.com']

async function make(folder: string, name: string): Promise<Worktree> {
  const made = await createWorktree(folder, name)
  if ('error' in made) throw new Error(made.error)
  return made
}

test('agents get worktrees of their own, and leave none behind when they change nothing', async () => {
  const { space, git } = repository()
  expect(await createWorktree(space.root, 'x')).toEqual({ error: `"${space.root}" is not inside a git repository` })
  git('init', '-q')
  expect(await createWorktree(space.root, 'x')).toEqual({ error: 'the repository has no commits yet' })
  git('add', '.')
  git(...author, 'commit', '-qm', 'First')

  const first = await make(space.path('src'), 'agent-1')
  const second = await make(space.root, 'agent-1')
  expect([second.dir, second.branch]).toEqual([space.path('.claude/worktrees/agent-1-2'), 'tavrin/agent-1-2'])
  expect(git('status', '--porcelain')).toBe('')
  expect(['.', 'src', '/elsewhere'].map(path => worktreePath(first, join(space.root, path)))).toEqual([
    first.dir,
    join(first.dir, 'src'),
    join(first.dir, 'elsewhere'),
  ])
  expect(worktreePath(first, '/elsewhere')).toBe('/elsewhere')

  writeFileSync(join(second.dir, 'b.txt'), 'b')
  execFileSync('git', [...author, 'commit', '-q', '--allow-empty', '-m', 'Empty'], { cwd: second.dir })
  expect(await settleWorktree(first)).toEqual({ kept: false, files: [], commits: 0 })
  const kept = await settleWorktree(second)
  expect(kept).toEqual({ kept: true, files: ['b.txt'], commits: 1 })
  expect(worktreeNote(second, kept)).toContain('1 changed file(s) not committed: b.txt; 1 commit(s). Review')
  execFileSync('git', ['checkout', '-q', '--detach', second.base], { cwd: second.dir })
  rmSync(join(second.dir, 'b.txt'))
  expect(await settleWorktree(second)).toEqual({ kept: true, files: [], commits: 1 })
  expect(git('branch', '--list', 'tavrin/*').trim()).toBe('tavrin/agent-1-2')
})

test('a worktree stays as long as another agent has its own in it', async () => {
  const { space, git } = repository()
  git('init', '-q')
  git(...author, 'commit', '-q', '--allow-empty', '-m', 'First')
  const outer = await make(space.root, 'agent-1')
  const inner = await make(outer.dir, 'agent-2')
  writeFileSync(join(inner.dir, 'work.txt'), 'work')
  expect(await settleWorktree(outer)).toEqual({
    kept: true,
    files: [join('.claude', 'worktrees', 'agent-2')],
    commits: 0,
  })
  rmSync(join(inner.dir, 'work.txt'))
  expect([await settleWorktree(inner), await settleWorktree(outer)]).toMatchObject([{ kept: false }, { kept: false }])
  expect(git('branch', '--list', 'tavrin/*')).toBe('')
})

test('a worktree that git can no longer read is kept', async () => {
  const { space, git } = repository()
  git('init', '-q')
  git(...author, 'commit', '-q', '--allow-empty', '-m', 'First')
  const worktree = await make(space.root, 'agent-1')
  expect(await settleWorktree({ ...worktree, base: 'nothing' })).toMatchObject({ kept: true })
  mkdirSync(join(worktree.dir, 'work'))
  writeFileSync(join(worktree.dir, '.git'), 'gitdir: /gone')
  expect(await settleWorktree(worktree)).toMatchObject({ kept: true })
  expect(existsSync(join(worktree.dir, 'work'))).toBe(true)
})
