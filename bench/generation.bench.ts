/*
 * Starts the whole program with a practice model service and puts two loads on it: sixteen image
 * slots, while the gaps between frames are watched in the page, and eight videos, while pauses and
 * memory of the main process are watched. Both loads start through ask, which sends a #call line
 * in a new chat and presses the button that asks for consent. The watch exists before the program,
 * because the program is started with its environment.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { settingsDefaults } from '../shared/settings/settings'
import { type RunningProgram, startProgram } from '../tests/program/program'
import { say, startChat } from '../tests/program/user'
import { startModelService } from '../tests/services/model'
import { median, ms, row } from './measure'
import { type MainWatch, watchFrames, watchMain } from './watch'

/** The window under many slots at work, and the main process under many large videos. */
export async function main(): Promise<void> {
  const service = await startModelService({ withMedia: true })
  const watch = watchMain()
  const power = { ...settingsDefaults.power, mode: 'full' as const }
  const program = await startProgram({
    settings: { ...service.settings, power, onboarded: true, introSeen: true, autoTitle: false, language: 'en' },
    env: { ...watch.env, MALLOC_MMAP_THRESHOLD_: '65536' }, // as `npm start` has it
  })
  try {
    await sixteenSlots(program.page)
    await eightVideos(program, watch)
  } finally {
    await program.stop()
    service.stop()
    watch.stop()
  }
}

async function sixteenSlots(page: Page): Promise<void> {
  await ask(page, 'generate_image', { prompt: 'Hills !held', ratio: '3:4', count: 16 })
  // nth counts from 0, so this waits for the sixteenth slot.
  await page.locator('.gen-veil').nth(15).waitFor()
  await page.waitForTimeout(700)
  const rounds: number[][] = []
  for (let round = 0; round < 3; round++) rounds.push(await page.evaluate(watchFrames, 3000))
  // The middle one of the three rounds' worst gaps, so one hiccup does not decide: 20, 30 and 90
  // ms give 30.
  const worst = median(rounds.map(gaps => Math.max(...gaps)))
  row('A frame with sixteen slots at work', `${ms(median(rounds.flat()))}, worst ${ms(worst)}`, '', 'worst 50 ms')
  await page.locator('.composer .stop').click()
}

async function eightVideos({ page, process: { pid } }: RunningProgram, watch: MainWatch): Promise<void> {
  // Linux gives VmRSS in kB, so 512,000 becomes 512 MB. It is read anew at each call.
  const memory = () =>
    Math.round(Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]) / 1000)
  await ask(page, 'generate_video', { prompt: 'Sky !100mb', resolution: '720p', ratio: '16:9', duration: 4, count: 8 })
  await page.locator('.gen-veil').nth(7).waitFor()
  const before = memory()
  let most = before
  // Forgets the pauses from before all eight slots were there.
  watch.reset()
  // Looks every 50 ms; a peak between two looks is not seen.
  const watching = setInterval(() => (most = Math.max(most, memory())), 50)
  await page.locator('.gen-slot video').nth(7).waitFor({ timeout: 180_000 })
  clearInterval(watching)
  // Read before the chat is left, so that only the loading of the videos counts.
  const held = watch.longestPause()
  row('Eight videos of 100 MB: longest pause', held > 0 ? ms(held) : 'under 20 ms', '', '100 ms')
  await page.keyboard.press('Control+n') // the players would go on reading
  await page.waitForTimeout(30_000)
  row(
    '  memory of the main process, 30 s later',
    `${memory()} MB`,
    `${before} MB before, at most ${most} MB`,
    'falls back',
  )
}

/** So many at once need the user's word. */
async function ask(page: Page, tool: string, args: object): Promise<void> {
  await startChat(page)
  await say(page, `#call ${tool} ${JSON.stringify(args)}`)
  await page.locator('.thread .btn-primary').click()
}
