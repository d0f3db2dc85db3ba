import { lookUp } from '../basics/look-up'
import type { GenParams } from '../chat/generation'
import { translate } from '../texts/translate'
import type { MediaPrice, ModelEntry } from './providers'

/** Prices of models, as services report them. Amounts are yuan, unless a symbol comes with them. */

/** "¥0.5": at most four decimals. */
export function formatPrice(amount: number, symbol = '¥'): string {
  return symbol + trimDecimals(amount)
}

export function trimDecimals(amount: number): string {
  return String(Number(amount.toFixed(4)))
}

/** Empty when the service names no price. */
export function tokenPriceText({ price }: ModelEntry): string {
  if (!price) return ''
  const input = formatPrice(price.in)
  const output = formatPrice(price.out)
  return price.outThinking === undefined || price.outThinking === price.out
    ? translate('每百万 tokens：输入 {0}，输出 {1}', input, output)
    : translate('每百万 tokens：输入 {0}，输出 {1}（思考时 {2}）', input, output, formatPrice(price.outThinking))
}

/** What a picture or video costs at least. */
export function mediaPriceShort({ mediaPrice }: ModelEntry): string | undefined {
  return mediaPrice && mediaPriceText(mediaPrice)
}

/** Undefined for a video without any price. */
export function mediaPriceText(mediaPrice: MediaPrice, symbol?: string): string | undefined {
  if (mediaPrice.per === 'image') return translate('{0}/张', formatPrice(mediaPrice.price, symbol))
  const prices = cheapestFirst(mediaPrice).map(([, price]) => price)
  const [cheapest] = prices
  if (cheapest === undefined) return undefined
  const varies = prices.at(-1) !== cheapest
  const text = mediaPrice.per === 'second' ? (varies ? '{0}/秒起' : '{0}/秒') : varies ? '{0}/条起' : '{0}/条'
  return translate(text, formatPrice(cheapest, symbol))
}

/** What a picture or video costs, with every resolution. Empty when the service names no price. */
export function mediaPriceFullText({ mediaPrice }: ModelEntry): string {
  if (!mediaPrice) return ''
  if (mediaPrice.per === 'image') return translate('每张图片 {0}', formatPrice(mediaPrice.price))
  const prices = cheapestFirst(mediaPrice).map(([name, price]) => `${name.toUpperCase()} ${formatPrice(price)}`)
  return translate(mediaPrice.per === 'second' ? '每秒视频：{0}' : '每条视频：{0}', prices.join(translate('，')))
}

/** What videos with these settings will cost. Undefined when nobody knows; without a resolution the dearest counts. */
export function estimateVideoCost({ mediaPrice }: ModelEntry, params: GenParams, count = 1): number | undefined {
  if (!mediaPrice || mediaPrice.per === 'image') return undefined
  const price =
    lookUp(mediaPrice.byResolution, params.resolution?.toLowerCase()) ?? cheapestFirst(mediaPrice).at(-1)?.[1]
  if (price === undefined) return undefined
  const each = mediaPrice.per === 'second' ? price * (Number(params.duration) || 0) : price
  return Number((each * count).toFixed(4))
}

export function cheapestFirst({
  byResolution,
}: Exclude<MediaPrice, { per: 'image' }>): [name: string, price: number][] {
  return Object.entries(byResolution).sort(([, one], [, other]) => one - other)
}
