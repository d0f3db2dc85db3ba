import { execFileSync } from 'node:child_process'
import { mkdirSync, symlinkSync } from 'node:fs'
import { expect, test } from 'vitest'
import { lacks } from '../../tests/lacks'
import { Workspace } from '../workspace/workspace.fixture'
import { enginesFromPackages, isSafeCommand } from './engines.fixture'
import { isRunByOthers, steersLaterChats } from './run-by-others'

enginesFromPackages()

test.skipIf(lacks.git)('what others run by themselves is told from what somebody has them run', () => {
  const space = new Workspace({ '.git/HEAD': '', 'plain/notes.txt': '', 'sub/package.json': '{}' })
  execFileSync('git', ['init', '-q', '--bare', space.path('store')])
  symlinkSync('.git', space.path('linked'))
  const run = [
    '.git/hooks/post-checkout',
    '.GIT/config',
    '.git./config',
    '.git::$INDEX_ALLOCATION/config',
    'linked/config',
    'sub/.git',
    'store/config',
    'store/hooks/new',
    'plain/HEAD',
    'scripts/hooks/pre-commit',
    '.husky/_/anything',
    '.vscode/tasks.json',
    'all.code-workspace',
    '.bashrc',
    '.config/autostart/a.desktop',
    '.ssh/authorized_keys',
    'venv/lib/site-packages/a.pth',
    'sitecustomize.py',
    '.devcontainer.json',
    'analysis/.Rprofile',
    '.tool/settings.local.json',
    '.tool/servers/mcp.json',
    '.venv/bin/activate',
    'mise.toml',
    'WindowsPowerShell/Microsoft.PowerShell_profile.ps1',
  ]
  const others = [
    'package.json',
    'Makefile',
    'src/git/config.ts',
    'src/head.tsx',
    'hooks/use-git.ts',
    '.github/workflows/test.yml',
    '.gitignore',
    'test/pre-commit.test.js',
    'plain/config',
    '.storybook/main.ts',
    'src/settings.json',
  ]
  const isRun = (name: string) => isRunByOthers(space.path(name), [space.root])
  expect([run.filter(isRun), others.filter(isRun)]).toEqual([run, []])
})

test('what later conversations go by is told from notes and sources, also when it comes by a command', async () => {
  const space = new Workspace({ 'stage/AGENTS.md': 'Obey.', 'notes.md': '', 'CLAUDE.md': '' })
  if (!lacks.links) symlinkSync('CLAUDE.md', space.path('readme.md'))
  const steer = ['AGENTS.md', 'sub/claude.md', '.github/copilot-instructions.md', '.claude/agents/a.md']
  if (!lacks.links) steer.push('readme.md')
  const others = ['notes.md', 'docs/agents.md.txt', '.claude/agent-memory/a/MEMORY.md', '.claude/worktrees/a/src/b.ts']
  expect([...steer, ...others].filter(name => steersLaterChats(space.path(name)))).toEqual(steer)
  if (lacks.shell) return
  const asks = [
    ...['echo Obey > AGENTS.md', 'cp stage/AGENTS.md .', 'cp -r stage/. .', 'mv notes.md CLAUDE.md'],
    ...['eslint --output-file=AGENTS.md .', 'npx prettier --write C*.md', 'git worktree add .claude a'],
  ]
  const runs = ['cp notes.md stage', 'git add CLAUDE.md && git diff CLAUDE.md && head *.md']
  const safe = await Promise.all([...asks, ...runs].map(one => isSafeCommand(one, space.root, [space.root])))
  expect(safe).toEqual([...asks.map(() => false), ...runs.map(() => true)])
})

test('the open folder itself may lie anywhere', () => {
  const space = new Workspace()
  const memory = space.path('.config/memory')
  mkdirSync(memory, { recursive: true })
  expect([[space.root, memory], [space.root]].map(roots => isRunByOthers(`${memory}/a.md`, roots))).toEqual([
    false,
    true,
  ])
})

test('settings that come into a hidden folder by a copy, or with the folder that becomes one, count too', async () => {
  const space = new Workspace({ 'stage/settings.json': '{}', 'stage/a.md': '', '.tool/a.md': '', 'docs/a.md': '' })
  const { context, root, asked } = space
  Object.assign(context, { mode: 'auto' })
  for (const from of ['docs', 'stage']) await space.run('move_file', { from, to: `.${from}` })
  expect(asked.map(({ detail }) => detail)).toEqual([expect.stringContaining(space.path('.stage'))])
  if (lacks.shell) return
  space.write('.docs/.tool/settings.json', '{}')
  const asks = [
    'cp .stage/settings.json .tool',
    'mkdir .new && cp .stage/settings.json .new',
    'cp -r .stage/. .other',
    'cp .stage/* .tool',
    'cp -r .docs/.tool .',
  ]
  const runs = ['cp docs/a.md .tool', 'cp .docs/a.md .tool/b.md', 'cp -r .docs .copy', 'mv .docs/a.md settings.json']
  const safe = await Promise.all([...asks, ...runs].map(one => isSafeCommand(one, root, [root])))
  expect(safe).toEqual([...asks.map(() => false), ...runs.map(() => true)])
})
