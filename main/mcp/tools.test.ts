/*
 * Runs whole chats against practice servers and checks what the model was offered, what it got
 * back and which events the page saw. A script tells the model's side: its `#call` parts become
 * tool calls, and `#then` begins the next request, which carries the results so far. The tests at
 * the end call the functions for approval, declaration and results directly, without a chat or a
 * server.
 */
import { readFileSync } from 'node:fs'
import { pathToFileURL } from 'node:url'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ChatRequest } from '../../shared/chat/chat'
import type { ChatEvent } from '../../shared/chat/turn-events'
import type { McpAddress, McpServerConfig } from '../../shared/settings/settings'
import type { FunctionTool } from '../../shared/tools/tool'
import { practiceProgram, referenceProgram } from '../../tests/services/mcp'
import { agent, call, folderOf, startAgents, textsIn } from '../agents/agents.fixture'
import type { ToolFamily } from '../chat'
import { startChat, textIn } from '../chat/engine.fixture'
import { keepOutOfLog } from '../shell'
import { mcpToolDeclaration } from './calls/declarations'
import { mcpNeedsApproval } from './calls/run-tool'
import { toolResultOf } from './calls/tool-result'
import { practiceServer, startServers } from './mcp.fixture'
import type { OfferedMcpTool } from './servers/tool-names'
import { mcpTools } from './tools'

async function chatWith(...configs: McpServerConfig[]) {
  // Handed over empty and filled two lines later, because mcpTools needs the program that
  // startChat makes. It has to stay this same array: the chat finds the family in it when a turn
  // begins.
  const families: ToolFamily[] = []
  const chat = await startChat({ families })
  const { manager } = startServers(...configs)
  families.push(mcpTools(chat.program, manager))
  const bodies = () => chat.service.requests.map(({ body }) => body)
  return {
    ...chat,
    manager,
    // Without `mcp` in the request, offer() returns null and the turn has no such tools at all.
    // Mode 'full' lets the calls run without a question. `more` comes last and replaces whole
    // fields, so a test that gives `mcp` must give its `loaded` too.
    ask: (script: string, more: Partial<ChatRequest> = {}) =>
      chat.ask(script, { mcp: { loaded: [] }, wsMode: 'full', wsModeChosen: true, ...more }),
    bodies,
    // One list for each request, in the order of sending, so a test can see the tools grow within
    // a turn.
    offered: () => bodies().map(({ tools = [] }) => (tools as FunctionTool[]).map(tool => tool.function)),
    // The last request repeats the conversation so far, and so holds the results of all earlier
    // steps as well.
    results: () =>
      (bodies().at(-1)?.messages ?? []).filter(({ role }) => role === 'tool').map(({ content }) => content),
  }
}

const endsIn = (events: ChatEvent[]) => events.filter(event => event.type === 'tool_end')

test('a turn waits for a server that starts, and the model sees the picture that it answers with', async () => {
  const program = referenceProgram('everything')
  // The program is loaded a second late, so that the server is still starting when the turn asks
  // for its tools. import() wants a file URL, as a Windows path with a drive letter would be read
  // as a URL scheme.
  const starts = `setTimeout(() => import(${JSON.stringify(pathToFileURL(program.args?.[0] ?? ''))}), 1000)`
  const chat = await chatWith({ ...program, args: ['-e', starts] }) // on a busy machine it would be there before the turn
  const events = await chat.ask('#call mcp__everything__get-tiny-image {} #then #say A logo.', { vision: true })
  // This event is sent only if the manager has a server worth waiting for, so it shows that the
  // turn did wait.
  expect(events.find(({ type }) => type === 'progress')).toMatchObject({ stage: 'mcp' })
  expect(JSON.stringify(chat.offered()[0])).not.toContain('$schema')
  // The second request: the first made the call, this one brings the answer.
  const [system, ...messages] = chat.bodies()[1]?.messages ?? []
  expect(system?.content).toContain('<server_instructions server="everything">')
  expect(chat.results()[0]).toContain('[image 1: shown to you after the results]')
  // The tool's result holds only a note in words; the picture itself follows in the last message.
  expect(JSON.stringify(messages.at(-1))).toMatch(
    /The image mcp__everything__get-tiny-image returned:.*data:image\/png/,
  )
  // The event names a stored file instead of carrying the data. Read as latin1, each byte is one
  // character, so the dot stands for the first byte of a PNG file, which is no letter.
  const stored = /att\/([\w.]+)/.exec(JSON.stringify(endsIn(events)))?.[1] ?? ''
  expect(readFileSync(chat.program.attachments.attachmentPath(stored) ?? '', 'latin1')).toMatch(/^.PNG/)
})

