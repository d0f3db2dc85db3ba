/*
 * Announces a generation and runs its video jobs under the genId that this gives, in the
 * background where the settings and the request allow it.
 */
import type { GenerationJob } from '../../chat'
import { announceGeneration } from '../jobs/announce'
import type { Workshop } from '../services'
import { leavesVideos, runVideoJobs } from './video-slots'

/** The turn's own model makes videos. Throws the first failure when no slot is left. */
export async function makeDirectVideos(workshop: Workshop, job: GenerationJob): Promise<true> {
  const { request, route, input, count, signal, emit } = job
  const background = leavesVideos(workshop.settings.current, request)
  const genId = announceGeneration(workshop, emit, { route, input, count, bg: background })
  const order = { genId, route, input, convId: request.convId, target: request.target, background, emit }
  const outcomes = await runVideoJobs(workshop, order, count, signal)
  // The states "handed" and "waiting" don't count as failures, and one finished video among three
  // is enough.
  if (outcomes.every(outcome => outcome.state === 'failed')) throw outcomes[0]?.error
  return true
}
