import { doneGenJob } from '../../../shared/chat/generation'
import type { BackgroundSlot } from '../jobs/background-jobs'
import { startMaking } from '../jobs/making'
import { notFetched } from '../service/errors'
import type { Workshop } from '../services'
import { finishVideoTicket, routeOfTicket, type StartedVideo } from './video-job'

/** Ends a slot whose job the service had before we came: from an earlier run, or one that is fetched again. */
export async function followTicket(workshop: Workshop, started: StartedVideo, slot: BackgroundSlot): Promise<void> {
  const { ticket } = started
  const route = routeOfTicket(workshop, ticket)
  const release = workshop.slots.claim(route.provider.id)
  try {
    const made = await finishVideoTicket(startMaking(workshop, route, slot.signal, slot.update), started)
    slot.end(doneGenJob(made), made.usage)
  } catch (error) {
    slot.end(notFetched(error, ticket.model, slot.signal))
  } finally {
    release()
  }
}
