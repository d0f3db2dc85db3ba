/*
 * Plays scripted conversations through the chat engine with the workspace tools attached, then
 * checks the events, the requests that reached the model and the files on disk. A script is sent
 * as the user's message: `#call` runs a tool, `#say` answers, and what follows `#then` belongs to
 * the model's next answer. Most tests build a folder, start a chat on it and read the `tool_end`
 * events as cards, among them the check that follows a change. Where a test has to act in the
 * middle of a turn, it sends the script and waits for a certain event, approves or interferes, and
 * then waits for the end.
 */
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { EarlierPart } from '../../shared/chat/chat'
import { newAnswerMessage, sentFolder } from '../../shared/chat/conversation'
import type { ChatEvent } from '../../shared/chat/turn-events'
import type { ApprovalMode } from '../../shared/settings/settings'
import { settingsDefaults } from '../../shared/settings/settings'
import { lacks } from '../../tests/lacks'
import type { ToolFamily, ToolRun } from '../chat'
import { type Chat, familyOf, startChat, textIn } from '../chat/engine.fixture'
import { enginesFromPackages } from '../safety/engines.fixture'
import { type Program, storeFile } from '../shell'
import type { TaskRegistry } from './commands/shell-task'
import { workspaceTools } from './tools'
import { Workspace } from './workspace.fixture'

// Runs as the module loads, so before the first test starts a chat.
enginesFromPackages()

/**
 * Knows of no running commands and ignores what it is told. It keeps no state, so the tests can
 * share it.
 */
const registry: TaskRegistry = { addShell() {}, removeShell() {}, commandsIn: () => [], changed() {}, deliver() {} }

/** A small project under git, with a test that passes. */
function project(): Workspace {
  // The other tests count on these numbers: `add(1, 2)` has to be 3. `b + a` keeps that, while `a
  // - b` gives -1 and makes `npm test` fail.
  const space = new Workspace({
    'package.json': '{ "type": "module", "scripts": { "test": "node --test" } }',
    'node_modules/.keep': '',
    'add.js': 'export const add = (a, b) => a + b\n',
    'add.test.js': [
      "import assert from 'node:assert'",
      "import test from 'node:test'",
      "import { add } from './add.js'",
      "test('adds', () => assert.equal(add(1, 2), 3))",
    ].join('\n'),
  })
  // Makes an empty repository; nothing is committed. It throws where git can't be run, which ends
  // the test before there is a chat.
  execFileSync('git', ['init', '-q'], { cwd: space.root })
  return space
}

/**
 * The tools need the program, and the chat that has the program needs the tools. So they get an
 * empty object first, which is filled once the chat has started. It has to stay the same object,
 * and nothing may read its fields before `Object.assign`.
 */
async function chatIn(space: Workspace, mode: ApprovalMode = 'full', more: ToolFamily[] = []): Promise<Chat> {
  const program = {} as Program
  const workspace = { ...settingsDefaults.workspace, folders: [space.root], commands: true, mode }
  const chat = await startChat({ settings: { workspace }, families: [workspaceTools(program, registry), ...more] })
  Object.assign(program, chat.program)
  return chat
}

/**
 * Plays one script to its end in a new chat. The cards keep the order of the events and include
 * the check of the changes, which is why tests look for the check at `cards.at(-1)`.
 */
async function work(
  space: Workspace,
  script: string[],
  mode: ApprovalMode = 'full',
  vision = false,
  more: ToolFamily[] = [],
) {
  const chat = await chatIn(space, mode, more)
  // `vision` is left out when false, not passed as false.
  const events = await chat.ask(script.join(' '), { folders: [space.root], ...(vision && { vision }) })
  const cards = events.flatMap(event => (event.type === 'tool_end' ? [event] : []))
  return { chat, events, cards }
}

/**
 * Goes by the text that stands in `add.js` at that moment, so edits in a row must follow on each
 * other: after `a + b` to `a - b`, the next has to start from `a - b`. The `#then` at its end puts
 * whatever follows into the next answer.
 */
const edit = (from: string, to: string) =>
  `#call edit_file ${JSON.stringify({ path: 'add.js', old_string: from, new_string: to })} #then`

