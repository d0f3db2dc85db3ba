import type { VideoFacts } from '../../../shared/conversation'
import { extractVideoFacts } from './video-facts'

const probes = new Map<string, Promise<VideoFacts | null>>()

/** The facts of a video, looked up once for all who ask at the same time or soon after. */
export function probeVideoFacts(src: string): Promise<VideoFacts | null> {
  const running = probes.get(src)
  if (running) return running
  const probe = extractVideoFacts(src).catch(error => {
    console.error('looking at a video failed', error)
    return null
  })
  probes.set(src, probe)
  void probe.then(() => setTimeout(() => probes.delete(src), 30_000))
  return probe
}
