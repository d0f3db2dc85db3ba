/*
 * Keeps the catalog of upstreams and models as a draft that holds costs, and derives the rest on
 * each request. `answer` adds selling prices, the state of the keys and the results of the last
 * check; the admin routes send it whole, and `forSale` cuts it down for users. A new draft
 * replaces the old one only after `refuseFaults` has let it through. Typed keys and check results
 * live beside the draft, so a reset leaves them alone.
 */
import type { RelayModelInfo } from '../../../shared/account/account'
import {
  type CatalogDraft,
  type ModelDraft,
  type RelayCatalog,
  type RelayModel,
  type UpstreamDraft,
  type UpstreamTarget,
  unlimitedTierBound,
} from '../../../shared/account/relay-catalog'
import { type Call, type Routes, refuse } from './route'

const plain = { upstream: 'practice', vision: false, thinking: false, cachedRatio: 1, enabled: true }
/**
 * One tier without an upper bound, which is the least that `refuseFaults` accepts for a model
 * without a `kind`.
 */
const costs = (input: number, out: number) => [{ upTo: unlimitedTierBound, in: input, out }]

/**
 * `answer` tells a custom catalog by comparing the draft with this very object, so it must be
 * neither copied on reset nor changed in place.
 */
const defaults: CatalogDraft = {
  multiplier: 2,
  upstreams: [
    { id: 'practice', name: 'Practice', base: 'https://practice.test/v1', currency: 'cny', keyEnv: 'PRACTICE_API_KEY' },
  ],
  models: [
    { ...plain, id: 'practice-large', name: 'Practice Large', vision: true, context: 128_000, tiers: costs(2, 8) },
    { ...plain, id: 'practice-small', name: 'Practice Small', context: 64_000, tiers: costs(0.25, 0.5) },
    {
      ...plain,
      id: 'practice-picture',
      name: 'Practice Picture',
      kind: 'image',
      image: { price: 0.1 },
      context: 0,
      tiers: [],
    },
  ],
}
const envKeys = ['PRACTICE_API_KEY', 'SPARE_API_KEY']

/** What the relay sells. Its upstreams are make-believe: all have the same models, and one with "down" in its address fails. */
export class Catalog {
  /** As it was last sent. */
  draft = defaults
  /** The keys that were typed in. */
  readonly keys = new Map<string, string>()
  /** What the upstreams list. */
  listed = ['practice-large', 'practice-small', 'practice-picture', 'practice-video', 'claude-practice']
  /**
   * Model id to the time of the first check that missed it.
   */
  private readonly gone = new Map<string, number>()
  /**
   * 0 until the first check.
   */
  private checkedAt = 0

  /** What users see, at their prices. */
  forSale(): RelayModelInfo[] {
    // A model without a `kind` shows vision, context and the price of its first tier only; image
    // and video models show their media prices instead.
    return this.answer()
      .models.filter(({ enabled, available, gone }) => enabled && available && !gone)
      .map(({ id, name, kind, vision, context, sell, media, video }) => ({
        id,
        name,
        kind,
        ...(!kind && { vision, context, price: sell?.[0] }),
        ...(kind === 'image' && { image: { price: media?.price } }),
        ...(video && { video: { ...video, prices: media?.prices ?? {}, resolutions: Object.keys(video.prices) } }),
      }))
  }

  readonly routes: Routes = {
    'GET /v1/admin/catalog': () => this.answer(),
    'POST /v1/admin/catalog': ({ body }: Call<CatalogDraft>) => {
      // Throws before anything is stored, so a refused catalog leaves both the keys and the draft
      // as they were.
      refuseFaults(body)
      // Keys are merged: an upstream that isn't named keeps its key, while an empty one overwrites
      // it and then counts as no key in `keyOf`.
      for (const [id, key] of Object.entries(body.keys ?? {})) this.keys.set(id, key)
      this.draft = body
      return this.answer()
    },
    'POST /v1/admin/catalog/reset': () => {
      this.draft = defaults
      return this.answer()
    },
    'POST /v1/admin/catalog/check': () => {
      this.checkedAt = Date.now()
      // A model without an `upstreamModel` is looked up under its own id.
      for (const { id, upstreamModel = id } of this.draft.models) {
        // A model that is listed again loses its mark. One that stays missing keeps the time of
        // the first miss, so `since` doesn't move with each check.
        if (this.listed.includes(upstreamModel)) this.gone.delete(id)
        else if (!this.gone.has(id)) this.gone.set(id, this.checkedAt)
      }
      return this.answer()
    },
    'POST /v1/admin/upstream/models': ({ body }: Call<UpstreamTarget>) =>
      this.failureAt(body) ?? {
        ok: true,
        models: this.listed,
        contexts: { 'practice-large': 131_072 },
        media: { 'practice-video': { kind: 'video', durations: [4, 8], resolutions: ['768p', '1080p'] } },
      },
    'POST /v1/admin/upstream/test': ({ body }: Call<UpstreamTarget & { model: string; api?: string }>) => {
      const { model, api } = body
      const failure = this.failureAt(body)
      // `failure` is spread last, so an upstream that is down answers 503 rather than 404, even
      // for an unknown model.
      if (failure || !this.listed.includes(model))
        return { ok: false, status: 404, message: 'No such model', api, ...failure }
      return { ok: true, api, firstMs: 1234, ms: 1500, text: 'OK', usage: { input: 12, output: 2 } }
    },
    'POST /v1/admin/upstream/effort': ({ body }: Call<{ api: string }>) => ({
      runs: [
        { effort: 'low', ok: true, ms: 4200, output: 1000, thought: 800 },
        body.api === 'anthropic'
          ? { effort: 'max', ok: true, ms: 61_000, output: 5400, thought: 9100 }
          : { effort: 'max', ok: true, ms: 4400, output: 1100, lean: true },
      ],
    }),
  }

