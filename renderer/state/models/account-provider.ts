/*
 * Builds the settings anew around one provider entry, recognised by its preset, from the list that
 * the relay sends, or takes that entry out. Both exported functions return new settings and leave
 * storing them to the caller. Relay models are matched by id with the entries of before, so that
 * the user's switches outlive a new list.
 */
import { accountPresetId, type RelayModelInfo, type RelayModels } from '../../../shared/account/account'
import type { ModelEntry, ProviderEntry } from '../../../shared/models/providers'
import type { Settings } from '../../../shared/settings/settings'
import { without } from '../records'

/** The settings with the account's own service as the relay describes it now. Without a default model it brings one. */
export function withAccountProvider(settings: Settings, { baseURL, models }: RelayModels): Settings {
  const { providers } = settings
  const old = providers.find(({ preset }) => preset === accountPresetId)
  // An entry that is there already keeps its id, so a default model that points to it stays valid,
  // and it keeps its on or off state.
  const provider: ProviderEntry = {
    id: old?.id ?? accountPresetId,
    name: 'Tavrin',
    preset: accountPresetId,
    baseURL,
    apiKey: '',
    enabled: old?.enabled ?? true,
    format: 'openai',
    models: models.map(model =>
      modelEntry(
        model,
        old?.models.find(({ id }) => id === model.id),
      ),
    ),
  }
  // The first model without a media price is preferred, so of an image model followed by a chat
  // model the chat model becomes the default. An empty list leaves `first` undefined and the
  // default null.
  const first = provider.models.find(({ mediaPrice }) => !mediaPrice) ?? provider.models[0]
  return {
    ...settings,
    providers: old ? providers.map(entry => (entry === old ? provider : entry)) : [provider, ...providers],
    defaultModel: settings.defaultModel ?? (first ? { providerId: provider.id, model: first.id } : null),
  }
}

export function withoutAccountProvider(settings: Settings): Settings {
  return { ...settings, providers: settings.providers.filter(({ preset }) => preset !== accountPresetId) }
}

/** A model as the relay describes it. Of a chat model, what the user and the program have added stays. */
function modelEntry(
  { id, name, kind, vision, format, price, context, image, video }: RelayModelInfo,
  old?: ModelEntry,
) {
  // The label is set only when the relay gives a name. Chat entries spread this over the old
  // entry, so without a name their former label stays.
  const base: ModelEntry = { id, enabled: old?.enabled ?? true, vision: false, ...(name && { label: name }) }
  if (kind === 'image') {
    return {
      ...base,
      api: 'openai',
      caps: { image: true },
      mediaPrice: { per: 'image', price: image?.price ?? 0 },
    } satisfies ModelEntry
  }
  if (kind === 'video' && video) {
    const { unit, prices, durations, durationRange, resolutions, ratios } = video
    return {
      ...base,
      api: 'openai',
      caps: { video: true, durations, resolutions, durationRange, ...(ratios?.length && { ratios }) },
      mediaPrice: { per: unit, byResolution: prices },
    } satisfies ModelEntry
  }
  // These four fields are taken out first because the lines below add a key only when there is a
  // value: an old `format` would otherwise stay after the relay stopped naming it.
  return {
    ...(old && without(old, 'api', 'mediaPrice', 'format', 'caps')),
    ...base,
    vision: vision === true,
    ...(format === 'anthropic' && { format }),
    ...(price && { price }),
    ...(context && { caps: { context } }),
  } satisfies ModelEntry
}
