import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { RunningProgram } from './program'

/** Runs in the main process before the program: the test's hand on the clock of the schedules. */
const clockHand = `process.on('SIGUSR2', () => __tavrinMoveClock(Number(require('fs').readFileSync(__dirname + '/hours')) * 3600000))`

/** The environment in which a program on this root follows `passHours`. */
export function movableClock(root: string): Record<string, string> {
  writeFileSync(join(root, 'clock.cjs'), clockHand)
  return { TAVRIN_TEST_HOOKS: '1', NODE_OPTIONS: `--require ${join(root, 'clock.cjs')}` }
}

export function passHours(program: RunningProgram, hours: number): void {
  writeFileSync(join(program.root, 'hours'), String(hours))
  program.process.kill('SIGUSR2')
}
