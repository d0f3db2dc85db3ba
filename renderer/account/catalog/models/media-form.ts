/*
 * Turns the prices and limits of picture and video models into editable texts and back into
 * catalog records. A form starts from a saved model or from defaults, which come from the
 * upstream, the model's name or a fixed guess. The validity check has to pass before the record or
 * the user price is built, since those two parse the texts without checking them again. Durations
 * go through the same filter when checked and when saved, so both see the same limit.
 */
import type { MediaFacts, ModelDraft, RelayVideoPrice } from '../../../../shared/account/relay-catalog'
import { parseDurations } from '../../../../shared/media/video-spec'
import { cheapestFirst, mediaPriceText } from '../../../../shared/models/prices'
import type { MediaPrice } from '../../../../shared/models/providers'
import { translate } from '../../../../shared/texts/translate'
import { parseNumberText } from '../costs'
import { nameAtUpstream } from '../names'
import { videoCapsFromName } from './video-caps'

/** Where a value that was filled in for the administrator comes from. */
export type Source = 'upstream' | 'known' | 'guess'

/** The costs of a picture or video model, as they are being typed. */
export interface MediaPriceForm {
  /** The price of a picture. */
  img: string
  /**
   * Also becomes the `per` of the price that users see for a video.
   */
  unit: RelayVideoPrice['unit']
  /** The cost of each resolution that is offered. */
  res: Record<string, string>
  /** "5, 10" or "5-30" */
  durs: string
  /**
   * May be empty; the saved record then has no `ratios` at all, as before it was opened.
   */
  ratios: string[]
  /**
   * "auto" stands in when the saved video names none, and is written out on saving.
   */
  api: NonNullable<RelayVideoPrice['api']>
  /** Where resolutions, durations and ratios come from. Absent for those of a saved model. */
  from?: Source
}

type MediaKind = 'image' | 'video'

/**
 * In seconds. Longer single durations are dropped, while a range that goes beyond is cut.
 */
const longestVideo = 120

/**
 * Each list is chosen on its own. If the upstream tells only the resolution 768p and the name
 * gives nothing away, the durations are still "5, 10". Costs stay empty, so such a form isn't
 * valid until someone types them.
 */
export function defaultMediaPriceForm(name: string, told: MediaFacts = {}): MediaPriceForm {
  const known = videoCapsFromName(name)
  // Tests the length, so an empty list is passed over like an absent one.
  const firstFilled = <Item>(...lists: (Item[] | undefined)[]) => lists.find(list => list?.length) ?? []
  // One list from the upstream is enough to label the whole form "upstream", even if the others
  // were filled in from elsewhere.
  const anyTold = firstFilled<unknown>(told.durations, told.resolutions, told.ratios).length > 0
  return {
    img: '',
    unit: 'second',
    res: Object.fromEntries(firstFilled(told.resolutions, known?.resolutions, ['720p']).map(size => [size, ''])),
    durs: firstFilled(told.durations, known?.durations, [5, 10]).join(', '),
    ratios: firstFilled(told.ratios, known?.ratios, ['16:9', '9:16']),
    api: 'auto',
    from: anyTold ? 'upstream' : known ? 'known' : 'guess',
  }
}

/**
 * Models of other kinds get the defaults for their name too, so that switching to video finds
 * fields to start from.
 */
export function mediaPriceFormOf(model: ModelDraft): MediaPriceForm {
  const { kind, image, video } = model
  if (kind !== 'video' || !video) {
    return { ...defaultMediaPriceForm(nameAtUpstream(model)), img: image ? String(image.price) : '' }
  }
  const { unit, prices, ratios = [], api = 'auto' } = video
  return { img: '', unit, res: mapValues(prices, String), durs: videoDurationsText(video), ratios, api }
}

function videoDurationsText({ durations, durationRange }: RelayVideoPrice): string {
  if (!durationRange) return durations.join(', ')
  const [shortest, longest] = durationRange
  // Single durations inside the range are left out because the range covers them: [3, 10] with 5
  // to 30 becomes "3, 5-30".
  return [...durations.filter(seconds => seconds < shortest || seconds > longest), `${shortest}-${longest}`].join(', ')
}

/** What of a text of durations can be sold. */
export function offeredDurations(text: string): Pick<RelayVideoPrice, 'durations' | 'durationRange'> {
  // A text that can't be parsed gives no durations and the range 0 to 0, which the check below
  // leaves out.
  const { durations = [], durationRange: [shortest, longest] = [0, 0] } = parseDurations(text) ?? {}
  // "100-150" ends at 120 and stays a range. "130-150" would run from 130 to 120, so it is
  // omitted.
  const end = Math.min(longest, longestVideo)
  return {
    durations: durations.filter(seconds => seconds <= longestVideo),
    ...(shortest < end && { durationRange: [shortest, end] }),
  }
}

/** The usual ones and these, smallest first. */
export function resolutionChoices(own: string[]): string[] {
  // "4k" counts as 4000 and so comes after "1080p"; a name without a leading number counts as 0
  // and comes first.
  const size = (name: string) => (Number.parseFloat(name) || 0) * (/k$/i.test(name) ? 1000 : 1)
  return [...new Set(['480p', '720p', '1080p', '4k', ...own])].sort((one, other) => size(one) - size(other))
}

/**
 * Costs must be above zero here, whereas a chat model may cost 0. A video needs at least one
 * resolution, and at least one single duration within the limit; a range alone doesn't do.
 */
export function isValidMediaPriceForm(kind: MediaKind, { img, res, durs }: MediaPriceForm): boolean {
  const costs = kind === 'image' ? [img] : Object.values(res)
  const priced = costs.length > 0 && costs.every(cost => parseNumberText(cost) > 0)
  return priced && (kind === 'image' || offeredDurations(durs).durations.length > 0)
}

/** What a valid form adds to its model. */
export function mediaPriceRecord(kind: MediaKind, form: MediaPriceForm): Pick<ModelDraft, 'kind' | 'image' | 'video'> {
  const { img, unit, res, durs, ratios, api } = form
  if (kind === 'image') return { kind, image: { price: parseNumberText(img) } }
  const prices = mapValues(res, parseNumberText)
  // Filters the durations again, so what is stored keeps to the limit whatever the text says.
  return { kind, video: { unit, prices, ...offeredDurations(durs), ...(ratios.length > 0 && { ratios }), api } }
}

/** What users pay, by a valid form. */
export function mediaUserPrice(kind: MediaKind, { img, unit, res }: MediaPriceForm, factor: number): MediaPrice {
  // With a factor of 2, a cost of 0.5 is sold at 1.
  const sold = (cost: string) => parseNumberText(cost) * factor
  return kind === 'image' ? { per: 'image', price: sold(img) } : { per: unit, byResolution: mapValues(res, sold) }
}

/** "720P ¥1/秒，1080P ¥1.6/秒" */
export function mediaPriceList(price: MediaPrice): string {
  if (price.per === 'image') return mediaPriceText(price) ?? ''
  // Each resolution is priced as a table with a single entry, so that `mediaPriceText` has one
  // price to write.
  return cheapestFirst(price)
    .map(([name, one]) => `${name.toUpperCase()} ${mediaPriceText({ ...price, byResolution: { [name]: one } })}`)
    .join(translate('，'))
}

/**
 * `change` gets the value alone, so functions such as `String` can be passed as they are.
 */
function mapValues<From, To>(table: Record<string, From>, change: (value: From) => To): Record<string, To> {
  return Object.fromEntries(Object.entries(table).map(([key, value]) => [key, change(value)]))
}
