/*
 * Runs whole turns against the fixture's service in the Anthropic format and checks that a refused
 * request is repaired within the turn. A script in the question tells the service what to answer,
 * and each #then begins the answer to a further request. The tests then compare three things: the
 * events the user gets, the bodies that were sent and the refusals collected on the way. What the
 * program learns from refusals outlives a chat, so it is cleared before each test.
 */
import { beforeEach, expect, test } from 'vitest'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { ChatEvent } from '../../../shared/chat/turn-events'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { refused, serverWebTools } from '../../models'
import { familyOf, startChat, textIn } from '../engine.fixture'
import type { ToolFamily } from '../tool-family'

beforeEach(() => {
  for (const { known } of Object.values(refused)) known.clear()
})

const maker = 'https://api.anthropic.com/v1'
const relay = 'https://relay.test/v1'

/**
 * 5700 characters each time, so that a few looks weigh heavily against the foldAt of 2000 tokens
 * below.
 */
const long = { ok: true, text: 'GET /faq.html [37]\n'.repeat(300), meta: { kind: 'fs' } } as const
const look = familyOf({ look: () => long, fetch_more: () => ({ ...long, text: 'Ready.', tools: ['extra'] }) })
const extra = familyOf({ extra: null })
/** Comes on the way. */
const later: ToolFamily = {
  ...extra,
  neededFor: ['extra'],
  // Null until the turn needs it, so the list of tools grows from two to three in the middle of
  // the task.
  offer: turn => (turn.needs.has('extra') ? extra.offer(turn) : null),
}

/** A chat with a model that refuses thoughts to which something before them no longer fits. */
async function chatWithClaude(baseURL: string, families: ToolFamily[] = [look, later]) {
  const chat = await startChat({ families })
  const { settings, platform } = chat.program
  const providers = chat.service.settings.providers.map(one => ({ ...one, baseURL, format: 'anthropic' as const }))
  settings.replace({ ...settings.current, providers })
  const { fetch } = platform.net
  const refusals: string[] = []
  // The program goes by the address in its settings, maker or relay, while the request really
  // reaches the fixture's service.
  platform.net.fetch = async (url, options) => {
    const answer = await fetch(url.replace(baseURL, chat.service.remoteURL), options)
    // A body can be read only once: the clone leaves the answer's own to the program.
    if (!answer.ok) refusals.push(await answer.clone().text())
    return answer
  }
  const request = { baseURL, model: 'claude-opus-5-6' }
  return {
    chat,
    refusals,
    request,
    ask: (script: string, more: Partial<ChatRequest> = {}) => chat.ask(script, { ...request, ...more }),
  }
}

const toldOf = (events: ChatEvent[]) => events.filter(({ type }) => type === 'notice' || type === 'effort_rejected')
/**
 * The script makes five calls, which uses up the five steps. The sixth request must then forbid
 * calls, yet still declare all three tools.
 */
const power = { mode: 'save', foldAt: 2000, steps: 5, workSteps: 5, budget: 0, window: 1e6 } as const

// The last column counts refusals over the whole test, the stopped turn and the next question
// included. Inside the test this number hides the imported object of the same name.
test.each([
  ['its maker', maker, 0],
  ['a relay', relay, 2],
])('a long task with Claude at %s goes on, whatever changes on the way', async (_, baseURL, refused) => {
  const { chat, refusals, request, ask } = await chatWithClaude(baseURL)
  const step = '#think Hm #call look {} #then '
  const events = await ask(`${step}${step}#think Hm #call fetch_more {} #then ${step}${step}#think So #say Seen.`, {
    power,
  })
  expect(textIn(events)).toBe('Seen.')
  expect(events.filter(({ type }) => type === 'reasoning')).not.toEqual([])
  expect(toldOf(events)).toEqual([])

  expect(chat.service.requests.at(-1)?.body).toMatchObject({ tools: { length: 3 }, tool_choice: { type: 'none' } })

  // What was stopped stands before the next question.
  const id = await chat.send(`${step}#say Half #hang`, request)
  // Stops only once words have arrived, so that the turn leaves a finished call and half an
  // answer.
  await chat.until(id, ({ type }) => type === 'text')
  await chat.page.invoke('chat:abort', id)
  await chat.until(id)
  const messages: ProviderMessage[] = [
    { role: 'user', content: 'Look' },
    { role: 'assistant', content: 'Half', _unfinished: { id: 'variant', said: 'Half', cutOff: {}, undone: [] } },
    { role: 'user', content: `${step}#say Again.` },
  ]
  const next = await ask('', { requestId: 'next', messages })
  expect([textIn(next), toldOf(next)]).toEqual(['Again.', []])
  expect(JSON.stringify(chat.service.requests.at(-1)?.body.messages)).toContain('GET /faq.html')
  expect(refusals).toEqual(Array(refused).fill(expect.stringContaining('bound to a different conversation')))
})

