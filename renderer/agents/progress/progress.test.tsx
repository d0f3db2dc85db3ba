/*
 * Works the progress dialog by keys, with a fake bridge for the stored details and the real store
 * for the live runs. `open` sets up the answers, fills the store, draws the modal and opens it;
 * `press` then sends keys and reads back the title and the highlighted row. What the dialog asked
 * of the program is read from the bridge that `open` returns. The agents sit in one array that all
 * tests share, so a test that adds to it has to take its additions out again.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, onTestFinished, test } from 'vitest'
import type {
  OpenWorkflowParts,
  WorkflowAgentView,
  WorkflowRunDetail,
  WorkflowRunView,
} from '../../../shared/workflows'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, openWorkflows, setStoreState } from '../../state'
import { phaseView, runView } from '../agents.fixture'
import { WorkflowProgressModal } from './WorkflowProgressModal'

// `press` searches the whole document, so a modal left over from one test would answer in the
// next.
afterEach(cleanup)

/**
 * The totals match agentList, which has one agent in Find and three in Check. The titles must
 * match too, as agents are assigned to phases by title.
 */
const phases = [phaseView('Find', { total: 1 }), phaseView('Check', { total: 3 })]
const audit = runView('audit', { phases })
const old = runView('old', { status: 'done', startedAt: 9, endedAt: 10 })

function agent(id: string, phase: string, status: WorkflowAgentView['status']): WorkflowAgentView {
  return { id, seq: 0, label: id, phase, status, model: '', type: '', tokens: 0, prompt: `Do ${id}`, calls: [] }
}

/**
 * The three agents of Check fall under three different filters: cached counts as done, running as
 * running, stopped as failed. Each filter thus leaves exactly one of them.
 */
const agentList = [
  agent('a', 'Find', 'done'),
  agent('b', 'Check', 'cached'),
  agent('c', 'Check', 'running'),
  agent('d', 'Check', 'stopped'),
]
/**
 * Holds the same array, not a copy, so an agent pushed onto agentList later shows up in this
 * detail as well.
 */
const detail: WorkflowRunDetail = { ...audit, agentList }

/**
 * Builds the map of runs anew, so a run left out of a call is no longer in it.
 */
const tell = (...runs: WorkflowRunView[]) =>
  act(async () =>
    setStoreState(() => ({ currentId: 'chat', workflows: Object.fromEntries(runs.map(run => [run.id, run])) })),
  )

async function open(runId: string | null, runs: WorkflowRunView[], stored = detail) {
  // Mirrors a request for parts: the texts of an agent come only for the id asked for, and the
  // script only when it is wanted.
  const main = fakeBridge({
    workflowGet: (_: string, { agentId, script }: OpenWorkflowParts) => ({
      ...stored,
      agent: agentList.find(({ id }) => id === agentId),
      ...(script && { script: 'the script' }),
    }),
  })
  await tell(...runs)
  render(<WorkflowProgressModal />)
  await act(async () => openWorkflows(runId))
  return main
}

/** Answers where the keys have led: the title, and the highlighted row. */
async function press(...keys: string[]) {
  // Each key has an act of its own, so the next one meets the scene and the focus that the last
  // one led to. Without keys, nothing is sent and the present state is read.
  for (const key of keys) await act(async () => void fireEvent.keyDown(document.activeElement as Element, { key }))
  // A missing element joins as an empty text. At the level of one agent nothing is highlighted,
  // hence the expected 'audit / Check / c: '.
  return ['h2', '.wf-item.on b'].map(place => document.querySelector(place)?.textContent).join(': ')
}

test('keys lead down the four levels and back up to where one came from, and at last out', async () => {
  await open(null, [old, audit, runView('foreign', { convId: 'other', status: 'done' })])
  // The second ArrowDown stays on the last row: the foreign run is finished and belongs to another
  // conversation, so only two are listed.
  expect(await press('ArrowDown', 'ArrowDown')).toBe('工作流: old')
  expect(await press('ArrowUp', 'Enter', 'ArrowDown')).toBe('audit: Check')
  expect(screen.getByRole('status').textContent).toMatch(/^Check /)
  expect(await press('ArrowRight', 'ArrowDown', 'Enter')).toBe('audit / Check / c: ')
  screen.getByText('Do c')
  fireEvent.click(screen.getByLabelText('看脚本'))
  await screen.findByText('the script')
  // The first Escape only takes the script away; the second leaves the agent and puts the cursor
  // back on it.
  expect(await press('Escape', 'Escape')).toBe('audit / Check: c')
  // From 'all' the key goes through running (c) and done (b) to failed, where the stopped d is
  // listed.
  expect(await press('f', 'f', 'f')).toBe('audit / Check: d')
  // Entering a phase by key resets the filter to 'all', so b, the first agent of Check, is
  // highlighted again.
  expect(await press('ArrowLeft', 'Enter')).toBe('audit / Check: b')
  expect(await press('Escape', 'Escape')).toBe('工作流: audit')
  await press('Escape')
  expect(getStoreState().workflowsOpen).toBeNull()
})

