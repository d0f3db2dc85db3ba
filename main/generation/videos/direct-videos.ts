import type { GenInputs } from '../../../shared/chat/generation'
import type { GenerationJob } from '../../chat'
import { announceGeneration } from '../jobs/announce'
import type { Workshop } from '../services'
import { runVideoJobs } from './video-slots'

/** The turn's own model makes videos. Throws the first failure when no slot is left. */
export async function makeDirectVideos(workshop: Workshop, job: GenerationJob): Promise<true> {
  const { request, route, prompt, params, count, references, signal, emit } = job
  const input = { prompt, params, ...references }
  const background = job.background !== undefined
  const genId = announceGeneration(workshop, emit, {
    route,
    input,
    count,
    bg: background,
    ...storedInputs(request.gen),
  })
  const order = { genId, route, input, convId: request.convId, target: request.target, background, emit }
  const outcomes = await runVideoJobs(workshop, order, count, signal)
  if (outcomes.every(outcome => outcome.state === 'failed')) throw outcomes[0]?.error
  return true
}

/** The stored inputs stay with the card, so that a slot can be made again in a later run. */
function storedInputs(given: GenInputs | undefined): { inputs?: GenInputs } {
  const stored = (addresses: string[] = []) => addresses.filter(address => address.startsWith('zivel-file://'))
  const inputs = { images: stored(given?.images), videos: stored(given?.videos), audios: stored(given?.audios) }
  return Object.values(inputs).some(list => list.length > 0) ? { inputs } : {}
}