test('many tools stand in a list, from which the model loads what it needs', async () => {
  const chat = await chatWith(practiceProgram('pages', 'book'), practiceProgram())
  // The names come as a model may write them: with a full-width comma or a blank between them, and
  // with or without the prefix. The second call leaves out the server and uses a tool that was not
  // loaded.
  const script = '#call load_tools {"names": "page7，mcp__book__page8 nothing"} #then #call mcp__echo {"text": "hi"}'
  // The first name belongs to no present server and is dropped; page1 is carried over from earlier
  // answers.
  await chat.ask(`${script} #then #say Done.`, { mcp: { loaded: ['mcp__gone__a', 'mcp__book__page1'] } })
  const names = chat.offered().map(tools => tools.map(({ name }) => name.replace(/.*__/, '')).join(' '))
  // Request by request: page1 is carried over, load_tools adds page7 and page8, and calling echo
  // loads it on the way. What has been added stays.
  expect(names).toEqual(['load_tools page1', 'load_tools page1 page7 page8', 'load_tools page1 page7 page8 echo'])
  expect(chat.offered()[0]?.[0]?.description).toContain('page29\n\npractice:\n- mcp__practice__echo — Says it again.\n')
  expect(chat.results()).toEqual([expect.stringMatching(/^Loaded: .*\nNot found: nothing —/), 'hi'])
})

test("a sub-agent hears only of its kind's servers, and gets their tools outright when it may not load any", async () => {
  const { manager } = startServers(practiceProgram('pages', 'book'), practiceProgram())
  // `mcp__*` doesn't match load_tools, so this kind can't load anything. Its tools are therefore
  // not deferred, and all 30 pages are declared at once.
  const kind = '---\nname: reader\ndescription: Reads.\ntools: mcp__*\nmcpServers: [book]\n---\nRead.'
  const team = await startAgents({
    folder: folderOf({ '.claude/agents/reader.md': kind }),
    others: (_, program) => ({ families: [mcpTools(program, manager)] }),
  })
  // The practice server runs, but is not among the servers of this kind, so the call has to be
  // refused by the agent's own limits.
  const task = `${call('mcp__practice__echo', { text: 'heard' })} #then #say Done.`
  await team.results(`${agent('Reading', task, { subagent_type: 'reader' })} #then #say Ok.`, { mcp: { loaded: [] } })
  const last = team.requestsOf('Reading').at(-1)
  const names = ((last?.tools ?? []) as FunctionTool[]).map(tool => tool.function.name)
  expect(names).toEqual(Array.from({ length: 30 }, (_, page) => `mcp__book__page${page}`))
  expect(textsIn(last, 'system')[0]).toContain('the user connected (book)')
  expect(textsIn(last, 'tool')[0]).toContain('is not one of your tools')
})

