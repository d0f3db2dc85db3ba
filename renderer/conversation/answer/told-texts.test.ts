/*
 * Checks what ToldTexts gives a screen reader to say as an answer grows, ends or falls silent.
 * Successive snapshots of one answer go to the same instance, since the result depends on what
 * earlier calls saw. The expected lists are therefore bound to the order of the calls.
 */
import { expect, test } from 'vitest'
import { type MessagePart, type MessageVariant, newVariant } from '../../../shared/chat/conversation'
import { ToldTexts } from './told-texts'

const text = (text: string): MessagePart => ({ type: 'text', text })
const thought: MessagePart = { type: 'reasoning', text: 'hm', startedAt: 0 }
const call: MessagePart = { type: 'tool', id: 'a', name: 'list_directory', args: '{}', status: 'done', startedAt: 0 }
const answer = { ...newVariant('model', 'Service') }
/**
 * Snapshots share the id of answer; a different id would make ToldTexts start over.
 */
const at = (parts: MessagePart[], status: MessageVariant['status'] = 'streaming') => ({ ...answer, parts, status })

test('each text of an answer is told once, when it is complete', () => {
  const told = new ToldTexts()
  // A text counts as complete once another part follows it or the status is no longer streaming.
  // The second thought is not told, as only a thought in first place is.
  const steps: [MessageVariant, string[]][] = [
    [at([]), []],
    [at([thought]), ['正在思考']],
    [at([thought, text('I **lo')]), []],
    [at([thought, text('I **look**.'), call]), ['I look.']],
    [at([thought, text('I **look**.'), call, thought]), []],
    [at([thought, text('I **look**.'), call, thought, text('Two fi')]), []],
    [at([thought, text('I **look**.'), call, thought, text('Two files.')], 'done'), ['Two files.']],
    [at([thought, text('I **look**.'), call, thought, text('Two files.')], 'done'), []],
  ]
  for (const [variant, texts] of steps) expect(told.next(variant)).toEqual(texts)
})

// The 5000 letters hold no sentence end, so they are cut at exactly 1200.
test.each<[string, MessageVariant['status'], MessagePart[], string[]]>([
  ['work alone', 'done', [call], ['做完了']],
  ['the user', 'stopped', [text('Half a sen')], ['Half a sen', '已停止生成']],
  ['an error, which has its card', 'error', [call], []],
  ['very many words', 'done', [text('x'.repeat(5000))], [`${'x'.repeat(1200)} 其余的在对话里。`]],
])('an answer that is ended by %s', (_, status, parts, texts) => {
  const told = new ToldTexts()
  // This look while streaming marks the answer as live; without it the finished one would tell
  // nothing.
  told.next(at([]))
  expect(told.next(at(parts, status))).toEqual(texts)
})

test('of an answer that is only looked at nothing is told, and of one that goes on what comes from now on', () => {
  expect(new ToldTexts().next(at([text('Old.')], 'done'))).toEqual([])
  const told = new ToldTexts()
  // A first look skips all parts but the last, so the text that begins with N is still told.
  told.next(at([text('Old.'), call, text('N')]))
  expect(told.next(at([text('Old.'), call, text('New.')], 'done'))).toEqual(['New.'])
})

test('a long text is told as soon as all is there that will be read of it, and so is its end', () => {
  const told = new ToldTexts()
  const sentences = (count: number) => text('This lake is deep. '.repeat(count))
  // A sentence with its space has 19 characters: 63 make 1197, and the 64th would pass the limit
  // of 1200.
  const start = 'This lake is deep. '.repeat(63)
  expect([0, 50, 70, 150].map(count => told.next(at([sentences(count)])))).toEqual([
    [],
    [],
    [`${start}其余的在对话里。`],
    [],
  ])
  // The cut text was already dealt with at 70 sentences, so no words are left to tell and the
  // plain ending is said.
  expect(told.next(at([sentences(200)], 'done'))).toEqual(['做完了'])
})

test('in a long silence each work is named once, and nothing while the user is asked', () => {
  const told = new ToldTexts()
  const running = { ...call, args: '{"path":"src"}', status: 'running' } as const
  const asking = { ...running, status: 'waiting', approval: { risk: 'write', title: '' } } as const
  // Waiting for approval clears the remembered work, which is why the same folder is named again
  // when the call runs on.
  const works = [[], [], [running], [running], [asking], [running]]
  expect(works.map(parts => told.afterSilence(at(parts)))).toEqual([
    ['正在思考'],
    [],
    ['浏览 src'],
    [],
    [],
    ['浏览 src'],
  ])
})
