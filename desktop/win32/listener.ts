import { Emitter } from '../emitter'
import type { Heard, ListeningJobs } from './threads/listening'
import script from './threads/listening?thread'
import { CallThread } from './threads/thread'

/** What Windows tells the program, and what only the thread that hears it can do. */
class Listener extends Emitter<Heard> {
  private readonly thread = new CallThread<ListeningJobs, keyof Heard>(script, event => this.emit(event))
  readonly call = this.thread.call.bind(this.thread) as CallThread<ListeningJobs>['call']
}

let one: Listener | undefined
export const listener = (): Listener => {
  one ??= new Listener()
  return one
}
