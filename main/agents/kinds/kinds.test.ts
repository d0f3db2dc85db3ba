/*
 * Follows agent kinds from the text of a definition to the running program: parsing, tool limits,
 * which of several equal names wins, memory folders, and the requests of the settings page.
 * Parsing is tested without a disk through kindOf, the search and the memory on folders made by
 * folderOf. The tests of requests start the program with startAgents, call it as the page would,
 * and check the answers or the files left behind.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import type { AgentKind, AgentKindEntry } from '../../../shared/agents'
import { lacks } from '../../../tests/lacks'
import { folderOf, startAgents } from '../agents.fixture'
import { parseAgentDefinition } from './definition-file'
import { listAgentDefinitionFiles, loadAgentKinds, resolveAgentKind } from './find-kinds'
import { agentMemoryPrompt, prepareAgentMemoryDir } from './memory-folder'
import { isToolAllowedForKind } from './tool-filter'

/**
 * The extra lines go into the front matter, below the description.
 */
const fileOf = (name: string, more = '') => `---\nname: ${name}\ndescription: For things.\n${more}\n---\nBe good.\n`
/**
 * The file name is only a label here, nothing is read. The cast holds as long as the name isn't
 * empty, since parsing gives null without one.
 */
const kindOf = (more: string, name = 'kind') =>
  parseAgentDefinition(fileOf(name, more), 'kind.md', 'tavrin') as AgentKind

test('an untidy definition is read', () => {
  // The comma inside Task(Explore, Plan) must not split the entry, and the comment after it must
  // not become part of it. 5000 steps are clamped to 1000, and "all" is no memory scope, so the
  // kind has no memory.
  const lines = [
    'tools: Read, Task(Explore, Plan)  # few',
    'max-turns: 5000',
    'effort: High',
    'color: " Red"',
    'memory: all',
  ]
  // Joined with Windows line ends on purpose. The empty skills list and the stray line leave no
  // trace in the result.
  expect(
    kindOf([...lines, 'background: TRUE', 'skills: []', 'permissionMode: Plan', 'stray line'].join('\r\n')),
  ).toEqual({
    ...{ name: 'kind', description: 'For things.', source: 'tavrin', file: 'kind.md', prompt: 'Be good.' },
    ...{ tools: ['Read', 'Task(Explore, Plan)'], spawn: ['Explore', 'Plan'], maxTurns: 1000, effort: 'high' },
    ...{ color: 'red', background: true, readOnly: true },
  })
})

// Each row has the front matter, the tools it must allow and those it must refuse. "constructor"
// is a name that every plain object already has, so a careless table lookup would find something
// there. A memory brings write_file along even if only Grep is listed, but not for a kind in plan
// mode.
test.each([
  ['', ['write_file', 'mcp__notes__add'], ['memory_edit', 'save_skill']],
  [
    'tools: read, Bash(git *), browser, constructor',
    ['read_file', 'delete_file', 'browser'],
    ['edit_file', 'mcp__a__b'],
  ],
  ['tools: mcp__My_Notes, mcp__db__ask', ['mcp__my-notes__add', 'mcp__db__ask'], ['mcp__db__drop', 'read_file']],
  ['tools: mcp__*\nmcpServers: [db]\ndisallowedTools: mcp__db__drop', ['mcp__db__ask'], ['mcp__db__drop', 'mcp__a__b']],
  ["tools: '*'\ndisallowedTools: Bash", ['read_file', 'mcp__a__b'], ['run_command']],
  ['tools: Grep\nmemory: user', ['search_files', 'write_file'], ['run_command']],
  ['permissionMode: plan\nmemory: user', ['run_command', 'mcp__a__b'], ['write_file', 'agent']],
])('a kind with %j may use %j, not %j', (lines, allowed, refused) => {
  // Filtering keeps the order, so one comparison catches both an allowed tool that is missing and
  // a refused one that got through.
  expect([...allowed, ...refused].filter(tool => isToolAllowedForKind(kindOf(lines), tool))).toEqual(allowed)
})

