import { expect, test } from 'vitest'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { ToolFamily } from '../../chat'
import { agent, call, convId, folderOf, startAgents } from '../agents.fixture'

/** Orders pictures, unless it is asked for a wrong shape. */
const pictures: ToolFamily = {
  owns: name => name === 'generate_image',
  offer: turn => ({
    tools: [
      { type: 'function', function: { name: 'generate_image', description: '', parameters: { type: 'object' } } },
    ],
    together: ['generate_image'],
    async run({ id, args: { count = 1, shape } }) {
      if (shape) return { ok: false, text: 'Wrong shape', meta: { kind: 'other' } }
      const order = { kind: 'image', model: 'm', prompt: '', params: {}, count: Number(count) } as const
      // This event reports the order with its count; a call with a wrong shape returns before it.
      turn.emit({ type: 'gen_start', id, ...order })
      return { ok: true, text: 'Made', meta: { kind: 'other' } }
    },
  }),
}

const draw = (count: number, more = {}) => call('generate_image', { count, ...more })

async function startDrawing(dataDir = folderOf()) {
  const chat = await startAgents({ dataDir, others: () => ({ families: [pictures] }) })
  const cards = () => chat.events().flatMap(event => (event.type === 'tool_wait' ? [event] : []))
  return {
    ...chat,
    titles: () => cards().map(({ approval }) => 'title' in approval && approval.title),
    /** Answers the question that comes next. */
    async say(decision: 'allow' | 'deny' | 'session') {
      // Counts the cards first and waits for exactly one more, so it has to be called before the
      // question comes, and one call has to settle before the next begins.
      const before = cards().length
      await expect.poll(() => cards().length).toBe(before + 1)
      const card = cards().at(-1)
      await chat.page.invoke('tool:approve', card?.requestId, card?.id, decision)
    },
  }
}

test('pictures count together, whatever lies between their calls and whoever orders them, up to the user’s yes', async () => {
  const { results, say, titles } = await startDrawing()
  const helper = agent('Drawing', `${draw(3)} #then #say Drawn.`)
  const answered = say('allow').then(() => say('deny'))
  // 3 + 2 + the helper's 3 make 8 without a question; the 5 of a wrong shape don't count. The next
  // 1 asks at 8 and gets a yes, after which 8 more pass freely. The last 1 asks at 17 and gets a
  // no.
  const script = [draw(3), draw(5, { shape: 'round' }), draw(2), helper, draw(1), draw(8), draw(1)]
  const told = await results(script.join(' #then '))
  await answered
  expect(titles()).toEqual([8, 17].map(before => `前面已经做了 ${before} 张图片，还要再做 1 张图片`))
  // The orders of 3, 2, 1 and 8; the helper's own shows up as a report instead.
  expect(told.filter(text => text === 'Made')).toHaveLength(4)
})

test('a No holds for agents, timers and tasks that go on after a crash, until the user writes', async () => {
  const dataDir = folderOf()
  const { results, say, titles } = await startDrawing(dataDir)
  const answered = say('deny')
  const helper = agent('Drawing', `${draw(1)} #then #say No picture.`)
  // 9 at once is already too many to go unasked. After the no, even a single picture is refused in
  // the same words, with no new card.
  const [refused, again] = await results([draw(9), draw(1), helper].join(' #then '))
  await answered
  expect(refused).toMatch(/^Not made: the user has said no/)
  expect(again).toBe(refused)
  const next = await startDrawing(dataDir)
  // Requests that no message of the user has begun: they inherit the no, even in a program started
  // anew on the same data.
  const unasked: Partial<ChatRequest>[] = [{ cronId: 'timer' }, { taskId: 'task' }, { resume: 'gone' }]
  for (const request of unasked) expect(await next.results(draw(1), request)).toEqual([refused])
  expect([...titles(), ...next.titles()]).toHaveLength(1)
  expect(await next.results(draw(1))).toEqual(['Made'])
  next.program.conversations.deleteConversation(convId)
})

test('what an agent orders stands in its record before it is paid for, so that nobody orders it again after a crash', async () => {
  const paid: ToolFamily = {
    ...pictures,
    offer: async turn => {
      const offer = await pictures.offer(turn)
      if (!offer) return null
      const run: typeof offer.run = async order => {
        // Reads the agent's record at the moment the order would be carried out. `chat` and `kept`
        // are declared further down, which works because this runs only once the chat has started.
        kept.push(JSON.stringify(chat.program.agentRuns.find(convId, 'Drawing')?.history))
        return offer.run(order)
      }
      return { ...offer, run }
    },
  }
  const kept: string[] = []
  const chat = await startAgents({ others: () => ({ families: [paid] }) })
  await chat.results(agent('Drawing', `${draw(1)} #then #say Drawn.`))
  expect(kept).toEqual([expect.stringContaining('"name":"generate_image"')])
})
