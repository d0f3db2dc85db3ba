import guard from '../in-page/frame?bundle'
import type { FrameReport } from '../windows/frame-report'
import type { Session } from './devtools'
import { answerFileFields, type ChooseFiles } from './file-chooser'
import { holdTargets } from './targets'

const world = 'runtime'
const binding = 'report'
const script = `${guard}\nlayer.start(${binding})`

type Hear = (report: FrameReport, frame: Session) => void

/**
 * Guards every frame of a page, and the frames in those. Frames of other sites run in processes of their own, so each is
 * a target of its own. Without `choose`, file fields keep the browser's own chooser.
 */
export async function guardFrames(session: Session, hear: Hear, choose?: ChooseFiles): Promise<void> {
  session.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === binding) hear(JSON.parse(payload), session)
  })
  await Promise.all([
    session.send('Page.enable'),
    session.send('Runtime.enable'),
    session.send('Runtime.addBinding', { name: binding, executionContextName: world }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: script, worldName: world }),
    choose && answerFileFields(session, choose),
    holdTargets(session, ({ session: frame }) => guardFrames(frame, hear, choose), 'iframe'),
  ])
}
