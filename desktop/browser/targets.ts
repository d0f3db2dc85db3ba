import type { Protocol } from 'devtools-protocol'
import type { Session } from './devtools'

export interface Target {
  session: Session
  info: Protocol.Target.TargetInfo
}

/**
 * Holds every new target of the browser, or of one of its pages, back until it has been prepared. All of them must go on
 * in the end, the browser's own too, or its interface hangs. `type` leaves all others alone.
 */
export async function holdTargets(
  parent: Session,
  prepare: (target: Target) => Promise<unknown>,
  type?: string,
): Promise<void> {
  parent.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const session = parent.session(sessionId)
    const goOn = () => session.tell('Runtime.runIfWaitingForDebugger')
    prepare({ session, info: targetInfo }).then(goOn, goOn) // a failure means that the target has gone
  })
  const filter = type ? [{ type }, { exclude: true }] : undefined
  await parent.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter,
  })
}
