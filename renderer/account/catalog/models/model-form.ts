import {
  type ModelDraft,
  type ModelKind,
  type PriceTier,
  type UpstreamModelsAnswer,
  unlimitedTierBound,
} from '../../../../shared/account/relay-catalog'
import { lookUp } from '../../../../shared/basics/look-up'
import { knownContextWindow } from '../../../../shared/models/context-window'
import { isPictureModel, isVideoModel } from '../../../../shared/models/model-kinds'
import { formatPrice, trimDecimals } from '../../../../shared/models/prices'
import { parseNumberText } from '../costs'
import { nameAtUpstream } from '../names'
import {
  defaultMediaPriceForm,
  isValidMediaPriceForm,
  type MediaPriceForm,
  mediaPriceFormOf,
  mediaPriceRecord,
  type Source,
} from './media-form'

/** A model as it is being typed, a saved one or a newly picked one. It keeps the fields of every kind; one kind's are saved. */
export interface ModelForm {
  upstreamModel: string
  name: string
  kind: ModelKind
  media: MediaPriceForm
  /** The context window in thousands, and the window that it was rounded from. */
  ctx: string
  ctxExact: number
  /** Absent once someone has set it. */
  ctxFrom?: Source
  vision: boolean
  thinking: boolean
  /** Cached input, in percent of other input. */
  read: string
  write: string
  tiers: PriceTierForm[]
}

/** `upTo` is in thousands; that of the last tier doesn't count. */
export type PriceTierForm = Record<keyof PriceTier, string>

/** What an upstream tells about its models. */
export type Listing = Pick<UpstreamModelsAnswer, 'contexts' | 'media'>

const usualContext = 128_000
const thousands = (tokens: number) => String(Math.round(tokens / 1000))

export function modelFormOf(model: ModelDraft): ModelForm {
  const { name, kind = 'chat', vision, thinking, cachedRatio, cacheWriteRatio = 1 } = model
  const context = model.context || usualContext
  const tiers = model.tiers.length > 0 ? model.tiers : [{ upTo: unlimitedTierBound, in: 0, out: 0 }]
  return {
    ...{ upstreamModel: nameAtUpstream(model), name, kind, vision, thinking },
    media: mediaPriceFormOf(model),
    ctx: thousands(context),
    ctxExact: context,
    read: trimDecimals(cachedRatio * 100),
    write: trimDecimals(cacheWriteRatio * 100),
    tiers: tiers.map(tier => ({
      upTo: tier.upTo >= unlimitedTierBound ? '' : String(tier.upTo / 1000),
      in: String(tier.in),
      out: String(tier.out),
      outThinking: String(tier.outThinking ?? ''),
    })),
  }
}

/** Everything filled in but the costs. */
export function newModelForm(name: string, listing: Listing): ModelForm {
  const context = catalogContextWindow(name, listing)
  return {
    ...{ upstreamModel: name, name, vision: false, thinking: false },
    kind: modelKindOf(name, listing),
    media: defaultMediaPriceForm(name, lookUp(listing.media, name)),
    ctx: thousands(context.n),
    ctxExact: context.n,
    ctxFrom: context.from,
    read: '100',
    write: /claude/i.test(name) ? '125' : '100',
    tiers: [{ upTo: '', in: '', out: '', outThinking: '' }],
  }
}

export function modelKindOf(name: string, { media }: Listing): ModelKind {
  return lookUp(media, name)?.kind ?? (isVideoModel(name) ? 'video' : isPictureModel(name) ? 'image' : 'chat')
}

export function catalogContextWindow(name: string, { contexts }: Listing): { n: number; from: Source } {
  const told = lookUp(contexts, name)
  if (told) return { n: told, from: 'upstream' }
  const known = knownContextWindow(name)
  return known ? { n: known, from: 'known' } : { n: usualContext, from: 'guess' }
}

/** The last tier gets a bound, twice that of the one before it, and a copy of it takes what is longer. */
export function withAnotherTier(tiers: PriceTierForm[]): PriceTierForm[] {
  const upTo = String(2 * (parseNumberText(tiers.at(-2)?.upTo ?? '') || 64))
  const last = tiers.slice(-1).flatMap(tier => [
    { ...tier, upTo },
    { ...tier, upTo: '' },
  ])
  return [...tiers.slice(0, -1), ...last]
}

export const isCost = (text: string) => parseNumberText(text) >= 0
export const isPercentWithin = (text: string, bound: number) => parseNumberText(text) <= bound

export function isValidModelForm({ kind, media, ctx, read, write, tiers }: ModelForm): boolean {
  if (kind !== 'chat') return isValidMediaPriceForm(kind, media)
  const priced = tiers.every(tier => isCost(tier.in) && isCost(tier.out) && isCost(tier.outThinking.trim() || '0'))
  const bounded = tiers.slice(0, -1).every(({ upTo }) => parseNumberText(upTo) > 0)
  return priced && bounded && parseNumberText(ctx) > 0 && isPercentWithin(read, 100) && isPercentWithin(write, 1000)
}

/** What users pay for input and output in the first tier. Null until both costs are there. */
export function tokenUserPrices({ tiers: [first] }: ModelForm, factor: number): [string, string] | null {
  const sold = (cost: string) => formatPrice(parseNumberText(cost) * factor)
  return first && isCost(first.in) && isCost(first.out) ? [sold(first.in), sold(first.out)] : null
}

/** The model that a valid form describes. */
export function modelOf(form: ModelForm, place: Pick<ModelDraft, 'id' | 'upstream' | 'enabled'>): ModelDraft {
  const { kind, ctx, ctxExact, vision, thinking, tiers } = form
  const upstreamModel = form.upstreamModel.trim()
  const named = {
    ...place,
    name: form.name.trim() || upstreamModel,
    ...(upstreamModel !== place.id && { upstreamModel }),
  }
  if (kind !== 'chat') {
    const noChat = { context: 0, vision: false, thinking: false, cachedRatio: 1, cacheWriteRatio: 1, tiers: [] }
    return { ...named, ...noChat, ...mediaPriceRecord(kind, form.media) }
  }
  return {
    ...{ ...named, vision, thinking },
    context: ctx === thousands(ctxExact) ? ctxExact : tokensOf(ctx),
    cachedRatio: parseNumberText(form.read) / 100,
    cacheWriteRatio: parseNumberText(form.write) / 100,
    tiers: tiers.map((tier, index) => ({
      upTo: index === tiers.length - 1 ? unlimitedTierBound : tokensOf(tier.upTo),
      in: parseNumberText(tier.in),
      out: parseNumberText(tier.out),
      ...(tier.outThinking.trim() && { outThinking: parseNumberText(tier.outThinking) }),
    })),
  }
}

const tokensOf = (inThousands: string) => Math.round(parseNumberText(inThousands) * 1000)
