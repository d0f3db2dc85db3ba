import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { ResumableTask } from '../../../shared/channels/chat'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import type { AgentRun } from '../../agents'
import { familyOf, scripted, startChat, textIn } from '../engine.fixture'
import { MediaList } from '../state/media-list'
import type { ToolFamily } from '../tool-family'
import type { SubRun } from '../turn'

/** A family that starts a sub-agent for each call of `agent`. */
function agents(told: TurnEvent[], more: Partial<SubRun> = {}): ToolFamily {
  return {
    owns: name => name === 'agent',
    offer: turn => ({
      tools: [{ type: 'function', function: { name: 'agent', description: '', parameters: { type: 'object' } } }],
      async run({ args, id }) {
        let history: ProviderMessage[] = []
        const sub = {
          taskId: turn.account.taskId,
          index: new MediaList(),
          agent: {
            id: `agent-${id}`,
            label: 'Helper',
            depth: 1,
            ledger: turn.ledger,
            inbox: [{ from: 'the user', text: 'Hurry' }],
            round: { end() {} },
          } as unknown as AgentRun,
          def: { name: 'explore' },
          allows: (tool: string) => tool === 'look',
          answered() {},
          keep: (messages: ProviderMessage[]) => {
            history = messages
          },
          ...more,
        } as SubRun
        const request = { ...turn.request, requestId: `${turn.request.requestId}~${id}`, messages: taskOf(args) }
        const own = new AbortController()
        await turn.runNested({
          request,
          signal: own.signal,
          stop: () => own.abort(),
          emit: event => told.push(event),
          sub,
        })
        return { ok: true, text: String(history.at(-1)?.content), meta: { kind: 'agent' } }
      },
    }),
  }
}

const taskOf = (args: Record<string, unknown> | null): ProviderMessage[] => [
  { role: 'user', content: String(args?.task) },
]

test('a sub-agent works within the turn, with the tools of its kind, and hands back its last answer', async () => {
  const told: TurnEvent[] = []
  const chat = await startChat({ families: [familyOf({ look: null, write: null }), agents(told)] })
  const task = '#call look {} #call write {} #then #say Seen it.'
  const events = await chat.ask(`#call agent ${JSON.stringify({ task })} #then #say The agent is done.`)
  expect(textIn(events)).toBe('The agent is done.')
  expect(told).toContainEqual(expect.objectContaining({ type: 'steer', text: 'Hurry', from: 'the user' }))
  expect(told.flatMap(event => (event.type === 'tool_end' ? [event.ok] : []))).toEqual([true, false])
  expect(told.at(-1)?.type).toBe('done')
  const [, nested, , last] = chat.service.requests.map(({ body }) => body)
  expect(nested?.messages.at(-1)?.content).toMatch(/\n\n\[Message from the user\]: Hurry$/)
  expect(nested?.tools).toHaveLength(1)
  expect(last?.messages.at(-1)).toMatchObject({ role: 'tool', content: expect.stringMatching(/^Seen it\./) })
  const { recent, tasks } = chat.program.usage.get()
  expect(recent.map(record => record.feature)).toEqual(['chat', 'agents', 'agents', 'agents'])
  expect(tasks).toMatchObject([{ steps: 4 }])
})

test('a sub-agent that can look nothing up is told to think', async () => {
  const chat = await startChat({ families: [agents([])] })
  await chat.ask(`#call agent ${JSON.stringify({ task: '#say Thought.' })} #then #say Ok.`)
  expect(chat.service.requests[1]?.body.messages[0]?.content).toMatch(/^You have no tools here to look things up/)
})

test('an agent of a workflow is reminded to hand its result back', async () => {
  const workflow = { schema: {}, tries: 0, nudges: 0 } as SubRun['workflow']
  const told: TurnEvent[] = []
  const chat = await startChat({
    families: [familyOf({ structured_output: null }), agents(told, { workflow, allows: () => true })],
  })
  const task = '#say One. #then #say Two. #then #say Three.'
  await chat.ask(`#call agent ${JSON.stringify({ task })} #then #say Ok.`)
  expect(workflow).toMatchObject({ nudges: 2, error: 'it ended without calling structured_output' })
  expect(chat.service.requests[2]?.body.tool_choice).toEqual({
    type: 'function',
    function: { name: 'structured_output' },
  })
})