test.skipIf(lacks.shell)(
  'leave for a safe command covers all of these, for another only this, until a stricter mode',
  async () => {
    // The greeting calls no tool. What counts is the chat, whose leave and settings carry over
    // through all steps below.
    const { chat } = await work(project(), ['#say Hello.'], 'ask')
    const { settings } = chat.program
    // The settings are replaced as a whole, so the current ones are spread first; otherwise the
    // open folder would be lost with the mode.
    const choose = (mode: ApprovalMode) =>
      settings.replace({ ...settings.current, workspace: { ...settings.current.workspace, mode } })
    /** Those that are asked for. Each gets leave for the chat. */
    const askedOf = async (...commands: string[]) => {
      const asked: string[] = []
      for (const command of commands) {
        const script = `#call run_command ${JSON.stringify({ command })} #then #say Done.`
        const id = await chat.send(script, { folders: settings.current.workspace.folders })
        // The wait ends at a question or at the end of the turn, and its last event tells which.
        // `done` means that the command went through unasked.
        const last = (await chat.until(id, ({ type }) => type === 'tool_wait' || type === 'done')).at(-1)
        if (last?.type !== 'tool_wait') continue
        asked.push(command)
        // `session` gives leave for the rest of the chat, which is what the repeated commands
        // test. The turn is then waited for, so that the next command starts one of its own.
        await chat.page.invoke('tool:approve', id, last.id, 'session')
        await chat.until(id)
      }
      return asked
    }
    // Leave for `ls` covers `pwd`, as both are safe. Leave for `rm -f a` covers its repetition but
    // not `rm -f b`, so three of the five commands are asked for.
    expect(await askedOf('ls', 'pwd', 'rm -f a', 'rm -f a', 'rm -f b')).toEqual(['ls', 'rm -f a', 'rm -f b'])
    choose('auto')
    // Going from `ask` to `auto` keeps the leave given before. Going back to `ask` takes it away,
    // even for `pwd`, which had been covered by `ls`.
    expect(await askedOf('rm -f a')).toEqual([])
    choose('ask')
    expect(await askedOf('rm -f a', 'pwd')).toEqual(['rm -f a', 'pwd'])
    choose('auto')
    const script = 'python3 tidy.py'
    // The command is the same in both rounds, and so is `tidy.py`. What differs is the file that
    // the imported `files.py` removes. Leave from the first round must not count in the second,
    // but within a round the second run goes unasked.
    for (const name of ['add.js', 'add.test.js']) {
      const files = {
        'tidy.py': 'import files\nfiles.tidy()',
        'files.py': `import os\ndef tidy():\n  os.remove("${name}")`,
      }
      const calls = Object.entries(files).map(([path, content]) => JSON.stringify({ path, content }))
      await chat.ask(`${calls.map(call => `#call write_file ${call} #then`).join(' ')} #say Done.`, {
        folders: settings.current.workspace.folders,
      })
      expect(await askedOf(script, script)).toEqual([script])
    }
  },
)

test.each([
  ['no longer allowed', false],
  ['unticked under the message box', true],
])('a folder that is %s is closed at once, also for an answer that works in it', async (_, isUnticked) => {
  const space = new Workspace({ 'a.txt': 'mine' })
  const program = {} as Program
  const workspace = { ...settingsDefaults.workspace, folders: [space.root], mode: 'full' as const }
  // Takes the folder away in the middle of a turn, either from the chat's own choice or from the
  // settings. It uses `chat`, which is declared further down; that works because it is called
  // during the turn, when `chat` has its value.
  const forbid = async () => {
    if (isUnticked) await chat.page.invoke('chat:folders', 'conversation', [])
    else program.settings.replace({ ...program.settings.current, workspace: { ...workspace, folders: [] } })
    return { ok: true, text: '', meta: { kind: 'other' as const } }
  }
  const chat: Chat = await startChat({
    settings: { workspace },
    families: [workspaceTools(program, registry), familyOf({ forbid })],
  })
  Object.assign(program, chat.program)
  const read = '#call read_file {"path": "a.txt"} #then'
  const write = '#call write_file {"path": "b.txt", "content": "x"}'
  // The turn starts with the folder open. The first read comes before `forbid`, the second read
  // and the write after it.
  await chat.ask(`${read} #call forbid {} #then ${read} ${write}`, { folders: [space.root] })
  const results = chat.service.toolResults()
  expect(results[0]).toContain('mine')
  // The first two results are those of the read that still worked and of `forbid` itself. The two
  // after them must both say that no folder is open.
  expect(results.slice(2)).toEqual(Array(2).fill(expect.stringContaining('没有打开任何本地文件夹')))
})

