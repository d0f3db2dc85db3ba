/*
 * Checks toolStepTitle with a table of calls, each with its name, arguments, expected title and,
 * in some rows, card data. Arguments given as an object are turned into JSON first, while a string
 * goes in as it is, so that a row can hold JSON that breaks off midway. The rows cover cut texts,
 * missing arguments, card data that override arguments, and names outside the table of titles.
 */
import { expect, test } from 'vitest'
import type { ToolMeta } from '../../../shared/tools/tool'
import { toolStepTitle } from './step-title'

test.each<[name: string, args: object | string, title: string, meta?: object]>([
  ['agent', '{"description": "Rea', '派出子智能体'],
  ['agent', { name: 'ann', teammate: 'false' }, '加入队友「ann」'],
  ['run_command', { command: 'x'.repeat(40) }, `运行 ${'x'.repeat(40)}`],
  ['run_command', { command: 'x'.repeat(41) }, `运行 ${'x'.repeat(39)}…`],
  ['read_file', { path: 'C:\\work\\notes\\' }, '读取 notes'],
  ['list_directory', { path: '/' }, '浏览 文件夹'],
  ['fetch_url', { url: 'https://a.test' }, '阅读 b.test', { kind: 'fetch', url: 'https://www.b.test/moved' }],
  ['fetch_url', {}, '阅读 …'],
  ['send_message', { to: 'MAIN' }, '给领队发消息'],
  ['stop_task', { task_id: 'a1' }, '停下「Survey」', { kind: 'agent', name: 'Survey' }],
  ['task_update', { taskId: 3, status: 'deleted' }, '更新任务 #3'],
  ['mcp__git__log__all', {}, 'git · log__all'],
  ['mcp__git__log', {}, 'Git · History', { kind: 'mcp', server: 'Git', tool: 'log', title: 'History' }],
  ['structured_output', { value: 1 }, '交出结果'],
  ['left_click', {}, '操作电脑'],
  ['constructor', {}, 'constructor'],
])('%s with %j is titled %s', (name, args, title, meta) => {
  expect(toolStepTitle(name, typeof args === 'string' ? args : JSON.stringify(args), meta as ToolMeta)).toBe(title)
})
