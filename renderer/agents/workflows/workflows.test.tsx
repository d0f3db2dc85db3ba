/*
 * Tests the workflow card through the store, and the helpers phaseMark, looksLikeJson and
 * fenceArtLines directly. showCall draws a call and tell puts a run beside it, so a test can move
 * either source on its own and read the head line or the glimpse.
 */
import { act, cleanup, fireEvent, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { ToolMeta } from '../../../shared/tools/tool'
import type { WorkflowAsk, WorkflowPhaseView, WorkflowRunView } from '../../../shared/workflows'
import { fakeBridge } from '../../../tests/fake-bridge'
import { call, line, showCall } from '../../conversation/card.fixture'
import { setStoreState } from '../../state'
import { phaseView, runView } from '../agents.fixture'
import { phaseMark } from './PhaseRow'
import { fenceArtLines, looksLikeJson } from './result-text'

afterEach(cleanup)

/**
 * The runId 'r' is the key under which tell stores its run; without that match the card would find
 * none.
 */
const started = (more = {}) =>
  call('workflow', {}, { meta: { kind: 'workflow', name: 'audit', runId: 'r', ...more } as ToolMeta })
/**
 * No argument empties the store's runs, as after a restart, while an empty object still stores a
 * run with the fixture's defaults.
 */
const tell = (run?: Partial<WorkflowRunView>) =>
  act(() => setStoreState(() => ({ workflows: run ? { r: runView('r', run) } : ({} as never) })))
const glimpse = () => [...document.querySelectorAll('.wf-now > *')].map(({ textContent }) => textContent)

test('the card follows its run from the script to the end, and knows the end after a restart', () => {
  tell()
  // The space before the colon is deliberate input: the name must be found in spite of it.
  const script = "export const meta = { name : 'audit' }"
  const { redraw } = showCall(call('workflow', { script }, { status: 'running' }))
  expect(line()).toEqual(['工作流', 'audit', ''])
  redraw(started())
  tell({})
  expect([line()[2], glimpse()]).toEqual(['后台运行', ['准备中']])

  const phases = [
    phaseView('', { total: 1 }),
    phaseView('Find', { total: 2, running: 1 }),
    phaseView('Check', { total: 1 }),
  ]
  // Of the last log entry only the first line counts, trimmed. The phase without a title is left
  // out of the numbering, so 'Find' is 1 of 2 although there are three phases.
  tell({ phases, agents: 4, running: 1, logs: ['first', ' found two \nmore'] })
  expect(glimpse()).toEqual(['found two', 'Find（第 1/2 阶段） · 1 个智能体在做 · 共 4 个智能体'])
  tell({ status: 'done', agents: 4, endedAt: 5000 })
  expect(line()[2]).toBe('4 个智能体 · 5 秒')
  tell({ status: 'done', agents: 4, endedAt: 5000, phases: [phaseView('Find', { failed: 1, stopped: 2 })] })
  expect(line()[2]).toBe('4 个智能体 · 1 个失败 · 2 个停下 · 5 秒')

  // From here on the card has only the call's own data, and the failed count comes from there.
  tell()
  redraw(started({ status: 'done', agents: 4, failed: 1 }))
  expect(line()[2]).toBe('4 个智能体 · 1 个失败')
  redraw(started({ status: 'failed', error: 'No luck', phases: ['Find'] }))
  fireEvent.click(screen.getByText('失败'))
  // The phase, the error and one button are all there is: without a run, no pause, stop or
  // figures.
  expect(document.querySelector('.wf-stack')?.textContent).toBe('FindNo luck查看进度')
})

test('an agent’s wish to use the computer opens the card; the answer goes to that agent with the apps chosen', () => {
  const main = fakeBridge()
  const apps = [{ key: 'calc', name: 'Calculator', tier: 'full', running: true }]
  const approval = { risk: 'computer', kind: 'access', title: '', apps }
  tell({})
  showCall(started())
  tell({
    asks: [
      { agent: 'w1', label: 'Adder', rid: 'nested', callId: 'c7', name: 'computer_apps', approval } as WorkflowAsk,
    ],
  })
  // Lowers the app from the 'full' that was asked for to 'view', which the answer must carry.
  fireEvent.click(document.querySelector('[data-v="view"]') as Element)
  fireEvent.click(screen.getByText('允许'))
  // 'nested' is the turn of the asking agent, not the one of this chat.
  expect(main.callsOf('approveTool')).toEqual([['nested', 'c7', 'allow', { apps: [{ key: 'calc', tier: 'view' }] }]])
  tell({})
  // With the question gone, the card stays open instead of closing under the user.
  expect([document.querySelector('.approve'), document.querySelectorAll('.tool.open').length]).toEqual([null, 1])
})

test.each<[Partial<WorkflowPhaseView>, string]>([
  [{}, 'idle'],
  [{ total: 5, done: 2 }, 'pending'],
  [{ total: 5, done: 2, failed: 3 }, 'partial'],
  [{ total: 2, stopped: 1, failed: 1 }, 'failed'],
  [{ total: 2, stopped: 2 }, 'stopped'],
])('a phase with %j is marked %s', (counts, mark) => {
  expect(phaseMark(phaseView('', counts))).toBe(mark)
})

test('a result keeps its form: data stay data even when cut off, drawings keep their columns, tables stay tables', () => {
  // The first text can't be parsed but is laid out like data; 'null' can be parsed but doesn't
  // begin with a bracket.
  expect(['{\n  "a": [1,', '[1, 2]', '[a link](x)', 'null'].map(looksLikeJson)).toEqual([true, true, false, false])
  const box = '┌─┐\n│a│\n└─┘'
  expect(fenceArtLines(`Look:\n${box}`)).toBe(`Look:\n\`\`\`text\n${box}\n\`\`\``)
  // Kept as they are: a drawing of two lines, one short of the three needed, one that is already
  // fenced, and a Markdown table.
  for (const kept of ['┌─┐\n└─┘\nend', `~~~\n${box}\n~~~`, '| a | b | c |\n| - | - | - |\n| 1 | 2 | 3 |']) {
    expect(fenceArtLines(kept)).toBe(kept)
  }
})