test.skipIf(lacks.git)('a change that breaks the tests comes back to the model, which repairs it', async () => {
  const space = project()
  // The first `Done.` is followed by another answer because the failed check goes back to the
  // model, which then needs something to say. After the second edit the check passes and nothing
  // more is asked of it.
  const script = [
    '#call read_file {"path": "add.js"} #then',
    edit('a + b', 'a - b'),
    '#say Done. #then',
    edit('a - b', 'b + a'),
    '#say Now it is right.',
  ]
  const { chat, events, cards } = await work(space, script)
  expect(space.read('add.js')).toContain('b + a')
  expect(textIn(events)).toBe('Done.Now it is right.')
  // The read, the breaking edit, the failed check, the repair and the check that passes. File
  // cards have no `ok` in their meta, hence `undefined`.
  expect(cards.map(({ meta }) => [meta.kind, 'ok' in meta ? meta.ok : undefined])).toEqual([
    ['fs', undefined],
    ['fs', undefined],
    ['verify', false],
    ['fs', undefined],
    ['verify', true],
  ])
  // The last message of a request is what the model hears anew with it. The other messages repeat
  // the conversation so far.
  const told = chat.service.requests.map(({ body }) => JSON.stringify(body.messages.at(-1)))
  expect(told.find(message => message.includes('[Tavrin: After your changes'))).toContain('exit code 1')
})

test.skipIf(lacks.git).each([
  ['runs them', '#call run_command {"command": "npm test"} #then #say OK', 'npm test 已通过'],
  ['leaves them alone', '#say OK', '还没测试；1 个文件的语法没问题'],
])('where a project has instructions, the model hears of the tests, and %s', async (_, answer, label) => {
  const space = project()
  space.write('AGENTS.md', 'Tests live beside their code.')
  // The part after `Done.` answers the reminder to test. In one case it runs the tests, in the
  // other it just says OK.
  const { chat, events, cards } = await work(space, [edit('a + b', 'b + a'), `#say Done. #then ${answer}`])
  expect(JSON.stringify(chat.service.requests[0]?.body.messages)).toContain('<project_instructions file=')
  const told = chat.service.requests.map(({ body }) => JSON.stringify(body.messages.at(-1)))
  expect(told.filter(message => message.includes('Untested. Run `npm test` now'))).toHaveLength(1)
  // The `OK` that answers the reminder must not show up in the text for the user.
  expect(textIn(events).trim()).toBe('Done.')
  // `ok` is true in both cases: it means that nothing failed, not that the tests were run. The
  // label tells the two apart.
  expect(cards.at(-1)?.meta).toMatchObject({ kind: 'verify', ok: true, label })
})

test('of the projects in an open folder each says once how it wants to be worked on, when a file there has changed', async () => {
  // `kit/src` lies within `kit`, so a change there concerns the instructions of both. The folder
  // in `node_modules` has instructions too, which must not be passed on.
  const space = new Workspace({
    'AGENTS.md': 'Of all.',
    'kit/AGENTS.md': 'Of the kit.',
    'kit/src/CLAUDE.md': 'Of its source.',
    'kit/src/a.js': 'a',
    'kit/node_modules/x/AGENTS.md': 'Of a stranger.',
    'kit/node_modules/x/x.js': 'x',
    'other/AGENTS.md': 'Of another.',
  })
  const calls = [
    ['read_file', { path: 'kit/src/a.js' }],
    ['run_command', { command: 'ls', cwd: 'kit' }],
    ['write_file', { path: 'kit/node_modules/x/y.js', content: 'y' }],
    ['run_command', { command: 'echo b > src/a.js; exit 1', cwd: 'kit' }],
    ['write_file', { path: 'kit/src/b.js', content: 'b' }],
  ].map(([name, args]) => `#call ${name} ${JSON.stringify(args)} #then`)
  const { chat } = await work(space, [...calls, '#say Done.'])
  // The first request holds the user's message. The result of the first call comes with the second
  // request, so the results start at index 1.
  const answers = chat.service.requests.slice(1, 1 + calls.length)
  const told = answers.map(({ body }) => String(body.messages.at(-1)?.content))
  // Reading and listing bring nothing. The write below `kit/node_modules` brings the kit's
  // instructions, not the stranger's. The command changes `src/a.js` and brings those of the
  // source, although it ends with exit code 1. The last write finds both told already.
  expect(told.map(text => text.match(/Of .*\./g))).toEqual([null, null, ['Of the kit.'], ['Of its source.'], null])
  // The instructions stand before the tool's own result, with a note in brackets above them and an
  // empty line after them.
  expect(told[2]).toMatch(/^\[Tavrin: .*\]\n\n<project_instructions file=".*AGENTS\.md">\nOf the kit\.\n<.*>\n\n/s)
})

