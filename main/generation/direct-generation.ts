/*
 * Binds the making of pictures and videos to one workshop, in the form the chat calls. Routing,
 * error texts and usage are passed on as they are; the other functions import their modules only
 * when called, so that building this object doesn't load them.
 */
import { resolveGenRoute } from '../../shared/media/media-route'
import type { Generation } from '../chat'
import { addMediaUsage } from './media-usage'
import { explainGenError } from './service/errors'
import type { Workshop } from './services'

/** For turns whose model makes pictures or videos itself. */
export function directGeneration(workshop: Workshop): Generation {
  const pictures = () => import('./pictures/direct-pictures')
  return {
    resolveGenRoute,
    explainGenError,
    addMediaUsage,
    startDirectVideoGeneration: async job => (await import('./videos/direct-videos')).makeDirectVideos(workshop, job),
    generateViaTemplate: async job => (await pictures()).generateViaTemplate(workshop, job),
    pictureViaImagesApi: async job => (await pictures()).pictureViaImagesApi(workshop, job),
    settleOrder: async (...asked) => (await import('./orders')).settleMessage(workshop, ...asked),
  }
}
