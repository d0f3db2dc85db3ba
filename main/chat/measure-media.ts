import type { MediaMeasure } from '../../shared/token-estimate'
import { type MediaFacts, probeMedia } from '../shell'

const mostKept = 200
const known = new Map<string, MediaFacts | null>()

/**
 * Size or length of a medium as it stands in a request. A conversation's pictures are sent with every step: each is
 * decoded once.
 */
export const measureMedia: MediaMeasure = data => {
  const key = `${data.length}:${data.slice(0, 80)}:${data.slice(-40)}`
  const found = known.get(key)
  if (found !== undefined) return found
  const facts = probeMedia(Buffer.from(data.replace(/^data:[^,]*,/, ''), 'base64'))
  const [oldest] = known.keys()
  if (known.size >= mostKept && oldest !== undefined) known.delete(oldest)
  known.set(key, facts)
  return facts
}
