import { setTimeout as wait } from 'node:timers/promises'

const graceMs = 1000

/** Ends all processes of a group. They may first clean up, such as remove their lock files. */
export async function endGroup(group: number): Promise<void> {
  send(group, 'SIGTERM')
  for (let waited = 0; waited < graceMs && isAlive(group); waited += 20) await wait(20)
  send(group, 'SIGKILL')
}

/**
 * What commands have left running, such as a server that was started with "&". It may serve the commands that follow, but
 * nothing stays when the program ends.
 */
const leftovers = new Set<number>()

/** Often enough that no other program has got the number of a group that has ended. */
const lookEveryMs = 10_000
let looking: NodeJS.Timeout | undefined

/** To be called when a command's shell has ended: its group has its number. */
export function rememberLeftovers(group: number): void {
  if (!isAlive(group)) return
  leftovers.add(group)
  looking ??= setInterval(forgetEnded, lookEveryMs).unref()
}

export async function endLeftovers(): Promise<void> {
  forgetEnded()
  await Promise.all([...leftovers].map(endGroup))
  forgetEnded()
}

function forgetEnded(): void {
  for (const group of leftovers) if (!isAlive(group)) leftovers.delete(group)
  if (leftovers.size > 0) return
  clearInterval(looking)
  looking = undefined
}

function isAlive(group: number): boolean {
  return send(group, 0)
}

/** False when there is no such group any more. Windows has none. */
function send(group: number, signal: NodeJS.Signals | 0): boolean {
  try {
    return process.platform !== 'win32' && process.kill(-group, signal)
  } catch {
    return false
  }
}
