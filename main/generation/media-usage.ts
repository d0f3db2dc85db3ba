import { urlHost } from '../../shared/basics/addresses'
import type { RequestUsage } from '../../shared/chat/usage'
import type { MediaRoute } from '../../shared/media/media-route'
import { estimateGeneratedPictureTokens } from '../../shared/models/token-estimate'
import { log, type MediaFacts } from '../shell'
import type { MadeMedia, MediaTask } from './services'

/** Adds what was made to what a request has used. */
export function addMediaUsage(usage: RequestUsage, made: MediaFacts[], model: string): RequestUsage {
  const ofKind = (kind: MediaFacts['kind']) => made.filter(medium => medium.kind === kind)
  const [pictures, videos, sounds] = [ofKind('image'), ofKind('video'), ofKind('audio')]
  // Many services count only the words around a picture.
  const isUncounted = pictures.length > 0 && (usage.estimated || usage.output < 64 * pictures.length)
  const drawn = pictures.reduce((sum, { w, h }) => sum + estimateGeneratedPictureTokens(model, w, h), 0)
  return {
    ...usage,
    ...(pictures.length > 0 && { images: pictures.length }),
    ...(isUncounted && { output: usage.output + drawn, estimated: true }),
    ...(videos.length > 0 && { videos: videos.length, videoSec: secondsOf(videos) }),
    ...(sounds.length > 0 && { audioSec: secondsOf(sounds) }),
  }
}

function secondsOf(media: MediaFacts[]): number {
  return Math.round(media.reduce((sum, { seconds = 0 }) => sum + seconds, 0) * 10) / 10
}

interface Booking {
  route: MediaRoute
  convId: string | undefined
  startedAt: number
  /** As the service counted or we estimate it, without the media. */
  tokens: RequestUsage
  /** It is in the book already, and was only fetched again. */
  booked?: boolean | undefined
}

/** Enters what the sink has stored in the usage book. */
export function bookMade(
  { workshop, sink }: MediaTask,
  { route, convId, startedAt, tokens, booked }: Booking,
): Omit<MadeMedia, 'src'> {
  const { provider, model, kind } = route
  const made = sink.take()
  const size = { w: made[0]?.w, h: made[0]?.h }
  if (booked) return { ...size, usage: { input: 0, output: 0 } }
  const usage = addMediaUsage(tokens, made, model.id)
  try {
    workshop.usage.record({
      ...usage,
      model: model.id,
      provider: provider.name || urlHost(provider.baseURL),
      providerId: provider.id,
      kind,
      ...(convId && { convId }),
      ms: Date.now() - startedAt,
    })
  } catch (error) {
    log('usage record failed', error)
  }
  return { ...size, usage }
}
