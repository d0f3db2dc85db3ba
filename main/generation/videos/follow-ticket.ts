import { doneGenJob, stoppedGenJob } from '../../../shared/chat/generation'
import type { BackgroundSlot } from '../jobs/background-jobs'
import { startMaking } from '../jobs/making'
import { explainGenError, failedGenJob, ResultGone } from '../service/errors'
import type { Workshop } from '../services'
import { finishVideoTicket, routeOfTicket, type StartedVideo } from './video-job'

/**
 * Ends a slot whose job the service had before we came: from an earlier run, or one that is fetched again. `onGone` takes
 * over when the service no longer has its result.
 */
export async function followTicket(
  workshop: Workshop,
  started: StartedVideo,
  slot: BackgroundSlot,
  onGone?: () => void,
): Promise<void> {
  const { ticket } = started
  const release = workshop.slots.claim(routeOfTicket(workshop, ticket).provider.id)
  try {
    const made = await finishVideoTicket(startMaking(workshop, slot.signal, slot.update), started)
    slot.end(doneGenJob(made), made.usage)
  } catch (error) {
    if (onGone && error instanceof ResultGone) onGone()
    else if (slot.signal.aborted) slot.end(stoppedGenJob())
    else slot.end(failedGenJob('background video failed:', ticket.model, explainGenError(error, ticket.model)))
  } finally {
    release()
  }
}
