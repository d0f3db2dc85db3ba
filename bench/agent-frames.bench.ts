/*
 * Measures the gaps between frames in the program's window, with one answer streaming and then
 * with a chat whose model starts twenty agents. Each of three rounds runs both cases one after the
 * other in the same window; framesOf opens a new chat for each, watches it while it streams and
 * returns the gaps.
 */
import type { Page } from 'playwright-core'
import { settingsDefaults } from '../shared/settings/settings'
import { startProgram } from '../tests/program/program'
import { answerEnded, say } from '../tests/program/user'
import { startModelService } from '../tests/services/model'
import { median, ms, row, times } from './measure'
import { watchFrames } from './watch'

const agents = 20
/** Pieces a second from each agent: a quick model. */
const rate = 60
const watchMs = 4000

/** The window's frames while twenty agents stream, with the panel and one of the runs open; beside one plain answer. */
export async function main(): Promise<void> {
  const report = `#rate ${rate} #say ${'It reads one **more** line and says so.\n\n'.repeat(400)}`
  const starts = Array.from(
    { length: agents },
    (_, i) => `#call agent {"description": "Part ${i}", "prompt": "Report"}`,
  )
  // The agents ask this same service. Their prompt is "Report", without "Share", so each gets the
  // long report and starts no agents of its own.
  const service = await startModelService({ answer: asked => (asked.includes('Share') ? starts.join(' ') : report) })
  const power = { ...settingsDefaults.power, mode: 'full' as const }
  const program = await startProgram({
    settings: { ...service.settings, power, onboarded: true, introSeen: true, autoTitle: false },
  })
  try {
    const { page } = program
    const rounds = { alone: [] as number[][], shared: [] as number[][] }
    for (let round = 0; round < 3; round++) {
      rounds.alone.push(await framesOf(page, 'Report', []))
      rounds.shared.push(await framesOf(page, 'Share', ['.agent-panel-toggle', '.agent-step:last-child > .tool-head']))
    }
    // The longest gap of each round, then the median of those: 30, 90 and 40 ms give 40, so one
    // bad round doesn't decide.
    const worst = (gaps: number[][]) => median(gaps.map(round => Math.max(...round)))
    row(
      'A frame while twenty agents stream',
      `${ms(median(rounds.shared.flat()))}, worst ${ms(worst(rounds.shared))}`,
      `${times(worst(rounds.shared), worst(rounds.alone))} the worst of one answer`,
      'worst 50 ms',
    )
  } finally {
    await program.stop()
    service.stop()
  }
}

async function framesOf(page: Page, question: string, toOpen: string[]): Promise<number[]> {
  await page.keyboard.press('Control+n')
  await say(page, question)
  for (const line of toOpen) await page.locator(line).click()
  await page.locator('.md.streaming').waitFor()
  await page.waitForTimeout(700)
  const gaps = await page.evaluate(watchFrames, watchMs)
  // The answer is stopped and its end awaited, or it would still stream while the next chat is
  // measured.
  await page.locator('.composer .stop').click()
  await answerEnded(page)
  return gaps
}