test('an agent that was stopped is not told as one that failed', async () => {
  const ended = (id: string, status: WorkflowAgentView['status'], error: string) => {
    agentList.push({ ...agent(id, 'Check', status), error })
    onTestFinished(() => void agentList.pop())
  }
  ended('e', 'stopped', 'stopped by you')
  ended('f', 'failed', 'no answer')
  await open('audit', [audit])
  // Check now lists b, c, d, e, f. Entering starts on b, and three steps down reach e.
  await press('ArrowDown', 'Enter', ...Array(3).fill('ArrowDown'), 'Enter')
  screen.getByText('Do e')
  expect(screen.queryByText('出错')).toBeNull()
  await press('Escape', 'ArrowDown', 'Enter')
  screen.getByText('no answer')
})

test('x and r mean the agent at hand while it works; otherwise x means the run', async () => {
  const main = await open('audit', [audit])
  // On b, which is cached, r does nothing. On c, which is running, r and x mean the agent. On d,
  // which is stopped, x falls through to the run.
  await press('p', 'ArrowDown', 'Enter', 'r', 'ArrowDown', 'r', 'x', 'ArrowDown', 'x')
  await tell({ ...audit, status: 'stopped' })
  await press('p', 'x')
  // The run id is cut off, and trim removes the blank that an absent agent id leaves.
  expect(main.callsOf('workflowDo').map(order => order.slice(1).join(' ').trim())).toEqual([
    'pause',
    'restart-agent c',
    'stop-agent c',
    'stop',
  ])
})

test('news is asked for once the last answer is there, and the cursor stays in a list that shrinks', async () => {
  const main = await open('audit', [audit])
  await press('ArrowDown', 'Enter', 'ArrowDown', 'ArrowDown')
  const answers: ((detail: WorkflowRunDetail) => void)[] = []
  // Answers are held back until the test gives them, so requests made in the meantime can be
  // counted.
  main.answers.workflowGet = () => new Promise(answer => answers.push(answer))
  for (let news = 0; news < 5; news++) await tell({ ...audit })
  expect(answers).toHaveLength(1)
  await act(async () => answers[0]?.(detail))
  expect([answers.length, await press()]).toEqual([2, 'audit / Check: d'])
  // Check shrinks to b and c, so the cursor is clamped from index 2 to 1. No news came since the
  // second request, hence no third.
  await act(async () => answers[1]?.({ ...detail, agentList: agentList.slice(0, 3) }))
  expect([answers.length, await press()]).toEqual([2, 'audit / Check: c'])
})

test('the highlight stays on its run and its agent while others before them come and go', async () => {
  const older = runView('older', { startedAt: audit.startedAt - 1 })
  const main = await open(null, [audit, older])
  expect(await press('ArrowDown')).toBe('工作流: older')
  await tell(audit, older, runView('newest', { startedAt: audit.startedAt + 1 }))
  expect(await press()).toBe('工作流: older')
  await press('ArrowUp', 'Enter', 'ArrowDown', 'Enter', 'ArrowDown', 'ArrowDown')
  // Without a and b, agent d moves from index 2 to index 1 and the highlight goes with it.
  main.answers.workflowGet = () => ({ ...detail, agentList: agentList.slice(2) })
  await tell({ ...audit })
  expect(await press()).toBe('audit / Check: d')
})

test('a run from before a restart is read from the disk and can be saved; a failure leaves the form open', async () => {
  // The store has no runs at all, so everything shown comes from the stored detail.
  const main = await open('audit', [], { ...detail, status: 'stopped' })
  expect(screen.queryByLabelText('暂停（p）')).toBeNull()
  await press('s')
  const field = screen.getByRole('textbox')
  const saveAs = async (value: string, ok: boolean) => {
    main.answers.workflowSave = () => ({ ok })
    fireEvent.change(field, { target: { value } })
    await act(async () => void fireEvent.submit(field))
    return field.closest('.collapse.open') !== null
  }
  // fireEvent returns false once a handler has prevented the default, so true means that the
  // letter reached the field.
  expect(fireEvent.keyDown(field, { key: 's' })).toBe(true) // typed, not taken as a command
  // The blank name is sent as 'audit' and the other one trimmed.
  expect([await saveAs(' ', false), await saveAs(' weekly ', true)]).toEqual([true, false])
  expect(main.callsOf('workflowSave')).toEqual([
    ['audit', 'project', 'audit'],
    ['audit', 'project', 'weekly'],
  ])
})