test.each(['blockBinding', 'thinkingType', 'request'])(
  'that it refuses %s is neither told nor marked',
  async failure => {
    const { chat, refusals, ask } = await chatWithClaude(maker)
    const events = await ask(`#error ${failure} 1 #think Hm #say Fine.`)
    expect([textIn(events), toldOf(events), refusals.length]).toEqual(['Fine.', [], 1])
    const [first, second] = chat.service.requests.map(({ body }) => body.thinking)
    const binding = { prefix_mismatch_behavior: 'drop_block' }
    expect(first).toEqual({ type: 'adaptive', display: 'summarized', block_binding: binding })
    // Only the refused field goes when that is blockBinding; for the other two failures the second
    // try leaves out thinking altogether.
    expect(second).toEqual(failure === 'blockBinding' ? { type: 'adaptive', display: 'summarized' } : undefined)
    await ask('#error request #say Never.', { requestId: 'broken' })
    // A request that keeps failing must not be put down to thinking, so blockBinding leaves 0. In
    // the other cases the first question was answered once thinking was left out, and that one
    // entry stays.
    expect(refused.shownThinking.known.size).toBe(failure === 'blockBinding' ? 0 : 1) // it was something else
  },
)

test('where an organisation has no web search, our own takes its place', async () => {
  const own = familyOf({ web_search: null })
  const web: ToolFamily = {
    ...own,
    // Asks about refusals at each call, not once for the test: only so can an offer made after the
    // refusal bring our own tool.
    offer: turn =>
      refused.serverTools.at(turn.request) ? own.offer(turn) : { tools: serverWebTools(false), run: async () => long },
  }
  const { refusals, ask } = await chatWithClaude(maker, [web])
  const events = await ask('#error searchOff 1 #call web_search {} #then #say Found.')
  expect([textIn(events), toldOf(events).length, refusals.length]).toEqual(['Found.', 1, 1])
})

test('while the service still has to read a page, nothing stands behind the results, and nothing is lost', async () => {
  const picture = { type: 'image_url', image_url: { url: 'data:image/png;base64,iVBORw0KGgo=' } } as const
  const web: ToolFamily = {
    ...familyOf({ web_fetch: null }),
    offer: () => ({ tools: serverWebTools(false), run: async () => long }),
  }
  const both = '#call web_fetch {"url": "https://a.test"} #call look {}'
  // Uses chat before its declaration below, which works because the tool runs only after ask. The
  // user's words come in during the first round alone, while its calls are still being carried
  // out.
  const look = async () => {
    if (chat.service.requests.length === 1) await chat.page.invoke('chat:steer', 'request1', 's1', 'In French')
    return { ...long, look: [picture] }
  }
  const { chat, refusals, request, ask } = await chatWithClaude(maker, [
    familyOf({ look, wait: () => new Promise(() => {}) }),
    web,
  ])
  const events = await ask(`${both} #then #call look {} #then #say Seen.`)
  expect(textIn(events)).toBe('Seen.')
  // The results of our own tools here have the kind 'fs', so this card must come from the page
  // that the service read.
  expect(events).toContainEqual(
    expect.objectContaining({
      type: 'tool_end',
      meta: expect.objectContaining({ kind: 'fetch', url: 'https://a.test' }),
    }),
  )
  const sent = chat.service.requests.map(({ body }) => JSON.stringify(body.messages))
  // One row per request. The second already carries the picture of the first look, but the user's
  // words wait for the third, when no page is left to be read.
  expect(sent.map(text => [text.includes('iVBORw0KGgo='), text.includes('In French')])).toEqual([
    [false, false],
    [true, false],
    [true, true],
  ])

  const id = await chat.send(`${both} #call wait {} #then #say Never.`, request)
  // This tool never returns, so the stop surely falls between a call and its result.
  await chat.until(id, event => event.type === 'tool_start' && event.name === 'wait')
  await chat.page.invoke('chat:abort', id)
  await chat.until(id)
  const messages: ProviderMessage[] = [
    { role: 'user', content: 'Look' },
    { role: 'assistant', content: 'A record', _unfinished: { id: 'variant', said: '', cutOff: {}, undone: [] } },
    { role: 'user', content: 'And?' },
  ]
  expect((await ask('', { requestId: 'next', messages })).at(-1)?.type).toBe('done')
  // Neither the messages above nor the new question hold this text: it must come from what was
  // kept of the stopped turn.
  expect(JSON.stringify(chat.service.requests.at(-1)?.body.messages)).toContain('GET /faq.html')
  expect(refusals).toEqual([])
})
