import type { ConversationCron } from '../../../shared/schedule'

export interface DueRound extends ConversationCron {
  /** A page has heard that its time has come. */
  told?: true
  /** The request of its turn. */
  turn?: string
}

/**
 * The rounds of prompts whose time has come, oldest first. Each stays until its turn is over: the program may be killed
 * before the turn has left a trace from which it could go on.
 */
export class DueRounds {
  constructor(public all: DueRound[]) {}

  /** Those whose turn has not begun. */
  get waiting(): DueRound[] {
    return this.all.filter(({ turn }) => !turn)
  }

  waits(cronId: string): boolean {
    return this.waiting.some(({ id }) => id === cronId)
  }

  /** What comes round again before it could run, runs once. */
  add(cron: ConversationCron): void {
    if (!this.waits(cron.id)) this.all.push({ ...cron })
  }

  drop(isMeant: (round: DueRound) => boolean): void {
    this.all = this.all.filter(round => !isMeant(round))
  }
}
