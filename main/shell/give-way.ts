import { setImmediate } from 'node:timers/promises'

/** Lets all that waits have its turn. Twice, as the first one may follow the present piece of work without a gap. */
export async function giveWay(): Promise<void> {
  await setImmediate()
  await setImmediate()
}
