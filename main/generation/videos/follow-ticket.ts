import { doneGenJob, stoppedGenJob } from '../../../shared/generation'
import type { BackgroundSlot } from '../jobs/background-jobs'
import { startMaking } from '../jobs/making'
import type { GenTicket } from '../jobs/ticket'
import { explainGenError, failedGenJob } from '../service/errors'
import type { Makers } from '../services'
import { finishVideoTicket, routeOfTicket } from './video-job'

/** Ends a slot whose job the service had before we came: from an earlier run, or one that is fetched again. */
export async function followTicket(
  makers: Makers,
  ticket: GenTicket,
  slot: BackgroundSlot,
  answer?: unknown,
): Promise<void> {
  const release = makers.slots.claim(routeOfTicket(makers, ticket).provider.id)
  try {
    const made = await finishVideoTicket(startMaking(makers, slot.signal, slot.update), { ticket, answer })
    slot.end(doneGenJob(made), made.usage)
  } catch (error) {
    if (slot.signal.aborted) slot.end(stoppedGenJob())
    else slot.end(failedGenJob('background video failed:', ticket.model, explainGenError(error, ticket.model)))
  } finally {
    release()
  }
}
