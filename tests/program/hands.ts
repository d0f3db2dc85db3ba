import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { RunningProgram } from './program'

/** The real mouse and keyboard of a visible program's display: `hands('mousemove 10 20 click 1')`. */
export function handsOn({ display }: RunningProgram): (commands: string) => Promise<string> {
  const env = { ...process.env, DISPLAY: display }
  return async commands => (await promisify(execFile)('xdotool', commands.split(' '), { env })).stdout.trim()
}
