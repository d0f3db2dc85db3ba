/*
 * Makes quitting wait until the process groups that commands left running have ended.
 */
import type { Program } from '../shell'
import { endLeftovers } from './commands/process-groups'

export function setup({ platform }: Program): void {
  platform.app.on('quitting', ({ wait }) => wait(endLeftovers()))
}
