import type { Settings } from '../settings/settings'
import { isGone } from './model-end'
import { isChatModel } from './model-kinds'
import { needsApiKey } from './provider-presets'
import type { ModelChoice, ModelRef } from './providers'

/** Every model that can be picked, in the order of the settings. */
export function enabledModels({ providers }: Pick<Settings, 'providers'>): ModelChoice[] {
  return providers
    .filter(provider => provider.enabled)
    .flatMap(provider => provider.models.filter(model => model.enabled).map(model => ({ provider, model })))
}

/** Those that the program may choose by itself. */
export function livingModels(settings: Pick<Settings, 'providers'>): ModelChoice[] {
  return enabledModels(settings).filter(({ model }) => !isGone(model))
}

/** The very model that a pointer names, where it is among these. */
export function modelNamed(choices: ModelChoice[], ref: ModelRef | null | undefined): ModelChoice | undefined {
  return choices.find(({ provider, model }) => provider.id === ref?.providerId && model.id === ref.model)
}

export function hasUsableModel(settings: Pick<Settings, 'providers'>): boolean {
  return enabledModels(settings).some(({ provider }) => !needsApiKey(provider))
}

/**
 * The model that a pointer means now. When that one has gone, it is the same of another service: services that were set
 * up anew, as on another computer, are others to the chats that come from before. Failing that, the first that chats.
 * A service that lacks its key stands in only where all do: then the missing key is named.
 */
export function resolveModelChoice(
  settings: Pick<Settings, 'providers'>,
  ref: ModelRef | null | undefined,
): ModelChoice | undefined {
  const choices = enabledModels(settings)
  const ofProvider = choices.filter(({ provider }) => provider.id === ref?.providerId)
  const able = choices.filter(({ provider }) => !needsApiKey(provider))
  const living = able.filter(({ model }) => !isGone(model))
  const others = [living, able, choices].find(list => list.length > 0) ?? []
  return (
    ofProvider.find(({ model }) => model.id === ref?.model) ??
    // The local engine holds one model, whose id changes with what is loaded.
    ofProvider.find(({ provider }) => provider.preset === 'kilnor') ??
    others.find(({ model }) => model.id === ref?.model) ??
    others.find(({ model }) => isChatModel(model)) ??
    others[0]
  )
}