test('a project’s kinds come before the user’s and the built-in ones; unusable files are only listed', () => {
  // The agents folder is level 0, so d is level 4 and still read, while deep.md at level 5 is not.
  // The padding takes huge.md past the limit of 262,144 bytes.
  const root = folderOf({
    '.claude/agents/a/b/c/d/explore.md': fileOf('explore'),
    '.claude/agents/a/b/c/d/e/deep.md': fileOf('deep'),
    '.claude/agents/README.md': fileOf('readme'),
    '.claude/agents/fork.md': fileOf('Fork'),
    '.claude/agents/huge.md': fileOf('huge').padEnd(300_000),
    '.claude/agents/review.MD': fileOf('Code Review'),
    'own/review.md': fileOf('code review'),
  })
  const sources = { roots: [root], own: join(root, 'own'), claude: false }
  // Files are sorted by path within a folder: explore, fork, huge, review, and then the user's
  // own. README.md doesn't appear at all.
  expect(listAgentDefinitionFiles(sources).map(kind => kind.error ?? kind.source)).toEqual([
    'project',
    'reserved name',
    'no name',
    'project',
    'tavrin',
  ])
  const kinds = loadAgentKinds(sources)
  // The project's explore takes the place of the built-in Explore, and its Code Review hides the
  // user's kind of the same name.
  expect(kinds.map(({ name }) => name)).toEqual(['explore', 'Code Review', 'general-purpose', 'Plan'])
  // "code_review" matches once underscores and spaces both count as hyphens. "explorer" finds
  // nothing: the alias stands for Explore in exactly that spelling, and that kind has been
  // replaced by explore. A blank name asks for the general kind.
  const found = ['code_review', 'Explore', 'explorer', '规划', ' '].map(name => resolveAgentKind(kinds, name)?.name)
  expect(found).toEqual(['Code Review', 'explore', undefined, 'Plan', 'general-purpose'])
})

test('an agent whose notes are too long to be shown whole is told so, or it would write over the rest', () => {
  const isCut = (notes: string) => agentMemoryPrompt(folderOf({ 'MEMORY.md': notes })).includes('read the file')
  // Lines and length are limited separately: 201 short lines are too many, and so is a single line
  // of 25,001 characters.
  expect(['a\r\n'.repeat(199), 'a\n'.repeat(201), 'a'.repeat(25_001)].map(isCut)).toEqual([false, true, true])
})

test.skipIf(lacks.links)('neither a name nor a link leads a memory out of its place', () => {
  const [dataDir, root, elsewhere] = [folderOf(), folderOf(), folderOf({ key: 'secret' })]
  const prepare = (name: string, scope: string) =>
    prepareAgentMemoryDir(kindOf(`memory: ${scope}`, name), { roots: [root], own: '', claude: false }, dataDir)
  // A name of nothing but dots would lead to a parent folder, so the stem becomes "agent".
  expect(prepare('..', 'user')).toBe(join(dataDir, 'agent-memory/agent'))
  const local = prepare('../my notes', 'local') ?? ''
  // The slash and the space turn into hyphens, which leaves the dots harmless as part of a longer
  // name.
  expect(local).toBe(join(root, '.claude/agent-memory-local/..-my-notes'))
  // Ignoring everything keeps local notes out of the project's commits.
  expect(readFileSync(join(local, '../.gitignore'), 'utf8')).toBe('*\n')
  // A linked notes file is treated as if it weren't there, so what it points to never gets into
  // the prompt.
  symlinkSync(join(elsewhere, 'key'), join(local, 'MEMORY.md'))
  expect(agentMemoryPrompt(local)).toMatch(/MEMORY\.md is empty or not there yet/)
  symlinkSync(elsewhere, join(root, '.claude/agent-memory'))
  // With the memory folder itself a link, the answer is null, and nothing has been created at the
  // other end.
  expect([prepare('kind', 'project'), readdirSync(elsewhere)]).toEqual([null, ['key']])
})

test('a project’s definition never gets at what the user’s own agent of that name has learned', () => {
  const [dataDir, shop, other] = [folderOf({ 'agents/mine.md': fileOf('My Keeper') }), folderOf(), folderOf()]
  // Three scopes in two projects make six places, the two with user scope first.
  const places = ['user', 'project', 'local'].flatMap(scope =>
    [shop, other].flatMap(root => {
      // The stem of My Keeper is My-Keeper. Windows ignores case and a dot at the end of a folder
      // name, so "my-keeper." could end up in the same folder there.
      for (const name of ['my-keeper.', 'theirs']) {
        mkdirSync(join(root, '.claude/agents'), { recursive: true })
        writeFileSync(join(root, `.claude/agents/${name}.md`), fileOf(name, `memory: ${scope}`))
      }
      const sources = { roots: [root], own: join(dataDir, 'agents'), claude: false }
      const [keeper, theirs] = listAgentDefinitionFiles(sources) as [AgentKind, AgentKind]
      // The first kind stands for the user's own agent, the other two come from the project.
      const folders = [kindOf(`memory: ${scope}`, 'My Keeper'), keeper, theirs].map(kind =>
        prepareAgentMemoryDir(kind, sources, dataDir),
      )
      expect(new Set(folders.map(folder => folder?.toLowerCase())).size).toBe(3)
      return { scope, inProject: folders.map(folder => folder?.startsWith(root)), theirs: folders[1] }
    }),
  )
  // The project's namesake of the user's agent is kept outside the project in every scope; the
  // other two follow their scope.
  expect(places.map(({ inProject }) => inProject)).toEqual([
    ...Array(2).fill([false, false, false]),
    ...Array(4).fill([true, false, true]),
  ])
  // Six values but two folders: for the namesake the scope makes no difference, only the project
  // does.
  expect(new Set(places.map(({ theirs }) => theirs)).size).toBe(2) // one for each project
})