/** An agent of a workflow that works through this script. Answers what became of its result. */
async function handedBack(task: string, steps = 20) {
  const workflow = { schema: {}, tries: 0, nudges: 0 } as NonNullable<SubRun['workflow']>
  const end = { workflow, allows: () => true } as Partial<SubRun>
  const handBack = () => {
    // The practice model calls what it is not offered, too.
    if (JSON.stringify(chat.service.requests.at(-1)?.body.tools)?.includes('structured_output')) workflow.value = 'mine'
    return { ok: true, text: '', meta: { kind: 'other' } }
  }
  const chat = await startChat({ families: [familyOf({ look: null, structured_output: handBack }), agents([], end)] })
  const power = { mode: 'save', window: 100_000, foldAt: 40_000, steps, workSteps: steps, budget: 0 } as const
  await chat.ask(`${agentCall(task)} #then #say Ok.`, { power })
  return workflow.value ?? workflow.error
}

test.each([
  ['where a call can’t be required', '#say One. #then #error request 1 #call structured_output {}'],
  ['in the round after its last step', '#call look {} #then #call look {} #then #call structured_output {}', 2],
  [
    'when it wrote its result down in the last step',
    '#call look {} #then #say One. #then #call structured_output {}',
    2,
  ],
])('an agent of a workflow can hand back its result %s', async (_, task, steps?: number) => {
  expect(await handedBack(task, steps)).toBe('mine')
})

const agentCall = (task: string) => `#call agent ${JSON.stringify({ task })}`

test('the answer may speak of what a sub-agent did', async () => {
  const chat = await startChat({ families: [familyOf({ web_search: null }), agents([], { allows: () => true })] })
  const claim = '#then #say I searched the web and found it.'
  await chat.ask('', scripted('Look it up', `${agentCall('#call web_search {}')} ${claim}`))
  expect(JSON.stringify(chat.service.requests.at(-1)?.body.messages)).not.toContain('reads as if')
})

test('what a sub-agent has changed is worth looking at again', async () => {
  const write = () => ({ ok: true, text: 'written', meta: { kind: 'fs' }, changed: true })
  const chat = await startChat({ families: [familyOf({ look: null, write }), agents([], { allows: () => true })] })
  const look = '#call look {}'
  const events = await chat.ask([look, look, agentCall('#call write {}'), look, look, look].join(' #then '))
  const looks = events.flatMap(event => (event.type === 'tool_end' && event.meta.kind !== 'agent' ? [event.ok] : []))
  expect(looks).toEqual([true, true, true, true, false])
})

/** Works a machine that one agent at a time may have. */
const machine: ToolFamily = {
  owns: name => name === 'press',
  offer: turn => ({
    tools: [{ type: 'function', function: { name: 'press', description: '', parameters: { type: 'object' } } }],
    repeatable: true,
    afterFailure: () => ({ ok: false, text: 'skipped', meta: { kind: 'other', error: 'skipped' } }),
    async run({ args }) {
      if (args?.key === 'Escape') turn.stop()
      const error = turn.claimResource('computer') ?? (args?.key === 'none' ? 'no such key' : undefined)
      return { ok: !error, text: error ?? 'pressed', meta: { kind: 'other', ...(error && { error }) } }
    },
  }),
}

const outcomesIn = (events: TurnEvent[]) =>
  events.flatMap(event => (event.type === 'tool_end' ? [event.meta.error ?? 'ok'] : []))

test('what a turn has claimed is its own until it ends; then the conversation is quiet', async () => {
  const told: TurnEvent[] = []
  const quiet: string[] = []
  const families = [machine, agents(told, { allows: () => true })]
  const chat = await startChat({ families, watchers: [{ quiet: convId => quiet.push(convId) }] })
  const agent = agentCall('#call press {}')
  const events = await chat.ask(`${agent} #then #call press {} #then ${agent}`)
  expect([outcomesIn(told), outcomesIn(events)]).toEqual([
    ['ok', 'the main assistant'],
    ['ok', 'ok', 'ok'],
  ])
  await expect.poll(() => quiet).toEqual(['conversation'])
})

test('calls that build on each other are skipped for the rest of the step in which one failed', async () => {
  const chat = await startChat({ families: [machine, familyOf({ look: null })] })
  const events = await chat.ask('#call press {"key": "none"} #call look {} #call press {} #then #call press {}')
  expect(outcomesIn(events)).toEqual(['no such key', 'ok', 'skipped', 'ok'])
})

