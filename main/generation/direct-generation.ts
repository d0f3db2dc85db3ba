import { resolveGenRoute } from '../../shared/media/media-route'
import type { Generation } from '../chat'
import { addMediaUsage } from './media-usage'
import { explainGenError } from './service/errors'
import type { Makers } from './services'

/** For turns whose model makes pictures or videos itself. */
export function directGeneration(makers: Makers): Generation {
  const pictures = () => import('./pictures/direct-pictures')
  return {
    resolveGenRoute,
    explainGenError,
    addMediaUsage,
    startDirectVideoGeneration: async job => (await import('./videos/direct-videos')).makeDirectVideos(makers, job),
    generateViaTemplate: async job => (await pictures()).generateViaTemplate(makers, job),
    pictureViaImagesApi: async job => (await pictures()).pictureViaImagesApi(makers, job),
    collectReferenceMedia: async (request, messages) =>
      (await import('./references')).collectReferenceMedia({ request, messages }, makers.attachments, 1),
  }
}
