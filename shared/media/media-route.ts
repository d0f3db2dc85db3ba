import { livingModels } from '../models/model-choice'
import { isImageModelEntry, isVideoModelEntry } from '../models/model-kinds'
import type { GenerationApi, ModelChoice } from '../models/providers'
import type { MediaModelSetting, Settings } from '../settings/settings'
import type { BuiltinTemplate } from './builtin-templates'
import { pictureApiOf } from './picture-services'
import { type VideoSpec, videoApiOf, videoFamilyOf } from './video-interfaces'
import { videoSpecFor } from './video-spec'

/** How one model that makes pictures or videos is reached. */
export interface MediaRoute extends ModelChoice {
  kind: 'image' | 'video'
  api: GenerationApi
  /** Absent: the interface is one that the program speaks by itself. */
  template?: BuiltinTemplate
  spec?: VideoSpec
}

type Providers = Pick<Settings, 'providers'>

/** The way to a model, also to one that is switched off. Null for one that is gone, or chats. */
export function resolveGenRoute(
  { providers }: Providers,
  providerId: string | undefined,
  modelId: string,
): MediaRoute | null {
  const provider = providers.find(({ id }) => id === providerId)
  const model = provider?.models.find(({ id }) => id === modelId)
  return provider && model ? routeOf({ provider, model }) : null
}

/** The models that can be picked for one kind of medium, in the order of the settings. */
export function enabledRoutes(settings: Providers, kind: MediaRoute['kind']): MediaRoute[] {
  return livingModels(settings).flatMap(choice => {
    const route = routeOf(choice)
    return route?.kind === kind ? route : []
  })
}

/** The model that a chat model calls on. One that the user named and that has gone is not replaced by another. */
export function pickMediaModel(
  settings: Providers,
  kind: MediaRoute['kind'],
  wanted: MediaModelSetting,
): MediaRoute | null {
  if (wanted === 'off') return null
  const fits = ({ provider, model, api }: MediaRoute) =>
    !wanted || wanted === 'auto' ? kind === 'image' || api !== 'chat' : `${provider.id}|${model.id}` === wanted
  return enabledRoutes(settings, kind).find(fits) ?? null
}

/** A model, asked for videos through the given interface whatever is set for it. */
export function videoRouteThrough(api: GenerationApi, { provider, model }: ModelChoice): MediaRoute {
  return routeAs('video', { provider, model: { ...model, api } })
}

function routeOf(choice: ModelChoice): MediaRoute | null {
  if (isVideoModelEntry(choice.model)) return routeAs('video', choice)
  return isImageModelEntry(choice.model) ? routeAs('image', choice) : null
}

function routeAs(kind: MediaRoute['kind'], { provider, model }: ModelChoice): MediaRoute {
  const api = kind === 'video' ? videoApiOf(provider, model) : pictureApiOf({ provider, model })
  const builtin = kind === 'video' ? videoFamilyOf(api, model.id)?.template : undefined
  const template = api === 'custom' ? model.template : builtin
  return { provider, model, kind, api, template, spec: videoSpecFor({ provider, model }, kind) }
}