test('a tool stops the whole request, also from within a sub-agent', async () => {
  const told: TurnEvent[] = []
  const chat = await startChat({ families: [machine, agents(told, { allows: () => true })] })
  const events = await chat.ask(agentCall('#call press {"key": "Escape"}'))
  expect([told.at(-1)?.type, events.at(-1)?.type]).toEqual(['aborted', 'aborted'])
})

test('a task that the program’s end cut off goes on where it was', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'chat-'))
  onTestFinished(() => rmSync(dataDir, { recursive: true, force: true }))
  const look = () => ({ ok: true, text: 'a lake', meta: { kind: 'fs' } })
  const hang = () => new Promise<never>(() => {})
  const script = '#call look {} #then #call hang {} #then #say A lake.'
  const within = (folder: string): ProviderMessage[] => [
    { role: 'system', content: `You work in ${folder}.` },
    { role: 'user', content: script },
  ]

  const before = await startChat({ dataDir, families: [familyOf({ look, hang })] })
  const id = await before.send(script, { ask: 'What is there?', messages: within('/old') })
  await before.until(id, event => event.type === 'tool_start' && event.name === 'hang')
  await expect(before.page.invoke('tasks:resumable')).resolves.toEqual([])
  await before.page.invoke('chat:steer', id, 's1', 'In French')
  before.program.checkpoints.closeAll('quit')

  const after = await startChat({ dataDir, families: [familyOf({ look, hang })] })
  await expect(after.page.invoke('tasks:resumable')).resolves.toMatchObject([
    { requestId: id, step: 2, left: 'quit', ask: 'What is there?' },
  ])
  const events = await after.ask(script, { requestId: 'next', resume: id, messages: within('/new') })
  expect(events.at(-1)?.type).toBe('done')
  expect(textIn(events)).toBe('A lake.')
  const [system, ...messages] = after.service.requests[0]?.body.messages ?? []
  expect(system?.content).toMatch(/^You work in \/new\./)
  expect(messages.slice(2)).toMatchObject([
    { role: 'tool', content: 'a lake' },
    { role: 'assistant' },
    { role: 'tool', content: expect.stringMatching(/^This call was cut off/) },
    { role: 'user', content: expect.stringMatching(/^\[Tavrin: Tavrin closed.*\n\nIn French\n/s) },
  ])
  expect(events).toContainEqual(expect.objectContaining({ type: 'steer', id: 's1' }))
  // Until the page has written the answer.
  await expect(after.page.invoke('tasks:resumable')).resolves.toMatchObject([{ requestId: 'next' }])
  await after.page.invoke('tasks:forget', 'next')
  await expect(after.page.invoke('tasks:resumable')).resolves.toEqual([])
})

test.each([
  ['the assistant', '#call quit {} #call mail {} #then #call mail {}'],
  ['an agent', '#call agent {"task": "#call quit {} #then #call mail {}"} #then #call mail {}'],
])('when the program ends, %s begins no further call or step', async (_, script) => {
  const mail = vi.fn(() => ({ ok: true, text: 'sent', meta: { kind: 'other' } }))
  const quit = () => {
    chat.program.checkpoints.closeAll('quit')
    return { ok: true, text: '', meta: { kind: 'other' } }
  }
  const chat = await startChat({ families: [familyOf({ quit, mail }), agents([], { allows: () => true })] })
  const id = await chat.send(script)
  await expect.poll(() => chat.program.checkpoints.closed).toBe(true)
  const requests = chat.service.requests.length
  await new Promise(resolve => setTimeout(resolve, 200))
  expect([mail.mock.calls.length, chat.service.requests.length]).toEqual([0, requests])
  await chat.page.invoke('chat:abort', id)
  expect((await chat.until(id)).at(-1)?.type).toBe('aborted')
  await expect(chat.page.invoke('tasks:resumable')).resolves.toMatchObject([{ requestId: id, left: 'quit' }])
})

test('a task that waited for its tools when the program ended begins anew, with all that the user has said', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'chat-'))
  onTestFinished(() => rmSync(dataDir, { recursive: true, force: true }))
  const slow = { ...familyOf({}), offer: () => new Promise<never>(() => {}) }
  const before = await startChat({ dataDir, families: [slow] })
  const id = await before.send('Hi')
  await before.page.invoke('chat:steer', id, 's1', 'In French')
  await new Promise(resolve => setTimeout(resolve, 100))
  before.program.checkpoints.closeAll('quit')

  const after = await startChat({ dataDir })
  const events = await after.ask('Hi', { resume: id })
  expect(events).toContainEqual(expect.objectContaining({ type: 'steer', id: 's1' }))
  const said = JSON.stringify(after.service.requests[0]?.body.messages)
  expect(said).toMatch(/Hi.*In French/)
})

