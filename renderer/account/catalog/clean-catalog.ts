/*
 * Rebuilds a catalogue draft field by field, so whatever isn't named here drops out. Optional
 * fields are spread in only when they apply, which leaves their keys absent.
 */
import type { CatalogDraft, ModelDraft, UpstreamDraft } from '../../../shared/account/relay-catalog'

/** The catalogue as it is sent: without what the service works out by itself. */
export function cleanRelayCatalog({ multiplier, upstreams, models, keys }: CatalogDraft): CatalogDraft {
  return {
    multiplier,
    upstreams: upstreams.map(cleanRelayUpstream),
    models: models.map(cleanRelayModel),
    ...(keys && { keys }),
  }
}

/**
 * `rate` goes out for 'usd' alone, as 1 when none was given; in another currency it is dropped.
 */
function cleanRelayUpstream({ id, name, base, currency, rate = 1, keyEnv, anthropic }: UpstreamDraft): UpstreamDraft {
  return {
    id,
    name,
    base,
    currency,
    ...(currency === 'usd' && { rate }),
    ...(keyEnv && { keyEnv }),
    ...(anthropic && { anthropic: true }),
  }
}

/**
 * A media block goes out only when it fits `kind`: an image model that still holds `video` is sent
 * without it, and a chat model goes out with no `kind` at all.
 */
function cleanRelayModel(model: ModelDraft): ModelDraft {
  const { id, name, upstream, upstreamModel, kind, image, video } = model
  const { context, vision, thinking, cachedRatio, cacheWriteRatio = 1, tiers, enabled } = model
  return {
    ...{ id, name, upstream, context, vision, thinking, cachedRatio, cacheWriteRatio, tiers, enabled },
    ...(upstreamModel && { upstreamModel }),
    ...(kind === 'image' && image && { kind, image }),
    ...(kind === 'video' && video && { kind, video }),
  }
}
