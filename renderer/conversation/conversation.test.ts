/*
 * Checks the logic behind the conversation view without rendering anything: how errors are sorted
 * into kinds, where the question rail puts its ticks, what a plan changed, and how messages, folds
 * and summaries line up. The tests call the functions with small literals and compare plain
 * results. A few builders declared between the tests make the scroll boxes, plan steps and tool
 * calls they need.
 */
import { expect, test } from 'vitest'
import type { Message, MessagePart } from '../../shared/chat/conversation'
import { classifyErrorText, errorFromKind } from './answer/classify-error'
import { railGeometry, readingPlace, tickCenter } from './navigator/rail-geometry'
import { latestPlan, planChangeSummary, planHistory } from './plan/plan'
import { groupItems, threadItems } from './thread-items'

// The full-width signs matter: text is split at "：" into message and detail, and "（502）" makes a
// server error, while the same words with ASCII brackets stay "other" and are shown as they came.
test.each([
  ['429 Too many：{"error":1}', 'quota', '429 Too many', '{"error":1}'],
  ['no colon', 'other', 'no colon', ''],
  ['服务出错（502）', 'server', '模型服务暂时出了问题，稍后再试一次。', '服务出错（502）'],
  ['服务出错(502)', 'other', '服务出错(502)', ''],
  ['401 insufficient user balance', 'balance', '401 insufficient user balance', ''],
  ['does not support image input', 'vision', expect.stringContaining('识图'), 'does not support image input'],
])('the error %j is of the kind %s', (text, kind, message, detail) => {
  expect(classifyErrorText(text)).toEqual({ kind, message, detail })
})

// The kind handed in is "auth" in each row, so the wording of the detail alone moves it to
// "balance". "Insufficient" is not enough for that, as the last row shows.
test.each([
  ['Your credit balance is too low', 'balance'],
  ['Insufficient funds', 'balance'],
  ['The quota of this key is not enough', 'balance'],
  ['The key has insufficient permissions', 'auth'],
])('a refused key of which the service says %j is of the kind %s', (errorDetail, kind) => {
  const failed = { id: '', model: '', providerName: '', parts: [], status: 'error' as const, createdAt: 0 }
  expect(errorFromKind({ ...failed, errorKind: 'auth', errorDetail }).kind).toBe(kind)
})

/**
 * With 600 of 3000 in view, scrollTop ends at 2400, so the last question at 2950 can never reach
 * the top of the view.
 */
const box = (scrollTop: number) => ({ scrollTop, clientHeight: 600, scrollHeight: 3000 })
const tops = [16, 900, 1500, 2500, 2950]

// At 1250 the view spans 1250 to 1850: the answer to question 1 runs on to 1500, where question 2
// begins, hence [1, 2]. At 1325 the same two show, but question 2 is already current although its
// top is 175 below the edge.
test.each([
  [0, { current: 0, visible: [0, 0] }],
  [1250, { current: 1, visible: [1, 2] }],
  [1325, { current: 2, visible: [1, 2] }],
  [2400, { current: 3, visible: [2, 4] }], // the last question only just shows
])('scrolled to %i, the place is %j', (scrollTop, place) => {
  expect(readingPlace(tops.length, i => tops[i] ?? 0, box(scrollTop))).toEqual(place)
})

test('a long rail scrolls so that the current tick stays in its middle', () => {
  // 200 ticks of 5 need 1000, more than the height of 680, so the rail scrolls. Below, 3 ticks of
  // 13 need 39 of 63, and the offset stays 0.
  const rail = railGeometry(200, 1000, 100)
  expect(rail).toMatchObject({ height: 680, tick: 5, overflows: true })
  expect(tickCenter(rail, 100)).toBeCloseTo(500)
  expect(railGeometry(3, 1000, 2)).toMatchObject({ height: 63, tick: 13, offset: 0, overflows: false })
})

const steps = (...plan: [string, string][]) => plan.map(([step, status]) => ({ step, status }))
const planCall = (id: string, plan: unknown, meta?: object): MessagePart =>
  ({
    type: 'tool',
    id,
    name: 'update_plan',
    args: JSON.stringify({ plan }),
    status: 'done',
    startedAt: 0,
    meta,
  }) as MessagePart

test('the newest plan counts, and earlier ones say what they changed', () => {
  const first = steps(['read', 'in_progress'], ['write', 'pending'])
  const second = steps(['read', 'completed'], ['write', 'in_progress'], ['test', 'pending'])
  // The blank step leaves call "b" without a plan, so it gets no entry and "c" is compared with
  // "a".
  const parts = [planCall('a', first), planCall('b', steps([' ', 'pending'])), planCall('c', second)]
  const history = planHistory(parts)
  expect([...history.keys()]).toEqual(['a', 'c'])
  expect(history.get('c')).toEqual({ prev: first, latest: true })
  expect(latestPlan({ parts })).toEqual(second)
  expect(planChangeSummary(null, second as never)).toBe('制定了计划 · 3 步')
  expect(planChangeSummary(first as never, second as never)).toBe('完成「read」，开始「write」，调整了 1 步')
})

test('a summary that ends with a closed fold stands after it, and unchanged groups stay the same', () => {
  const messages = Array.from(
    { length: 100 },
    (_, i): Message => ({ id: `m${i}`, role: 'user', createdAt: 0, text: '' }),
  )
  // The fold takes in m2 to m4 and the summary ends at m4 too. Closed, one item stands for the
  // three messages; open, the fold item stays and they follow it, with the summary still after m4.
  const fold = { id: 'f', from: 'm2', to: 'm4', text: '', count: 3, at: 0, model: '' }
  const summary = { upTo: 'm4', text: '', count: 5, at: 0, model: '' }
  const kinds = (open: string[]) =>
    threadItems({ messages: messages.slice(0, 7), folds: [fold], summary }, new Set(open)).map(({ kind }) => kind)
  expect(kinds([])).toEqual(['msg', 'msg', 'fold', 'summary', 'msg', 'msg'])
  expect(kinds(['f'])).toEqual(['msg', 'msg', 'fold', 'msg', 'msg', 'msg', 'summary', 'msg', 'msg'])

  const before = groupItems(threadItems({ messages }, new Set()), [])
  const changed = [...messages.slice(0, -1), { ...messages[99], text: 'more' } as Message]
  const after = groupItems(threadItems({ messages: changed }, new Set()), before)
  // Groups are compared by identity, not content. Only the last message object was replaced, so
  // the first two of the three groups must be the very objects passed in as the earlier result.
  expect(after.map((group, i) => group === before[i])).toEqual([true, true, false])
})
