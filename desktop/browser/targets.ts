import type { Protocol } from 'devtools-protocol'
import type { DevTools, Session } from './devtools'

export interface Target {
  session: Session
  info: Protocol.Target.TargetInfo
}

/**
 * Holds every new target of the browser back until it has been prepared. All of them must go on in the end, the
 * browser's own too, or its interface hangs.
 */
export async function holdTargets(tools: DevTools, prepare: (target: Target) => Promise<unknown>): Promise<void> {
  tools.root.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const session = tools.session(sessionId)
    const goOn = () => session.tell('Runtime.runIfWaitingForDebugger')
    prepare({ session, info: targetInfo }).then(goOn, goOn) // a failure means that the target has gone
  })
  tools.root.tell('Target.setDiscoverTargets', { discover: true }) // tells of titles and crashes
  await tools.root.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true })
}
