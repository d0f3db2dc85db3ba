import { expect, test } from 'vitest'
import { familyOf, scripted, startChat, textIn } from '../engine.fixture'

const drawing = () => ({ families: [familyOf({ generate_image: null })] })
const claim = '#say 图片已经生成好了。'
const question = '画一只猫'

test('a picture that nobody made is taken back, and the model goes and makes it', async () => {
  const chat = await startChat(drawing())
  const events = await chat.ask(`${question} ${claim} #then #call generate_image {} #then #say 这是你的猫。`)
  expect(textIn(events)).toBe('这是你的猫。')
  expect(events.filter(event => event.type === 'notice')).toHaveLength(1)
  expect(chat.service.requests[1]?.body.messages.at(-1)?.content).toMatch(
    /^\[Tavrin 检查\] Your last reply said a picture/,
  )
})

test('an article stays when the picture for it was made up', async () => {
  const chat = await startChat(drawing())
  const article = `茶的历史很长。${'茶'.repeat(600)}`
  const events = await chat.ask(
    `${question} #say ${article}图片已经生成好了。 #then #call generate_image {} #then #say 请看。`,
  )
  expect(textIn(events)).toBe(`${article}图片已经生成好了。请看。`)
})

test('the third time the user gets to know; no tool is ever forced', async () => {
  const chat = await startChat(drawing())
  const events = await chat.ask(`${question} ${claim} #then ${claim} #then ${claim}`)
  expect(textIn(events)).toBe('')
  expect(events.at(-1)).toMatchObject({ type: 'error', message: expect.stringMatching(/^模型两次都只是说它画好了图/) })
  expect(chat.service.requests.map(({ body }) => body.tool_choice)).toEqual([undefined, undefined, undefined])
})

test('a model that falls silent ends the turn with the same words', async () => {
  const chat = await startChat(drawing())
  const events = await chat.ask(`${question} ${claim} #then ${claim} #then #finish stop`)
  expect(events.at(-1)).toMatchObject({ type: 'error', message: expect.stringMatching(/^模型两次都只是说它画好了图/) })
})

test('an answer that only says it has searched stays, and the model may search after all', async () => {
  const chat = await startChat({ families: [familyOf({ web_search: null })] })
  const searched = '#say 根据搜索结果，今天下雨。'
  const put = await chat.ask('', scripted('天气？', `${searched} #then #call web_search {} #then #say 其实是晴天。`))
  expect(textIn(put)).toBe('根据搜索结果，今天下雨。其实是晴天。')
  expect(put.some(({ type }) => type === 'notice')).toBe(false)

  const again = await chat.ask('', scripted('天气？', `${searched} #then ${searched}`))
  expect(again.filter(({ type }) => type === 'notice')).toMatchObject([
    { message: expect.stringMatching(/^模型两次都说它搜索过/) },
  ])
  expect(again.at(-1)?.type).toBe('done')
})

test('who only thanks for a picture may hear that it is made', async () => {
  const chat = await startChat(drawing())
  const record = '[Tavrin 记录（Tavrin 自动加的，不是用户写的）：你上一条回答实际调用过的工具：\n- 生成图片：画一只猫]'
  expect(textIn(await chat.ask(`${record}\n\n谢谢！ ${claim}`))).toBe('图片已经生成好了。')
})

test('after a restart, the answer may speak of a picture made before it', async () => {
  const chat = await startChat(drawing())
  const call = { id: 'call', type: 'function' as const, function: { name: 'generate_image', arguments: '{}' } }
  chat.program.checkpoints.save({
    v: 1,
    requestId: 'old',
    convId: 'conversation',
    target: { convId: 'conversation', msgId: 'message', variantId: 'variant' },
    messages: [
      { role: 'user', content: `${question} #call generate_image {} #then ${claim}` },
      { role: 'assistant', content: null, tool_calls: [call] },
      { role: 'tool', tool_call_id: 'call', content: 'Done' },
    ],
    ...{ step: 1, taskStart: 0, model: 'practice-large', ask: '', updatedAt: 1 },
  })
  expect(textIn(await chat.ask(question, { resume: 'old' }))).toBe('图片已经生成好了。')
})
