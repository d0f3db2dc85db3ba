/*
 * Puts a chat with a 3000-line attached file through chatLines and checks what findLines and
 * readLines give back. `lines` is built once and serves the first and the last test; the two
 * between bring small chats of their own.
 */
import { expect, test } from 'vitest'
import { newAnswerMessage, newSentMessage } from '../../../shared/chat/conversation'
import { chatLines, findLines, readLines } from './own-chat'

const clauses = Array.from({ length: 3000 }, (_, i) => `§ ${i} The lessee bears the costs of notice ${i}.`)
clauses[2000] = 'The notice period for the parking'
clauses[2001] = 'spaces is seven weeks.'
const lease = { id: 'a', kind: 'file', name: 'lease.pdf', mime: '', size: 1, text: clauses.join('\n') } as const
const answer = newAnswerMessage('model', 'Service')
answer.variants[0].parts.push({ type: 'steer', id: 's', text: '只寄信给王女士', at: 1 }, { type: 'text', text: 'Yes' })
const lines = chatLines([newSentMessage({ text: 'Our office', attachments: [lease] }), answer])

test('a sentence is found in a long file, however it is asked for, with the lines around it', () => {
  for (const query of ['notice period parking spaces', 'PARKING', 'the notice period for parking?']) {
    const found = findLines(lines, query)
    expect(found).toMatch(/2003: The notice period for the parking\n2004: spaces is seven weeks\./)
    expect(found.length).toBeLessThan(13_000)
  }
  // The whole phrase stands nowhere in the chat; its pairs 王女 and 女士 find the line.
  expect(findLines(lines, '王女士的信')).toContain('(User: 只寄信给王女士)')
  expect(findLines(lines, 'zebra')).toBe('')
})

test('Chinese is found however its blanks stand around other words', () => {
  const chat = ['用 Shell 脚本改名', ...Array(9).fill('别的事\n\n\n\n另一个脚本，和 shell 无关'), '这个shell脚本很慢']
  const found = findLines(chat.join('\n').split('\n'), 'Shell脚本')
  expect(found).toMatch(/用 Shell 脚本改名.*这个shell脚本很慢/s)
})

test('a row of a pasted table is found by its own word and the title of a column', () => {
  const rows = Array.from({ length: 60 }, (_, i) => `${i % 10 ? 'Oak' : 'Elm'} Street ${i}\t${i * 7} €`)
  const table = ['Site\tMonthly fee', ...rows].join('\n')
  // Both title words stand in one line, worth over 2 points. "Elm" is in six rows, so each gets
  // 1/6, far below a third of the best, and the rows come in only as places of a missed word.
  const found = findLines(chatLines([newSentMessage({ text: table })]), 'Elm monthly fee')
  for (const i of [0, 30, 50]) expect(found).toContain(`Elm Street ${i}\t${i * 7} €`)
})

test('the chat is read on from any line, to its end', () => {
  let [read, next] = ['', 1]
  // The cap ends the loop should `next` never reach 0, which it does when a part names no further
  // line.
  for (let parts = 0; next && parts < 99; parts++) {
    const part = readLines(lines, next)
    read += part
    next = Number(/line=(\d+)\)$/.exec(part)?.[1] ?? 0)
  }
  expect(next).toBe(0)
  expect(read).toMatch(/^1: == User, .*\n2: \[file lease\.pdf\]\n3: § 0 .*: Our office\n\d+: == Assistant.*: Yes$/s)
  for (const clause of clauses) expect(read).toContain(`: ${clause}\n`)
})
