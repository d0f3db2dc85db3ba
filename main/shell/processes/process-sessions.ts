import { readdir, readFile } from 'node:fs/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { guardSessions } from './session-guard'

// Each guarded program leads a session of its own, which has its number. Programs such as `timeout` and shells with job
// control make further process groups in it, so a signal to the leader's group alone would miss what they run.

/**
 * Programs at work, and those that may have left something running, such as a command that started a server with "&".
 * It may serve the commands that follow, but nothing stays when our program ends.
 */
const known = new Set<number>()

/** Often enough that no other program has got the number of a session that has ended. */
const lookEveryMs = 10_000
let looking: NodeJS.Timeout | undefined

/** To be called when a session's leader has started. */
export function rememberSession(session: number): void {
  known.add(session)
  guardSessions(known)
  looking ??= setInterval(forgetEnded, lookEveryMs).unref()
}

export async function endAllSessions(): Promise<void> {
  await endSessions([...known])
  await forgetEnded()
}

const graceMs = 1000

/** Ends all their processes. They may first clean up, such as remove their lock files. */
export async function endSessions(wanted: readonly number[]): Promise<void> {
  const sessions = wanted.filter(session => known.has(session)) // the number of a forgotten one may be a stranger's
  if (sessions.length === 0) return
  const groups = await groupsOf(sessions)
  for (const group of groups.keys()) send(group, 'SIGTERM')
  for (let waited = 0; waited < graceMs && [...groups.keys()].some(isAlive); waited += 20) await wait(20)
  for (const group of (await groupsOf(sessions)).keys()) send(group, 'SIGKILL')
}

async function forgetEnded(): Promise<void> {
  const sessions = [...known]
  if (sessions.length === 0) return
  const running = new Set<number>()
  for (const [group, session] of await groupsOf(sessions)) if (isAlive(group)) running.add(session)
  for (const session of sessions) if (!running.has(session)) known.delete(session)
  guardSessions(known)
  if (known.size > 0) return
  clearInterval(looking)
  looking = undefined
}

/** Each with its session. Only Linux tells; elsewhere the leader's own group has to do. */
async function groupsOf(sessions: readonly number[]): Promise<Map<number, number>> {
  const groups = new Map(sessions.map(session => [session, session]))
  const processes = (await readdir('/proc').catch(() => [])).filter(name => /^\d+$/.test(name))
  for (const text of await Promise.all(processes.map(id => readFile(`/proc/${id}/stat`, 'latin1').catch(() => '')))) {
    const [, , group, session] = text.slice(text.lastIndexOf(')') + 2).split(' ') // the name before it may hold anything
    if (sessions.includes(Number(session))) groups.set(Number(group), Number(session))
  }
  return groups
}

function isAlive(group: number): boolean {
  return send(group, 0)
}

/** False when there is no such group any more. */
function send(group: number, signal: NodeJS.Signals | 0): boolean {
  try {
    return process.kill(-group, signal)
  } catch {
    return false
  }
}