test('where a project has no tests, the model is not told to run what it changed', async () => {
  const space = new Workspace({ 'add.js': 'export const add = (a, b) => a + b\n' })
  const { chat, cards } = await work(space, [edit('a + b', 'b + a'), '#say Done.'])
  // One request for the edit and one for the answer. A reminder to test would make a third.
  expect(chat.service.requests).toHaveLength(2)
  expect(cards.at(-1)?.meta).toMatchObject({ kind: 'verify', ok: true, label: '1 个文件的语法没问题' })
})

test.skipIf(lacks.git).each([
  ['runs', 'tool_start', 'auto'],
  ['still asks', 'tool_wait', 'ask'],
] as const)('a message breaks off a check that %s, which comes again after the answer', async (_, begins, mode) => {
  const space = project()
  space.write('package.json', '{ "type": "module", "scripts": { "test": "node wait.js" } }')
  // Without the file `heard` the test script stays alive for a minute, so the first check is
  // surely still running when the message comes. With the file it ends at once and passes.
  space.write('wait.js', "import { existsSync } from 'node:fs'\nif (!existsSync('heard')) setTimeout(() => {}, 60_000)")
  const chat = await chatIn(space, mode)
  const id = await chat.send(`${edit('a + b', 'b + a')} #say Done.`, { folders: [space.root] })
  // In `ask` mode the edit waits for approval as well. It gets `allow`, not `session`, so that
  // this leave covers nothing but the edit and the check still has to ask.
  if (mode === 'ask') {
    const change = (await chat.until(id, ({ type }) => type === 'tool_wait')).at(-1)
    if (change && 'id' in change) await chat.page.invoke('tool:approve', id, change.id, 'allow')
  }
  const first = await chat.until(
    id,
    ({ type, ...event }) => type === begins && 'id' in event && event.id.startsWith('verify'),
  )
  // Has to be there before the message is sent, or the repeated check could hang like the first.
  space.write('heard', '')
  await chat.page.invoke('chat:steer', id, 's1', '#say Two.')
  if (begins === 'tool_wait') {
    // The wait also goes through the events that came before, so the first question would match
    // again. Comparing with `first` makes it wait for the new one.
    const again = (event: ChatEvent) => event.type === begins && !first.includes(event)
    const question = (await chat.until(id, again)).at(-1)
    if (question && 'id' in question) await chat.page.invoke('tool:approve', id, question.id, 'allow')
  }
  const events = await chat.until(id)
  expect(textIn(events)).toBe('Done.Two.')
  const checks = events.flatMap(event =>
    event.type === 'tool_end' && event.meta.kind === 'verify' ? [event.meta] : [],
  )
  // The check that was broken off counts as skipped, not as failed. The one after the second
  // answer runs to its end.
  expect(checks).toMatchObject([{ skipped: true }, { ok: true, label: 'npm test 通过' }])
})

