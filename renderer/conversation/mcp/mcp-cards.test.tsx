/*
 * Checks what the cards for server tools, tool loading and skills show for a given call, first as
 * a closed line, then opened. The last table tests mcpArgGist alone, without drawing anything.
 */
import { cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { ToolPart } from '../../../shared/chat/conversation'
import { fakeBridge } from '../../../tests/fake-bridge'
import { call, line, showCall } from '../card.fixture'
import { mcpArgGist } from './mcp-call'

// Vitest runs a function returned from beforeEach as a cleanup; void keeps the result of
// fakeBridge from being taken for one.
beforeEach(() => void fakeBridge())
afterEach(cleanup)

/**
 * The fields in more come last, so a case can replace the defaults.
 */
const mcp = (more: object) => ({ kind: 'mcp', serverId: 'a', server: 'Files', tool: 'read', ...more })

// Each row expects the verb, the detail, and the status or result. The 40 signs of progress shrink
// to 27 and an ellipsis, 28 in all.
test.each<[ToolPart, string[]]>([
  [call('mcp__files__read_all', { path: ' a.md ' }, { status: 'denied' }), ['read_all', 'filesa.md', '已拒绝']],
  [call('mcp__read', 'broken', { status: 'error' }), ['read', '', '失败']],
  [
    call('mcp__a__b', {}, { status: 'running', meta: mcp({ progress: 'x'.repeat(40) }) }),
    ['read', 'Files', `${'x'.repeat(27)}…`],
  ],
  [call('mcp__a__b', {}, { meta: mcp({ title: 'Read', images: ['a'] }) }), ['Read', 'Files', '1 张图']],
  [call('load_tools', { names: ['mcp__a__b', 'c'] }, { status: 'error' }), ['准备工具', 'b、c', '没找到']],
  [call('load_tools', {}, { status: 'error', meta: { kind: 'other', error: '已停止' } }), ['准备工具', '', '已停止']],
  [
    call(
      'load_tools',
      { names: 'x' },
      { meta: { kind: 'tools', loaded: [{ server: 'A', tool: 'b' }], missing: ['c'] } },
    ),
    ['准备工具', 'Ab', '1 个没找到'],
  ],
  [call('read_skill_file', { name: 'report', path: './a.md' }), ['读取技能文件', 'report/a.md', '']],
  [
    call('save_skill', {}, { meta: { kind: 'skill', op: 'save', name: 'report', created: false } }),
    ['修改技能', 'report', ''],
  ],
])('%o reads %j', (part, expected) => {
  showCall(part)
  expect(line()).toEqual(expected)
})

test('a failure that the tool itself reports opens to what it said', () => {
  const meta = mcp({ isError: true, text: 'HTTP 403' })
  showCall(call('mcp__a__b', { q: 'x', n: [1] }, { status: 'error', meta }))
  fireEvent.click(screen.getByRole('button'))
  // The text runs together without gaps: both arguments with their values, then the error, then
  // what the tool returned. The line breaks come from the JSON of [1].
  expect(document.querySelector('.collapse')?.textContent).toBe('qxn[\n 1\n]工具报告了错误HTTP 403')
})

// A blank url is passed over and query goes before text, whatever their order in the object. A
// string of 200 signs is already too long, and a number tells nothing.
test.each([
  [{ text: 'last', url: ' ', query: 'first' }, 'first'],
  [{ n: 1, long: 'x'.repeat(200), short: ' y ' }, 'y'],
  [{ n: 1 }, ''],
])('%j is told by %j', (args, gist) => {
  expect(mcpArgGist(args)).toBe(gist)
})
