import { settingsDefaults } from '../shared/settings/settings'
import { type RunningProgram, startProgram } from '../tests/program/program'
import { startModelService } from '../tests/services/model'
import { cpuTime, ms, race, row, times } from './measure'

const [agents, letters] = [20, 60_000]

/** Twenty agents that write at once, beside one answer that comes in as many pieces, and as fast. */
export async function main(): Promise<void> {
  const service = await startModelService()
  const power = { ...settingsDefaults.power, mode: 'full' } as const
  const program = await startProgram({ settings: { ...service.settings, introSeen: true, autoTitle: false, power } })
  // Each piece in a packet of its own: pieces that arrive together are much cheaper to read.
  const stream = (share: number) => `#slow ${share} #flood ${letters / share}`
  const calls = Array.from(
    { length: agents },
    (_, i) => `#call agent ${JSON.stringify({ description: `Part ${i}`, prompt: stream(agents) })}`,
  )
  try {
    const { one, many } = await race(3, {
      one: () => costOf(program, `${stream(1)} #say Finished.`),
      many: () => costOf(program, `${calls.join(' ')} #then #say Finished.`),
    })
    row(
      'Twenty agents stream together, main process',
      ms(many),
      `${times(many, one)} one answer of the same size`,
      '1.5',
    )
  } finally {
    await program.stop()
    service.stop()
  }
}

/** Processor time from the message to the end of its answer, in a new chat. */
async function costOf({ page, process }: RunningProgram, message: string): Promise<number> {
  await page.keyboard.press('Control+n')
  await page.locator('textarea').first().fill(message)
  const before = cpuTime(process.pid)
  await page.keyboard.press('Enter')
  await page.locator('.composer .stop').waitFor()
  await page.locator('.composer .stop').waitFor({ state: 'detached', timeout: 120_000 })
  return cpuTime(process.pid) - before
}
