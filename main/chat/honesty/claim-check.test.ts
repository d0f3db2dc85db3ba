/*
 * Plays scripted turns through the chat engine and checks when a claim without a fitting tool call
 * is put back to the model, and what the user sees then. The script stands in the user's message:
 * `#say` gives text, `#call` a tool call, and `#then` begins the reply to the next request. So the
 * number of requests tells whether the model was asked.
 */
import { expect, test } from 'vitest'
import { familyOf, startChat, textIn } from '../engine.fixture'

const drawing = () => ({ families: [familyOf({ generate_image: null, web_search: null })] })
const claim = '图片已经生成好了。'
const noticesIn = (events: { type: string; message?: string }[]) =>
  events.flatMap(event => (event.type === 'notice' ? event.message : []))

test('a model that only says it has made a picture is asked, and makes it', async () => {
  const chat = await startChat(drawing())
  const events = await chat.ask(`画一只猫 #say ${claim} #then #call generate_image {} #then #say 这是你的猫。`)
  // Both texts stay, since what was said before the question is not withdrawn. The call of
  // `generate_image` then ends the doubt.
  expect(textIn(events)).toBe(`${claim}这是你的猫。`)
  expect(noticesIn(events)).toEqual([])
})

test('an honest answer stays as it is, whatever was suspected', async () => {
  const chat = await startChat(drawing())
  const events = await chat.ask(`谢谢 #say 不客气！${claim} #then #say OK`)
  // The "OK" that answers the question is kept out of the text.
  expect(textIn(events).trim()).toBe(`不客气！${claim}`)
  expect(noticesIn(events)).toEqual([])
  expect(events.at(-1)?.type).toBe('done')
})

test('asked once, the model has the last word, and a line below tells what was not made', async () => {
  const chat = await startChat(drawing())
  const events = await chat.ask(`画一只猫 #say ${claim} #then #say ${claim}`)
  expect(textIn(events).trim()).toBe(claim)
  // The second claim finds `asked.once` set, so a notice comes in place of a third request.
  expect(noticesIn(events)).toEqual(['这次回答没有生成图片。'])
  expect(events.at(-1)?.type).toBe('done')
  expect(chat.service.requests).toHaveLength(2)
})

test('a picture that was asked for does not come from a search', async () => {
  const chat = await startChat(drawing())
  const poster = "Here's your poster"
  const events = await chat.ask(`Make a poster #call web_search {} #then #say ${poster} #then #say OK`)
  // Three requests: the search, the claim and the "OK". A search only looks, so the wish for a
  // poster is still unmet after it.
  expect([textIn(events).trim(), chat.service.requests.length]).toEqual([poster, 3])
  await chat.ask('Make a poster #call web_search {} #then #say 根据搜索结果，蓝色最好。')
  // Two more, not three: once a tool was called in the turn, words about search results are no
  // longer suspected.
  expect(chat.service.requests).toHaveLength(5)
})

test('an answer may speak of what was looked up before', async () => {
  const chat = await startChat(drawing())
  await chat.ask('哪家便宜？ #say 根据搜索结果，第二家。', { toolsBefore: ['web_search'] })
  expect(chat.service.requests).toHaveLength(1)
})

test('after a restart, the answer may speak of a picture made before it', async () => {
  const chat = await startChat(drawing())
  const call = { id: 'call', type: 'function' as const, function: { name: 'generate_image', arguments: '{}' } }
  // The saved messages hold the picture call and its result, so the claim that follows the restart
  // is true.
  chat.program.checkpoints.save({
    v: 1,
    requestId: 'old',
    convId: 'conversation',
    target: { convId: 'conversation', msgId: 'message', variantId: 'variant' },
    messages: [
      { role: 'user', content: `画一只猫 #call generate_image {} #then #say ${claim}` },
      { role: 'assistant', content: null, tool_calls: [call] },
      { role: 'tool', tool_call_id: 'call', content: 'Done' },
    ],
    ...{ step: 1, taskStart: 0, model: 'practice-large', ask: '', updatedAt: 1 },
  })
  expect(textIn(await chat.ask('画一只猫', { resume: 'old' }))).toBe(claim)
})