test.each([true, false])('a picture of the folder is seen by a model that sees: %s', async sees => {
  const space = new Workspace({ 'large.png': 'png 3136x1000', 'broken.png': 'none' })
  const reads = '#call read_file {"path": "large.png"} #call read_file {"path": "broken.png"} #then #say Nice.'
  const { chat, cards } = await work(space, [reads], 'full', sees)
  // The broken picture fails for either model. The large one can be read only by a model that
  // sees.
  expect(cards.map(({ ok }) => ok)).toEqual([sees, false])
  const pictures = JSON.stringify(chat.service.requests.at(-1)?.body.messages).match(/data:image[^"]+/g)
  // A picture of 3136 by 1000 reaches the model at half its size, 1568 by 500. A model that
  // doesn't see gets no picture data at all, so the match is null.
  expect(pictures).toEqual(sees ? [`data:image/png;base64,${btoa('png 1568x500')}`] : null)
})

test('a picture of the folder can be named where an id belongs, and belongs to the conversation from then on', async () => {
  // One file for each kind of id: a picture becomes `i1`, subtitles `s1` and a template `t1`.
  // `data/settings.json` is named by no call.
  const space = new Workspace({ 'trip/cat.png': 'cat', 'cat.srt': '', '公司.pptx': '', 'data/settings.json': '{}' })
  const given: unknown[] = []
  // Keeps the arguments as they reach the tool, after paths have been exchanged for ids.
  const show = familyOf(
    {
      show({ args }) {
        given.push(args)
        return { ok: true, text: 'Shown.', meta: { kind: 'other' } }
      },
    },
    { namesMedia: true },
  )
  const cat = {
    image: 'trip/cat.png',
    title: 'trip/cat.png',
    html: '<img src="trip/cat.png"><p style="background: url(trip/cat.png)">',
    refs: ['no.png'],
  }
  const film = { src: 'no.mp4', subtitles: 'cat.srt', template: '公司.pptx' }
  const calls = [cat, film].map(args => `#call show ${JSON.stringify(args)}`)
  const script = [...calls, '#call show {"logo": "../out.png"} #then #say Done.']
  const { chat, cards } = await work(space, script, 'ask', false, [show])
  // The same path is exchanged in `image` and inside the HTML, but stays in `title`, which is text
  // to read. Names without a file stay as they are. The call with `../out.png` is missing here: it
  // leads out of the folder and fails before the tool runs.
  expect(given).toEqual([
    { image: 'i1', title: 'trip/cat.png', html: '<img src="i1"><p style="background: url(i1)">', refs: ['no.png'] },
    { src: 'no.mp4', subtitles: 's1', template: 't1' },
  ])
  expect(cards).toMatchObject([
    { ok: true, meta: { brought: [{ id: 'i1', from: 'folder' }] } },
    {
      ok: true,
      meta: {
        brought: [
          { id: 's1', kind: 'subs' },
          { id: 't1', name: '公司.pptx' },
        ],
      },
    },
    { ok: false },
  ])
  // The attachment behind the card's reference has the bytes of the picture, so the conversation
  // holds its content under a reference of its own.
  const [, ref = ''] = /"ref":"([^"]+)"/.exec(JSON.stringify(cards[0])) ?? []
  expect(readFileSync(chat.program.attachments.attachmentPathOfRef(ref) ?? '', 'utf8')).toBe('cat')
})