test('a task that is stopped before it has gone on keeps its steps for what the user says next', async () => {
  const slow = { ...familyOf({}), offer: () => new Promise<never>(() => {}) }
  const chat = await startChat({ families: [slow] })
  const call = { id: 'call', type: 'function' as const, function: { name: 'look', arguments: '{}' } }
  const target = { convId: 'conversation', msgId: 'message', variantId: 'variant' }
  chat.program.checkpoints.save({
    v: 1,
    ...{ requestId: 'old', convId: 'conversation', target, model: 'practice-large', ask: '' },
    ...{ step: 1, taskStart: 0, updatedAt: 1 },
    messages: [
      { role: 'user', content: 'Look' },
      { role: 'assistant', content: null, tool_calls: [call] },
      { role: 'tool', tool_call_id: 'call', content: 'a lake' },
    ],
  })
  const id = await chat.send('Look', { resume: 'old' })
  await chat.page.invoke('chat:abort', id)
  expect((await chat.until(id)).at(-1)?.type).toBe('aborted')
  expect(JSON.stringify(chat.program.checkpoints.stepsOf(target))).toContain('a lake')
  expect(chat.service.requests).toEqual([])
})

test('a picture that the program’s end cut off is not ordered again without the user', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'chat-'))
  onTestFinished(() => rmSync(dataDir, { recursive: true, force: true }))
  const families = [familyOf({ generate_image: () => new Promise<never>(() => {}) })]
  const before = await startChat({ dataDir, families })
  const id = await before.send('#call generate_image {} #then #say Lost.')
  await before.until(id, event => event.type === 'tool_start')
  before.program.checkpoints.closeAll('quit')

  const after = await startChat({ dataDir, families })
  await after.ask('', { resume: id })
  const told = after.service.requests[0]?.body.messages.find(({ role }) => role === 'tool')?.content
  expect(told).toContain("Don't call generate_image again for it before the user wants that")
})

test('a long answer that broke off goes on from there, a short one is written again', async () => {
  const chat = await startChat()
  const half = 'A long paragraph. '.repeat(60).trim()
  await chat.ask(`#say Short #cut`, { requestId: 'short' })
  await chat.ask(`#say ${half} #cut`, { requestId: 'long' })
  const tasks = (await chat.page.invoke('tasks:resumable')) as ResumableTask[]
  expect(tasks.map(({ requestId, left, said }) => [requestId, left, said])).toEqual([
    ['long', 'failure', true],
    ['short', undefined, undefined],
  ])
  await chat.ask('', { resume: 'long' })
  expect(chat.service.requests.at(-1)?.body.messages.slice(-2)).toMatchObject([
    { role: 'assistant', content: half },
    { role: 'user', content: expect.stringContaining('in the middle of your answer') },
  ])
})

test('a task whose service failed in the middle goes on with another model, and repeats nothing', async () => {
  const write = vi.fn(() => ({ ok: true, text: 'written', meta: { kind: 'fs' } }))
  const chat = await startChat({ families: [familyOf({ write })] })
  const script = '#call write {} #then #say Half #cut'
  expect((await chat.ask(script)).at(-1)).toMatchObject({ type: 'error', kind: 'network' })
  const [task] = (await chat.page.invoke('tasks:resumable')) as ResumableTask[]
  expect(task).toMatchObject({ step: 1, left: 'failure' })
  expect(task).not.toHaveProperty('said') // the half is written again

  await chat.ask(script, { resume: task?.requestId, model: 'practice-small' })
  expect(write).toHaveBeenCalledTimes(1)
  expect(chat.service.requests.at(-1)?.body.messages.slice(1)).toMatchObject([
    { role: 'assistant' },
    { role: 'tool', content: 'written' },
    { role: 'user', content: expect.stringContaining('the request to the model failed') },
  ])
  const [again] = (await chat.page.invoke('tasks:resumable')) as ResumableTask[] // it was cut off once more
  await chat.ask(script, { resume: again?.requestId })
  expect(JSON.stringify(chat.service.requests.at(-1)?.body).match(/the request to the model failed/g)).toHaveLength(1)
})
