import type { ComputerCheckResult } from '../tools/computer'
import { ask } from './row'

/** The assistant works in other programs, with mouse and keyboard. */
export const computerRequests = {
  /** The user has done with the computer: the assistant looks at the screen again and goes on. */
  computerResume: ask<[convId: string], boolean>('computer:resume'),
  computerStop: ask<[convId: string], boolean>('computer:stop'),
  computerCheck: ask<[], ComputerCheckResult>('computer:check'),
}
