/*
 * Runs one workflow with 400 agents against a model service that it starts, and measures the
 * window twice for six seconds, first with the progress dialog closed and then with it open. Both
 * times cover the slowest answer to a call and the longest gap between frames. `startRun` returns
 * only when the run has reached its busy part, and the run is stopped last, since both
 * measurements need it alive.
 */
import type { Page } from 'playwright-core'
import { settingsDefaults } from '../shared/settings/settings'
import { startProgram } from '../tests/program/program'
import { say } from '../tests/program/user'
import { startModelService } from '../tests/services/model'
import { ms, row, times } from './measure'
import { watchFrames } from './watch'

const agents = 400
const letters = 7000
const watchMs = 6000

/** The window while a large workflow is at work, with its progress dialog open and closed. */
export async function main(): Promise<void> {
  const service = await startModelService()
  const power = { ...settingsDefaults.power, mode: 'full' } as const
  const program = await startProgram({
    settings: {
      ...service.settings,
      ...{ onboarded: true, introSeen: true, autoTitle: false, language: 'en', power },
      agents: { workflowConcurrency: 64 },
    },
  })
  const { page } = program
  try {
    await startRun(page)
    const closed = await watch(page)
    await page.locator('.workflow-step .tool-head').click()
    await page.getByRole('button', { name: 'Progress', exact: true }).click()
    await page.locator('.wf-progress .wf-phase').first().click()
    // Opening the dialog isn't measured: the second watch starts once the first agent is in view.
    await page.locator('.wf-progress .wf-item').first().waitFor()
    const open = await watch(page)
    const beside = (ours: number, theirs: number) => `${times(ours, theirs)} with its progress closed`
    row(
      `Progress of ${agents} agents open: slowest answer`,
      ms(open.answer),
      beside(open.answer, closed.answer),
      '100 ms, or 1 times',
    )
    row('  worst frame', ms(open.frame), beside(open.frame, closed.frame), '50 ms, or 1 times')
    row('  "Stop", with the run kept', ms(await stop(page)), '', '200 ms')
  } finally {
    await program.stop()
    service.stop()
  }
}

/** All agents but a few have ended; those go on from step to step. */
async function startRun(page: Page): Promise<void> {
  const step = '#wait 100 #call update_plan {"steps": [{"step": "Look", "status": "in_progress"}]}'
  const busy = Array(400).fill(step).join(' #then ')
  // `parallel` is awaited, so `busy` is logged only after the first 392 agents are done; then
  // eight go on through 400 steps each. The 13 characters of the task are repeated 538 times,
  // which makes 6994 for each agent.
  const script = `export const meta = { name: 'audit' }
    const long = 'A long task. '.repeat(${Math.round(letters / 13)})
    await parallel(Array.from({ length: ${agents - 8} }, (_, i) => () => agent(long + i + ' #flood ${letters}')))
    log('busy')
    await parallel(Array.from({ length: 8 }, (_, i) => () => agent(long + i + ${JSON.stringify(` ${busy}`)})))`
  await say(page, `#call workflow ${JSON.stringify({ script })}`)
  await page.locator('.approve-acts button').first().click()
  await page.locator('.wf-now').getByText('busy').waitFor({ timeout: 300_000 })
}

async function watch(page: Page): Promise<{ answer: number; frame: number }> {
  // Both watch the same six seconds. Playwright sends the functions to the page as source, so
  // neither may use variables of its module.
  const [answer, gaps] = await Promise.all([page.evaluate(slowestAnswer, watchMs), page.evaluate(watchFrames, watchMs)])
  return { answer, frame: Math.max(...gaps) }
}

/** Runs in the page. */
async function slowestAnswer(duration: number): Promise<number> {
  let slowest = 0
  // Looks at the clock only between calls, so an answer still pending at the end counts in full.
  for (const end = Date.now() + duration; Date.now() < end; ) {
    await new Promise(resolve => setTimeout(resolve, 20))
    const asked = performance.now()
    await window.zivel.invoke('workflow:allowed')
    slowest = Math.max(slowest, performance.now() - asked)
  }
  return slowest
}

async function stop(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const { invoke } = window.zivel
    const [run] = (await invoke('workflow:list')) as { id: string }[]
    // The clock starts after the list has arrived, so only the stop itself is measured.
    const asked = performance.now()
    await invoke('workflow:do', run?.id, 'stop')
    return performance.now() - asked
  })
}