test('a path means the picture as it is now: a changed one gets a new id, and the old one stays as it was', async () => {
  const space = new Workspace({ 'chart.png': 'March' })
  const given: unknown[] = []
  const show = ({ args }: ToolRun) => {
    given.push(args.image)
    return { ok: true, text: 'Shown.', meta: { kind: 'other' } }
  }
  const draw = () => {
    space.write('chart.png', 'April')
    return { ok: true, text: '', meta: { kind: 'other' } }
  }
  const call = '#call show {"image": "chart.png"}'
  // Joined by `#then`, so that the calls come one after another in separate answers. The picture
  // must change between the second and the third use.
  const script = [call, call, '#call draw {}', call, call, '#say Done.'].join(' #then ')
  const family = familyOf({ show, draw }, { namesMedia: true, repeatable: true })
  const { chat, cards } = await work(space, [script], 'ask', false, [family])
  expect(given).toEqual(['i1', 'i1', 'i2', 'i2'])
  expect(JSON.stringify(chat.service.requests.at(-1)?.body.messages)).toContain('chart.png is i2')
  // Four uses give two references: a card has one where the picture was brought in, not where a
  // known id served again. The first still leads to `March` after the file has become `April`.
  const refs = cards.flatMap(({ meta }) => [...JSON.stringify(meta).matchAll(/"ref":"([^"]+)"/g)].map(([, ref]) => ref))
  const { attachments } = chat.program
  expect(refs.map(ref => readFileSync(attachments.attachmentPathOfRef(ref ?? '') ?? '', 'utf8'))).toEqual([
    'March',
    'April',
  ])
})

test.skipIf(lacks.git)(
  'what fails as it did at the last check is told to the user alone, unless the model had to mend it',
  async () => {
    const space = project()
    // Fails whatever `add.js` holds, so no edit below can mend it.
    space.write('old.test.js', "import test from 'node:test'\n\ntest('old', () => { throw new Error('known') })")
    const chat = await chatIn(space)
    const checksIn = async (...script: string[]) => {
      const events = await chat.ask(script.join(' '), { folders: [space.root] })
      // Asks whether the meta has a `known` at all, whatever its value.
      return events.flatMap(event =>
        event.type === 'tool_end' && event.meta.kind === 'verify' ? ['known' in event.meta] : [],
      )
    }
    const told = () =>
      chat.service.requests.filter(({ body }) => /After your changes/.test(String(body.messages.at(-1)?.content)))
    const [there, back] = [edit('a + b', 'b + a'), edit('b + a', 'a + b')]
    // The first check has none before it to compare with, so its failure goes to the model. The
    // second fails in the same way, but the model was at work on it and is told again. That makes
    // two reports.
    expect(await checksIn(there, '#say Done. #then', back, '#say Mended. #then #say Not mended.')).toEqual([
      false,
      false,
    ])
    expect(told()).toHaveLength(2)
    // A new turn with the same old failure: it is marked as known and the number of reports stays
    // at two.
    expect(await checksIn(there, '#say Done.')).toEqual([true])
    expect(told()).toHaveLength(2)
    // `a - b` makes the test of `add` fail as well. The outcome differs from the last check, so it
    // is not known any more.
    expect(await checksIn(edit('b + a', 'a - b'), '#say Done. #then #say It fails.')).toEqual([false])
  },
)

test.skipIf(lacks.git)('a model that has tested its work is not tested again', async () => {
  const { cards } = await work(project(), [
    edit('a + b', 'b + a'),
    '#call run_command {"command": "npm test"} #then #say Done.',
  ])
  expect(cards.at(-1)?.meta).toMatchObject({ kind: 'verify', ok: true, label: 'npm test 已通过' })
  // A pipe ends with the exit code of `tail`, which is 0 although `a - b` fails the test. Such a
  // run can't count as tested, whatever the model says of it.
  const cut = [edit('a + b', 'a - b'), '#call run_command {"command": "npm test | tail -9"} #then #say It passes.']
  const { service } = (await work(project(), cut)).chat
  expect(String(service.requests.at(-1)?.body.messages.at(-1)?.content)).toContain('Untested. Run `npm test` now')
})

test.skipIf(lacks.git)('what was changed after the model had tested counts as untested', async () => {
  const space = project()
  space.write('old.txt', '')
  const chat = await chatIn(space, 'auto')
  const test = '#call run_command {"command": "npm test"} #then #call delete_file {"path": "old.txt"} #then'
  const id = await chat.send(`${edit('a + b', 'b + a')} ${test} #say Done. #then #say Sorry.`, {
    folders: [space.root],
  })
  // The deletion waits for approval after `npm test` has run. This holds the turn open while the
  // file is changed from outside, without any tool.
  const question = (await chat.until(id, ({ type }) => type === 'tool_wait')).at(-1)
  space.write('add.js', 'export const add = () => 0')
  if (question && 'id' in question) await chat.page.invoke('tool:approve', id, question.id, 'allow')
  const events = await chat.until(id)
  const checks = events.flatMap(event => (event.type === 'tool_end' && event.meta.kind === 'verify' ? event.meta : []))
  // The list must have exactly one check, and the passed run from before the change must not be
  // credited to it.
  expect(checks).toMatchObject([{ label: expect.stringContaining('还没测试') }])
})

test.skipIf(lacks.shell)('what a command changed after the model had tested counts as untested, too', async () => {
  // `s/b/c/` changes the first `b` of the line, which is the parameter: `(a, c) => b + a`. That
  // still parses, so the label can vouch for the syntax and nothing more.
  const later = ['npm test', 'sed -i s/b/c/ add.js'].map(one => `#call run_command {"command": "${one}"} #then`)
  const { cards } = await work(project(), [edit('a + b', 'b + a'), ...later, '#say Done.'])
  expect(cards.at(-1)?.meta).toMatchObject({ label: '还没测试；1 个文件的语法没问题' })
})

test('what was made in the chat or in an earlier one is saved into the folder, unless the model may not know of that one', async () => {
  const space = new Workspace()
  const chat = await chatIn(space)
  const { attachments, conversations } = chat.program
  const src = await storeFile({ attachments }, 'invite.html', Buffer.from('<p>Party on Sunday'))
  const answer = newAnswerMessage('model', 'Service')
  const file = { id: 'w1', name: 'invite.html', src }
  const call = { name: 'make_file', args: '{}', status: 'done', startedAt: 1 } as const
  // Puts the file into the answer as the result of a finished tool call. The earlier conversations
  // below all hold this answer or a variant of it.
  answer.variants[0].parts.push({ type: 'tool', id: 'call', ...call, meta: { kind: 'file', ...file } })
  const modelRef = { providerId: 'service', model: 'model' }
  const earlier = { title: '', createdAt: 1, updatedAt: 1, messages: [answer], folders: [], modelRef }
  const [variant] = answer.variants
  // Four conversations with the same file: an ordinary one, one kept out of memory as a whole, one
  // where a single answer is, and one answered by the service at this computer's own address.
  conversations.saveConversation({ id: 'earlier', ...earlier })
  conversations.saveConversation({ id: 'incognito', ...earlier, noMemory: true })
  const saidOff = { ...answer, variants: [{ ...variant, memory: false }] }
  conversations.saveConversation({ id: 'incognito-once', ...earlier, messages: [saidOff] })
  const saidHere = { ...answer, variants: [{ ...variant, providerName: 'Home' }] }
  conversations.saveConversation({ id: 'local', ...earlier, messages: [saidHere] })
  const service = (name: string, baseURL: string) => ({
    ...{ id: name, name, baseURL, preset: '', apiKey: '', models: [], enabled: true },
  })
  const providers = [service('Service', 'https://cloud.test/v1'), service('Home', 'http://127.0.0.1:1/v1')]
  chat.program.settings.replace({ ...chat.program.settings.current, providers })

  const files = ['earlier', 'incognito', 'incognito-once', 'local'].map(id => `${id}/invite.html`)
  // The files are named by their place in the list: 0 is from this chat, 1 from the ordinary
  // earlier one, and 2 to 4 are those that the model may not know of. So `0.html` and `1.html` are
  // all that may appear.
  const saves = ['w1', ...files].map((file, i) => `#call write_file ${JSON.stringify({ file, path: `${i}.html` })}`)
  await chat.ask(`${saves.join(' ')} #then #say Here.`, { folders: [space.root], memory: true, files: [file] })
  expect(readdirSync(space.root).sort()).toEqual(['0.html', '1.html'])
  expect(space.read('1.html')).toBe('<p>Party on Sunday')
})

test('without a folder, a model reads what was sent, once it has not all of it, and reaches nothing else', async () => {
  const space = new Workspace({ 'a.txt': 'mine' })
  const chat = await chatIn(space)
  const src = await storeFile(chat.program, 'long.txt', Buffer.from(`${'old\n'.repeat(9000)}the end`))
  const ask = async (cut: object, earlier?: EarlierPart) => {
    const calls = [
      ['read_file', { path: 'long.txt', offset: 9001 }],
      ['read_file', { path: space.path('a.txt') }],
      ['write_file', { path: space.path('b.txt'), content: '' }],
    ].map(([name, args]) => `#call ${name} ${JSON.stringify(args)}`)
    const sent = [{ name: 'long.txt', src, ...cut }]
    const events = await chat.ask(`${calls.join(' ')} #then #say Here.`, {
      folders: [],
      sent,
      ...(earlier && { earlier }),
    })
    return events.flatMap(event => (event.type === 'tool_end' ? event.ok : []))
  }
  // First the model has the whole text before it and the read is refused. Then the file belongs to
  // an earlier part of the conversation, and last it was sent cut; both times the read works. The
  // path in the folder and the write fail in all three turns.
  const answers = [await ask({}), await ask({}, { upTo: 'm1', files: ['long.txt'] }), await ask({ cut: true })]
  expect(answers).toEqual([
    [false, false, false],
    [true, false, false],
    [true, false, false],
  ])
  const { body } = chat.service.requests.at(-1) ?? {}
  // The list must match in length, so `read_file` is the one tool on offer, without any for
  // writing.
  expect(body).toMatchObject({ tools: [{ function: { name: 'read_file' } }] })
  expect(JSON.stringify(body)).toContain('the end')
})

test('what was sent is read on in the sent file, also where an open folder has one of that name', async () => {
  const space = new Workspace({ 'main.txt': 'my own thesis' })
  const chat = await chatIn(space)
  const sent = [{ name: 'main.txt', src: await storeFile(chat.program, 'main.txt', Buffer.from("a friend's thesis")) }]
  const read = (path: string) => `#call read_file ${JSON.stringify({ path })} #then`
  await chat.ask(`${read('main.txt')} ${read(`${sentFolder}main.txt`)} #say Read.`, { folders: [space.root], sent })
  const told = chat.service.toolResults()
  // The bare name means the file in the open folder. With `sentFolder` before it, it means the one
  // that was sent.
  expect(told).toEqual([expect.stringContaining('my own thesis'), expect.stringContaining("a friend's thesis")])
})

test.skipIf(lacks.shell)('what the chat has written is known, by whichever tool and however long ago', async () => {
  // The scripts have the same content, so that what differs is who wrote them: the user `mine.py`,
  // the chat `earlier.py`.
  const deletes = "import os; os.remove('photos/a.jpg')"
  const files = { 'photos/a.jpg': 'a', 'mine.py': deletes, 'earlier.py': deletes, 'node_modules/.keep': '' }
  const space = new Workspace(files)
  const chat = await chatIn(space, 'auto')
  const answer = newAnswerMessage('model', 'Service')
  const call = { type: 'tool', id: 'call', name: 'write_file', args: '{}', status: 'done', startedAt: 1 } as const
  const meta = { kind: 'fs', op: 'write', path: space.path('earlier.py') }
  answer.variants[0].parts.push({ ...call, meta })
  const modelRef = { providerId: 'service', model: 'model' }
  const stored = { title: '', createdAt: 1, updatedAt: 1, messages: [answer], folders: [], modelRef }
  // Saved under the id of the running chat, so the write counts as its own although it took place
  // in no turn of this test.
  chat.program.conversations.saveConversation({ id: 'conversation', ...stored })

  const run = (command: string) => `#call run_command ${JSON.stringify({ command })} #then`
  // Tells whether the script led to a question, by whichever of its calls. The answer is no, so
  // that what was asked about doesn't run and the photos are there for the next case.
  const isAsked = async (...script: string[]) => {
    const id = await chat.send([...script, '#say Done.'].join(' '), { folders: [space.root] })
    const last = (await chat.until(id, ({ type }) => type === 'tool_wait' || type === 'done')).at(-1)
    if (last?.type === 'tool_wait') await chat.page.invoke('tool:approve', id, last.id, 'deny')
    await chat.until(id)
    return last?.type === 'tool_wait'
  }
  const write = (path: string, content: string) => `#call write_file ${JSON.stringify({ path, content })} #then`
  // The order matters: the fifth case leaves a `package.json` whose test removes the photos, and
  // the sixth comes upon it when its change is checked. The third writes the script by a command
  // and then moves it, so it has to be known under its new path.
  const asked = [
    await isAsked(run('python3 earlier.py')),
    await isAsked(write('new.py', deletes), run('python3 new.py')),
    await isAsked(run(`echo "${deletes}" > a.py`), run('mkdir b; mv a.py b/c.py'), run('python3 b/c.py')),
    await isAsked(run('python3 mine.py')),
    await isAsked(write('package.json', '{ "scripts": { "test": "rm -r photos" } }')),
    await isAsked(write('a.js', '')), // whose check is that task
  ]
  expect(asked).toEqual([true, true, true, false, false, true])
})