test('no turn fails because of a server', async () => {
  const chat = await chatWith(practiceProgram())
  // All six are made in one step. The crash ends the server's process, and the echo behind it has
  // to wait for the restart, which after a first crash comes in 1500 ms.
  const calls = [
    'echo {broken}',
    'misroute {}',
    'answer {"resultType": "input_required"}',
    'crash {}',
    'echo {"text": "back"}',
    'unheard {}',
  ]
  const events = await chat.ask(`${calls.map(call => `#call mcp__practice__${call}`).join(' ')} #then #say Sorry.`)
  // Just one call succeeds, the echo after the crash; the turn still reaches its last words.
  expect([textIn(events), endsIn(events).filter(({ ok }) => ok).length]).toEqual(['Sorry.', 1])
  expect(chat.results()).toEqual(
    [
      /not valid JSON/,
      /^Error from the MCP server "practice": /,
      /^The tool reported an error:\n.*more input/,
      /out of luck$/,
      /^back$/,
      /not available now/,
    ].map(text => expect.stringMatching(text)),
  )

  // The wait is read from the environment at each use, so it can be cut here from 20 seconds to
  // 300 ms. The second chat then goes on without its silent server, and the system text names it
  // as not running.
  vi.stubEnv('TAVRIN_MCP_WAIT_MS', '300')
  onTestFinished(() => void vi.unstubAllEnvs())
  const silent = await chatWith(practiceProgram('silent', 'Notes'))
  expect(textIn(await silent.ask('#say Without it.'))).toBe('Without it.')
  expect(silent.bodies()[0]?.messages[0]?.content).toMatch(/don't run now: Notes\./)
})

test('a key that has expired since the server started is called that', async () => {
  const server = (await practiceServer('http locked')) as McpAddress
  // The key is good when the server starts; the first call makes the server refuse it from then
  // on, and the second one meets that refusal.
  const chat = await chatWith({ ...server, headers: { Authorization: 'Bearer open' } })
  const events = await chat.ask('#call mcp__remote__relock {} #then #call mcp__remote__echo {} #then #say Sorry.')
  expect(endsIn(events)[1]).toMatchObject({ ok: false, meta: { error: expect.stringContaining('有效的 Key') } })
})

test("a server's errors come in its own words, without the user's keys", async () => {
  const chat = await chatWith(practiceProgram())
  // The secret is listed with "Bearer " before it, while the server's message has the bare key.
  // That must be masked too.
  keepOutOfLog(['Bearer sk-0123456789'])
  // The list outlives the test, so it is emptied for those that follow.
  onTestFinished(() => keepOutOfLog([]))
  const message = 'Query timed out for sk-0123456789: narrow the dates'
  // Two ways to fail: refusing the request, and answering it with a result that is marked as an
  // error. The card shows the first under `error`, the second under `text`, with the key masked in
  // both.
  const calls = [
    ['refuse', { message }],
    ['answer', { isError: true, content: [{ type: 'text', text: message }] }],
  ]
  const script = calls.map(([name, args]) => `#call mcp__practice__${name} ${JSON.stringify(args)}`).join(' ')
  const events = await chat.ask(`${script} #then #say Sorry.`)
  const words = 'Query timed out for …: narrow the dates'
  expect(chat.results()).toEqual([expect.stringContaining(words), expect.stringContaining(words)])
  expect(endsIn(events)).toMatchObject([{ meta: { error: words } }, { meta: { text: words } }])
})

test('a call that the user declines never reaches the server; renamed meanwhile, it still answers others', async () => {
  const server = practiceProgram()
  const chat = await chatWith(server)
  // Unlike ask(), send() gives back the id while the turn still runs, so that the test can step in
  // at the question.
  const id = await chat.send(
    '#call mcp__practice__crash {"why": 1} #call mcp__practice__echo {"text": "alive"} #then #say Ok.',
    {
      mcp: { loaded: [] },
      wsMode: 'ask',
    },
  )
  const waiting = (await chat.until(id, ({ type }) => type === 'tool_wait')).find(event => event.type === 'tool_wait')
  expect(waiting).toMatchObject({ approval: { risk: 'mcp', scope: 'mcp:practice crash' } })
  // A name is left out when configurations are compared, so the server isn't restarted. The
  // running turn goes on calling its tools by the old names, which the offer maps back by server
  // id and tool name.
  chat.manager.sync([{ ...server, name: 'renamed' }])
  await chat.page.invoke('tool:approve', id, waiting?.id, 'deny')
  expect(endsIn(await chat.until(id))).toMatchObject([{ denied: true }, { ok: true, meta: { text: 'alive' } }])
})

test('leave for a tool is leave for all that its server has by then, and for none that it adds', async () => {
  const chat = await chatWith(practiceProgram())
  // Runs a turn, gives leave for the session at every question, and returns how many there were.
  const asked = async (script: string) => {
    const id = await chat.send(`${script} #then #say Ok.`, { mcp: { loaded: [] }, wsMode: 'ask' })
    const answered = new Set<string>()
    // Questions that were answered already don't count as news, or the loop would stop at the
    // first one again.
    const isNews = (event: ChatEvent) =>
      event.type === 'done' || (event.type === 'tool_wait' && !answered.has(event.id))
    for (;;) {
      const last = (await chat.until(id, isNews)).at(-1)
      if (last?.type !== 'tool_wait') return answered.size
      answered.add(last.id)
      await chat.page.invoke('tool:approve', id, last.id, 'session')
    }
  }
  // One question for two tools: the leave given for grow covers seen as well.
  expect(await asked('#call mcp__practice__grow {} #then #call mcp__practice__seen {}')).toBe(1)
  // The server announces its new tool, and the list is asked for again only after a short pause.
  await vi.waitUntil(() => chat.manager.tools().some(({ tool }) => tool.name === 'grown'))
  // The question is for grown, which came after the first leave. Answering it covers grown too, so
  // the next turn asks nothing.
  expect(await asked('#call mcp__practice__forget {} #then #call mcp__practice__grown {}')).toBe(1)
  expect(await asked('#call mcp__practice__grown {}')).toBe(0)
})

// The columns are the chat's mode, the server's own setting, the tool's hints, and whether it
// asks. A server's own setting goes before the mode. In 'ask' being not destructive is not enough,
// while read-only is, even beside a destructive hint. In 'auto' a tool without hints asks, as it
// might be destructive.
test.each([
  ['ask', undefined, { destructive: false }, true],
  ['ask', undefined, { readOnly: true, destructive: true }, false],
  ['auto', undefined, {}, true],
  ['auto', undefined, { destructive: false }, false],
  ['ask', 'full', { destructive: true }, false],
  ['full', 'ask', {}, true],
] as const)("in mode %s, with the server's own %s, a tool that is %j asks: %s", (mode, approval, tool, asks) => {
  expect(mcpNeedsApproval({ approval, tool } as OfferedMcpTool, mode)).toBe(asks)
})

const declared = (inputSchema: unknown) =>
  mcpToolDeclaration({
    full: 'mcp__a__b',
    server: 'a',
    tool: { name: 'b', inputSchema },
  } as unknown as OfferedMcpTool).function.parameters

test('a tool that is described as a choice between forms is declared as a plain object with the fields of all', () => {
  // `action` has another constant in each form, while the second field belongs to one form alone.
  const form = (action: string, field: string) => ({ properties: { action: { const: action }, [field]: {} } })
  const inputSchema = {
    type: 'object',
    $id: 'a',
    required: ['action'],
    oneOf: [form('add', 'text'), form('drop', 'id')],
  }
  // A field with different schemas gets them as alternatives, one with a single schema keeps it.
  // `$id` and `oneOf` are gone, and the outer `required` stays.
  expect(declared(inputSchema)).toEqual({
    type: 'object',
    required: ['action'],
    properties: { action: { anyOf: [{ const: 'add' }, { const: 'drop' }] }, text: {}, id: {} },
  })
})

test('a schema that only names the place of its fields is declared with them', () => {
  const city = { type: 'object', required: ['name'], properties: { name: { $ref: '#/$defs/name' } } }
  // In a JSON pointer a slash within a key is written `~1`, so `a~1city` finds 'a/city'. `loop`
  // points to itself, and following it has to end.
  const $defs = { 'a/city': city, name: { type: 'string' }, loop: { $ref: '#/$defs/loop' } }
  const { required, properties } = city
  expect(declared({ $ref: '#/$defs/a~1city', $defs })).toEqual({ type: 'object', required, properties, $defs })
  // Reached through a choice, the fields are kept but their `required` is not, unlike with the
  // direct reference above.
  expect(declared({ anyOf: [{ $ref: '#/$defs/a~1city' }], $defs })).toEqual({ type: 'object', properties, $defs })
  expect(declared({ $ref: '#/$defs/loop', $defs })).toMatchObject({ type: 'object', properties: {} })

  // The same form 9000 times gives the same as once: equal schemas for a field don't pile up as
  // alternatives.
  const anyOf = Array(9000).fill({ $ref: '#/$defs/a~1city' })
  expect(declared({ anyOf, $defs })).toEqual({ type: 'object', properties, $defs })
  // Here all constants differ. Listed flat, 9000 entries like {"const":1234} take about 134,000
  // characters; nested in one another they would go far beyond the limit.
  const forms = Array.from({ length: 9000 }, (_, i) => ({ properties: { name: { const: i } } }))
  expect(JSON.stringify(declared({ anyOf: forms })).length).toBeLessThan(200_000) // none stands in another

  const wide = Object.fromEntries(Array.from({ length: 9000 }, (_, i) => [`k${i}`, 0]))
  const started = performance.now()
  // 6500 references to an object with 9000 keys: a copy for each would be 58.5 million entries.
  declared({ anyOf: Array.from({ length: 6500 }, () => ({ $ref: '#/x' })), x: wide })
  expect(performance.now() - started).toBeLessThan(5000) // copied for each, it took minutes
})

// Parts that are no objects or of unknown type are skipped; 'constructor' is a name that a
// careless lookup would find on any plain object. Blank text gives way to the structured content.
// Data that calls itself a PNG but isn't one is described in words.
test.each([
  [{ content: [null, 7, { type: 'constructor' }] }, '(the tool returned nothing)'],
  [{ content: ['Only words.'] }, 'Only words.'],
  [{ content: [{ type: 'text', text: ' ' }], structuredContent: { a: 1 } }, '{\n "a": 1\n}'],
  [
    { content: [{ type: 'text', text: 'x'.repeat(101) }] },
    `${'x'.repeat(100)}\n…(truncated: the first 100 of 101 characters)`,
  ],
  [
    { content: [{ type: 'resource_link', title: 'Map', uri: 'a:b' }, { type: 'audio' }] },
    '[resource: Map — a:b]\n\n[audio (audio), not shown]',
  ],
  [{ content: [{ type: 'resource', resource: { uri: 'a:b', blob: 'AA' } }] }, '[a binary resource a:b (unknown type)]'],
  [
    { content: [{ type: 'resource', resource: { uri: 'a:b', mimeType: 'text/csv', blob: btoa('a,b') } }] },
    '[resource a:b]\na,b',
  ],
  [
    { content: [{ type: 'image', mimeType: 'image/png', data: btoa('no picture') }] },
    "[an image (image/png) of a kind that you can't see]",
  ],
])('the model reads the answer %j', async (answer, text) => {
  const result = await toolResultOf(
    { ...answer, isError: false },
    {
      full: 'mcp__a__b',
      card: { kind: 'mcp', serverId: 'a', server: 'a', tool: 'b' },
      maxChars: 100,
      // Fixed answers in place of storage and of a model that looks at pictures, so the rows test
      // the text alone.
      save: async () => 'address',
      look: async () => ({ type: 'text', text: 'picture' }),
    },
  )
  // No row holds a real picture, so there must be nothing to look at, not even for the false PNG.
  expect([result.text, result.look]).toEqual([text, undefined])
})
