import type { MediaMeasure } from '../../../shared/models/token-estimate'
import { type MediaFacts, probeMedia, probeMediaFile } from './probe-media'

const kept = 200
const known = new Map<string, MediaFacts | null>()

/**
 * The size or length of a medium inside a request, for token estimates. A long conversation's media are estimated at
 * every step, so what was found is kept, under a few letters of the text and its length.
 */
export const measureMedia: MediaMeasure = data => {
  if (!data) return null
  const before = known.get(keyOf(data))
  if (before !== undefined) return before
  const base64 = data.startsWith('data:') ? data.slice(data.indexOf(',') + 1) : data
  return keep(data, probeMedia(Buffer.from(base64, 'base64')))
}

/** For a medium whose file's address stands in the request. */
export async function measureFile(address: string, path: string): Promise<void> {
  if (!known.has(keyOf(address))) keep(address, (await probeMediaFile(path)).facts)
}

function keep(data: string, facts: MediaFacts | null): MediaFacts | null {
  known.set(keyOf(data), facts)
  const [oldest] = known.keys()
  if (known.size > kept && oldest !== undefined) known.delete(oldest)
  return facts
}

function keyOf(data: string): string {
  const key = `${data.length}:${data.slice(0, 80)}:${data.slice(-40)}`
  return Buffer.from(key).toString() // pieces of a text hold all of it in memory
}