test('a copied file that has kept its name is told as one that is never used', async () => {
  // A space sorts before a dot, so "a copy.md" is read first and its Critic counts. The original
  // a.md is the one marked.
  const dataDir = folderOf({ 'agents/a.md': fileOf('critic'), 'agents/a copy.md': fileOf('Critic') })
  const { page } = await startAgents({ dataDir })
  // The built-in kinds lead the list, so the last two are the files.
  const kinds = ((await page.invoke('agents:kinds', [])) as AgentKindEntry[]).slice(-2)
  expect(kinds.map(({ error }) => error)).toEqual([undefined, 'same name'])
})

test('editing a kind keeps its limits and its whole prompt', async () => {
  // None of this can be set by the editor. The hyphen in dark-red fails the draft's check of
  // colours, so that line must survive from the earlier text.
  const hidden = 'disallowedTools:\n  - Bash # never\npermissionMode: plan\ncolor: dark-red\nhooks:\n  start: [a]'
  // 35,999 characters, well above the 20,000 at which prompts from other sources are cut.
  const prompt = 'Be good. '.repeat(4000).trim()
  const dataDir = folderOf({
    'agents/old.md': fileOf('careful', `max-turns: 3\n${hidden}`).replace('Be good.', prompt),
  })
  const { page } = await startAgents({ dataDir })
  const entry = ((await page.invoke('agents:kinds', [])) as AgentKindEntry[]).at(-1)
  // The entry carries its file along, so the renamed kind is still written to old.md. Clearing
  // maxTurns must also remove the line spelled max-turns.
  await page.invoke('agents:save', {
    ...entry,
    name: 'renamed',
    description: 'New: text',
    maxTurns: undefined,
    tools: ['Read'],
  })
  expect(readFileSync(join(dataDir, 'agents/old.md'), 'utf8')).toBe(
    `---\nname: renamed\ndescription: "New: text"\ntools: Read\n${hidden}\n---\n\n${prompt}\n`,
  )
})

test('only the user’s own files are written and deleted, and no new kind replaces another', async () => {
  const folder = folderOf({ '.claude/agents/theirs.md': fileOf('theirs') })
  const theirs = join(folder, '.claude/agents/theirs.md')
  const { page, program } = await startAgents({ folder })
  const save = async (name: string, more = {}) =>
    ((await page.invoke('agents:save', { name, description: 'Mine.', ...more })) as AgentKindEntry).file ?? ''
  const long = 'x'.repeat(60)
  // Saved one after another, as each must see the files before it. Both long names are cut to the
  // same 60 characters, so the second gets the ending -2, and the project's path leads to a new
  // file in the user's folder.
  const files = [
    await save('theirs', { file: theirs }),
    await save(`${long}y`),
    await save(`${long}z`),
    await save('README'),
  ]
  expect(files.map(file => basename(file))).toEqual(['theirs.md', `${long}.md`, `${long}-2.md`, 'README-2.md'])
  await expect(save('a:b')).rejects.toThrow('这个名字不能用')
  await expect(save('big', { prompt: 'x'.repeat(300_000) })).rejects.toThrow('256 KB')

  mkdirSync(join(program.dataDir, 'agents/group'))
  // A project's file, a folder and an own file: only the last may go.
  const doomed = [theirs, join(program.dataDir, 'agents/group'), files[0]]
  expect(await Promise.all(doomed.map(file => page.invoke('agents:delete', file)))).toEqual([false, false, true])
  expect([readFileSync(theirs, 'utf8'), existsSync(join(program.dataDir, 'agents/group'))]).toEqual([
    fileOf('theirs'),
    true,
  ])
})
