import type { MediaMeasure } from '../../../shared/models/token-estimate'
import { probeMedia } from './probe-media'

const kept = 200
const known = new Map<string, ReturnType<MediaMeasure>>()

/**
 * The size or length of a medium inside a request, for token estimates. A long conversation's media are estimated at
 * every step, so what was found is kept, under a few letters of the text and its length.
 */
export const measureMedia: MediaMeasure = data => {
  if (!data) return null
  const key = `${data.length}:${data.slice(0, 80)}:${data.slice(-40)}`
  const before = known.get(key)
  if (before !== undefined) return before
  const facts = probeMedia(Buffer.from(data.startsWith('data:') ? data.slice(data.indexOf(',') + 1) : data, 'base64'))
  const measures = facts && { w: facts.w, h: facts.h, duration: facts.seconds }
  known.set(key, measures)
  const [oldest] = known.keys()
  if (known.size > kept && oldest !== undefined) known.delete(oldest)
  return measures
}
