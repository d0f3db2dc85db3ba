import type { Protocol } from 'devtools-protocol'
import type { Session } from './devtools'

export interface Target {
  session: Session
  info: Protocol.Target.TargetInfo
}

/**
 * Holds every new target of the browser, or of one of its pages, back until it has been prepared. All of them must go on
 * in the end, the browser's own too, or its interface hangs. With `type`, all others go on at once: a page's workers are
 * held back even where the filter leaves them out, and would wait for ever.
 */
export async function holdTargets(
  parent: Session,
  prepare: (target: Target) => Promise<unknown>,
  type?: string,
): Promise<void> {
  parent.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const session = parent.session(sessionId)
    const goOn = () => session.tell('Runtime.runIfWaitingForDebugger')
    if (type && targetInfo.type !== type) return goOn()
    prepare({ session, info: targetInfo }).then(goOn, goOn) // a failure means that the target has gone
  })
  const filter = type ? [{ type }, { type: 'worker' }, { exclude: true }] : undefined
  await parent.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: true,
    flatten: true,
    filter,
  })
}
