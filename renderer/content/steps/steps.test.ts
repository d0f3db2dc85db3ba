/*
 * Checks how tool calls are grouped and held back, how paths are shown and how call arguments are
 * parsed. The grouping tests turn a line of words into message parts and the resulting blocks back
 * into a line, so each case reads as one string.
 */
import { expect, test } from 'vitest'
import type { MessagePart } from '../../../shared/chat/conversation'
import { groupToolSteps, heldBack } from './group-tool-steps'
import { displayPath } from './paths'
import { parseToolArgs, parseToolArgsLoose } from './tool-args'

const part = (word: string): MessagePart =>
  /^(text|empty)$/.test(word)
    ? { type: 'text', text: word === 'empty' ? ' \n' : word }
    : { type: 'tool', id: word, name: word, args: '', status: 'done', startedAt: 0 }

// In the expected line " | " parts blocks, a space parts items and "+" joins calls merged into one
// item. Blank text between two calls vanishes, but at the start it stays a block.
test.each([
  ['text list empty read text', 'text | list read | text'],
  ['list update_plan read', 'list | update_plan | read'],
  ['fetch_url fetch_url fetch_url', 'fetch_url+fetch_url+fetch_url'],
  ['fetch_url web_search fetch_url', 'fetch_url web_search fetch_url'],
  ['empty list', 'empty | list'],
])('%s is grouped as %s', (words, expected) => {
  const nameOf = (some: MessagePart) =>
    some.type === 'tool' ? some.name : some.type === 'text' && some.text.trim() ? some.text : 'empty'
  const blocks = groupToolSteps(words.split(' ').map(part)).map(block =>
    block.kind === 'part'
      ? nameOf(block.part)
      : block.items.map(item => (item.kind === 'tool' ? item.part.name : item.parts.map(nameOf).join('+'))).join(' '),
  )
  expect(blocks.join(' | ')).toBe(expected)
})

test('many steps that wait behind a question to the user are left out', () => {
  const calls = (names: string) =>
    names.split(' ').map((name, i): MessagePart => {
      const status = i === 0 ? 'done' : 'waiting'
      // Spreading `false` adds nothing, so only the second call carries a question.
      const asks = i === 1 && { approval: { risk: 'write' as const, title: '' } }
      return { type: 'tool', id: String(i), name, args: '', status, startedAt: 0, ...asks }
    })
  const heldIn = (names: string) =>
    groupToolSteps(calls(names)).flatMap(block =>
      block.kind === 'steps' ? heldBack(block.items).map(item => item.kind === 'tool' && item.part.id) : [],
    )
  // Ids are positions: three calls behind the question at 1 are held back, while two, as in the
  // next case, are not.
  expect(heldIn('move_file move_file agent edit_file browser')).toEqual(['2', '3', '4'])
  expect(heldIn('move_file move_file move_file move_file')).toEqual([])
})

// Folders match regardless of case in the Windows rows, and only at a whole name: `site2` is not
// inside `site`.
test.each([
  ['', ['/home/u'], ''],
  ['./src/a.txt', ['/home/u/site', '/b'], 'site/src/a.txt'],
  ['C:\\Work\\Proj\\src\\a.txt', ['c:\\work\\proj\\'], 'proj\\src\\a.txt'],
  ['src/a.txt', ['C:\\Work'], 'Work\\src\\a.txt'],
  ['\\\\nas\\offers\\a.txt', ['\\\\NAS\\Offers'], 'Offers\\a.txt'],
  ['/home/u/site', ['/home/u/site/'], 'site'],
  ['/home/u/site2/a', ['/home/u/site'], '/home/u/site2/a'],
])('%j in %j is shown as %j', (path, folders, shown) => {
  expect(displayPath(path, folders)).toBe(shown)
})

test('a path shows while the arguments are still being written', () => {
  // The four backslashes are two in the JSON text, which the loose parser folds into one. The
  // unfinished `content` is left out.
  const half = '{"path": "C:\\\\work\\\\a.txt", "content": "x'
  expect(parseToolArgsLoose(half)).toEqual({ path: 'C:\\work\\a.txt' })
  expect(parseToolArgs(half)).toEqual({})
  expect(parseToolArgs('[1]')).toEqual({})
})