  private failureAt(target: UpstreamTarget): object | undefined {
    const saved = this.draft.upstreams.find(({ id }) => id === target.id)
    // The address in the request goes before the saved one, so an upstream can be tried before it
    // is saved.
    const base = target.base ?? saved?.base ?? refuse('bad_base')
    // Enough is a key in the request, the name of an environment variable, or a key already known
    // for the saved upstream. Lacking these throws, so `undefined` as a result means that the
    // upstream works.
    if (!target.key && !target.keyEnv && !(saved && this.keyOf(saved))) refuse('no_key')
    return base.includes('down') ? { ok: false, status: 503, message: 'Service unavailable' } : undefined
  }

  private keyOf({ id, keyEnv }: UpstreamDraft) {
    const typed = this.keys.get(id)
    // `keyEnv` wins over a typed key. A typed key is never returned in full, only its last four
    // characters.
    return keyEnv ? { source: 'env' } : typed ? { source: 'console', tail: typed.slice(-4) } : undefined
  }

  private answer(): RelayCatalog {
    // Only these three are taken from the draft: it is the body as it was sent and may still
    // contain the typed `keys`, which must not go out again.
    const { multiplier, upstreams, models } = this.draft
    const checked = ({ base }: UpstreamDraft) =>
      this.checkedAt ? { ok: !base.includes('down'), at: this.checkedAt, n: this.listed.length } : undefined
    return {
      multiplier,
      upstreams: upstreams.map(upstream => ({ ...upstream, key: this.keyOf(upstream), checked: checked(upstream) })),
      models: models.map(model => this.priced(model)),
      custom: this.draft !== defaults,
      envKeys,
    }
  }

  private priced(model: ModelDraft): RelayModel {
    const upstream = this.draft.upstreams.find(({ id }) => id === model.upstream)
    // With the default multiplier of 2 and no `rate`, which counts as 1, an input cost of 2 sells
    // at 2 × 1 × 2 = 4.
    const sold = (cost: number) => cost * (upstream?.rate ?? 1) * this.draft.multiplier
    const { id, tiers, image, video } = model
    const since = this.gone.get(id)
    const prices = Object.fromEntries(Object.entries(video?.prices ?? {}).map(([name, cost]) => [name, sold(cost)]))
    // A model is available only if its upstream exists and has a key; `forSale` leaves out the
    // others.
    return {
      ...model,
      ...(since && { gone: { since } }),
      available: Boolean(upstream && this.keyOf(upstream)),
      sell: tiers.map(tier => ({ in: sold(tier.in), out: sold(tier.out) })),
      media: image ? { price: sold(image.price) } : video && { unit: video.unit, prices },
    }
  }
}

function refuseFaults({ multiplier, upstreams, models, keys = {} }: CatalogDraft): void {
  // The first rule that fails throws, so only one fault is reported at a time. `at` names the
  // upstream or model concerned.
  const unless = (holds: boolean, why: string, at?: string) => holds || refuse('bad_catalog', { why, at })
  // Exactly one match: this finds duplicates, and for a model's `upstream` also a reference to one
  // that isn't there.
  const isOnly = (entries: { id: string }[], id: string) => entries.filter(entry => entry.id === id).length === 1
  unless(multiplier >= 1 && multiplier <= 10, 'multiplier')
  for (const { id, name, base } of upstreams) {
    unless(/^[a-z][a-z\d_-]*$/.test(id), 'upstream_id')
    unless(isOnly(upstreams, id), 'upstream_dup')
    unless(/^https?:\/\//i.test(base), 'base', name)
    // An empty key passes, as it means removing the key; any other needs at least eight characters
    // without spaces.
    unless(!keys[id] || /^\S{8,}$/.test(keys[id]), 'key', name)
  }
  for (const model of models) {
    const { id, kind, upstream, context, tiers } = model
    unless(/^[\p{L}\p{N}\p{M}_.:/@+-]{1,80}$/u.test(id), 'model_id', id)
    unless(isOnly(models, id), 'model_dup', id)
    unless(isOnly(upstreams, upstream), 'model_upstream', id)
    // Models with a `kind` need neither context nor tiers. For the others the last tier must be
    // unbounded, so that no request is too long to have a price; an empty list fails as well.
    unless(Boolean(kind) || context > 0, 'context', id)
    unless(Boolean(kind) || tiers.at(-1)?.upTo === unlimitedTierBound, 'price', id)
    // `priced` adds these two to its answer, so a model taken from there must lose them before it
    // is sent back.
    unless(!('sell' in model || 'available' in model), 'read_only', id)
  }
}
