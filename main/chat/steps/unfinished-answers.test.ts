/*
 * Checks that work which was stopped, cut off or refused more tokens comes back in the next
 * request, as bringBackSteps puts it there. Most tests first run a turn that leaves steps behind,
 * then send `next`, whose history holds `record`, and read the messages that the fake service
 * received last. `record` leads to the stored steps by its `_unfinished.id`, so these tests need
 * the earlier turn to have ended first.
 */
import { expect, test } from 'vitest'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import type { PowerLimits } from '../../../shared/settings/power'
import { type Chat, familyOf, startChat } from '../engine.fixture'

const log = 'GET /faq.html [37]\n'.repeat(300)
const page = '<h1>Visitors</h1> '.repeat(40)

/** Stops an answer as it writes its second call, as the page does. */
async function stopped(chat: Chat): Promise<void> {
  const write = `#call write_file ${JSON.stringify({ path: 'report.html', content: page })}`
  const id = await chat.send(`#call read_file {} #then #say Now the report. #slow 40 ${write}`)
  // Once "Visitors" has arrived, the path is complete and the content has begun, so the abort
  // falls inside the second call's arguments.
  await chat.until(id, event => event.type === 'tool_args' && event.args.includes('Visitors'))
  // runTurn emits its last event after the stopped task has been kept, so waiting for the end here
  // means the steps are stored before a test asks for them.
  await chat.page.invoke('chat:abort', id)
  await chat.until(id)
}

/**
 * With `cutOff` and `said` empty, the record adds no call results or closing text of its own: what
 * the tests find comes from the stored steps. Only the `undone` line is the record's.
 */
const record: ProviderMessage = {
  role: 'assistant',
  content: 'The record',
  _unfinished: { id: 'variant', said: '', cutOff: {}, undone: ['a.txt: undone'] },
}
const asked = (content: string): ProviderMessage => ({ role: 'user', content })
const next: Partial<ChatRequest> = {
  requestId: 'next',
  target: { convId: 'conversation', msgId: 'later', variantId: 'next' },
  messages: [asked('Report'), record, asked('Without the crawlers #say Fine.')],
}
const families = [familyOf({ read_file: () => ({ ok: true, text: log, meta: { kind: 'fs' } }), write_file: null })]

test('after a stop the next request has what was read and written, as far as it had come', async () => {
  const chat = await startChat({ families })
  await stopped(chat)
  await chat.ask('', next)
  // The skipped first message is "Report". The record's place is taken by the stored steps, so its
  // own text "The record" isn't among them.
  const [, read, result, write, notRun, last] = chat.service.requests.at(-1)?.body.messages ?? []
  expect([read, result]).toMatchObject([{ tool_calls: [{ function: { name: 'read_file' } }] }, { content: log }])
  expect(write).toMatchObject({ content: 'Now the report.', tool_calls: [{ function: { name: 'write_file' } }] })
  const [call] = (write?.role === 'assistant' && write.tool_calls) || []
  const { path, content } = JSON.parse(call?.function.arguments ?? '')
  expect(path).toBe('report.html')
  // The broken-off arguments must have become valid JSON again, holding a true beginning of the
  // page.
  expect(page.startsWith(content)).toBe(true)
  expect(content).toContain('Visitors')
  expect(notRun?.content).toMatch(/^Not run: the user stopped you/)
  expect(last?.content).toMatch(/^Without the crawlers.*- a\.txt: undone\]$/s)
})

test('so it has after a failure, when the user says something else than to go on', async () => {
  const chat = await startChat({ families })
  const id = await chat.send('#call read_file {} #then #say Half #cut')
  await chat.until(id)
  await chat.page.invoke('tasks:set-aside', id)
  await expect(chat.page.invoke('tasks:resumable')).resolves.toEqual([])
  await chat.ask('', next)
  expect(chat.service.requests.at(-1)?.body.messages[2]).toMatchObject({ role: 'tool', content: log })
})

const power: PowerLimits = { mode: 'save', window: 100_000, foldAt: 0, steps: 8, workSteps: 8, budget: 0 }

test('so it has after a No to more tokens, and after the last step with tools', async () => {
  const chat = await startChat({ families })
  const told = async () => {
    await chat.ask('', { ...next, requestId: `after ${chat.service.requests.length}` })
    return chat.service.requests.at(-1)?.body.messages.slice(2)
  }
  const last = { role: 'user', content: expect.stringMatching(/^Without/) }
  // The first request passes the budget check because nothing is spent yet. Its usage exceeds 10,
  // so the card comes up after read_file has given its result, and that result must outlive the
  // No.
  const id = await chat.send('#call read_file {}', { power: { ...power, budget: 10 } })
  const [card] = (await chat.until(id, ({ type }) => type === 'tool_wait')).slice(-1)
  await chat.page.invoke('tool:approve', id, card && 'id' in card ? card.id : '', 'deny')
  await chat.until(id)
  expect(await told()).toMatchObject([{ role: 'tool', content: log }, last])

  // With `steps: 1`, round 0 has tools and round 1 has none and must answer.
  await chat.ask('#call read_file {} #then #say So far.', { power: { ...power, steps: 1 } })
  expect(chat.service.requests.at(-1)?.body.messages.at(-1)?.content).toMatch(/No more tool calls/)
  expect(await told()).toMatchObject([{ role: 'tool', content: log }, last])
})

test('where there is little room, long results are folded, and with still less only the record stays', async () => {
  const chat = await startChat({ families })
  await stopped(chat)
  const told = async (window: number) => {
    await chat.ask('', { ...next, requestId: `${window}`, power: { ...power, window } })
    return chat.service.requests.at(-1)?.body.messages.map(({ content }) => content)
  }
  // The whole log is 5,700 characters. At 2500 only the folded form fits; at 1300 neither does,
  // and bringBackSteps leaves the conversation as it was.
  expect((await told(2500))?.[2]).toMatch(/^GET.*was folded away/s)
  expect(await told(1300)).toEqual(['Report', 'The record', expect.stringMatching(/^Without/)])
})
