/*
 * Pins the exact wording of prices and the sums for videos, feeding minimal model entries to
 * functions that read nothing but their arguments and the text table.
 */
import { expect, test } from 'vitest'
import { estimateVideoCost, mediaPriceFullText, mediaPriceShort, tokenPriceText } from './prices'
import type { ModelEntry } from './providers'

const priced = (prices: Partial<ModelEntry>): ModelEntry => ({ id: 'm', enabled: true, vision: false, ...prices })

test('prices in words', () => {
  // The dearer resolution stands first, so the expected 0.5 and the 720P-first order come only
  // from sorting by price.
  const perSecond = priced({ mediaPrice: { per: 'second', byResolution: { '1080p': 0.8, '720p': 0.5 } } })
  expect(mediaPriceShort(perSecond)).toBe('¥0.5/秒起')
  expect(mediaPriceFullText(perSecond)).toBe('每秒视频：720P ¥0.5，1080P ¥0.8')
  expect(mediaPriceShort(priced({ mediaPrice: { per: 'video', byResolution: { '720p': 1.5 } } }))).toBe('¥1.5/条')
  expect(mediaPriceShort(priced({ mediaPrice: { per: 'image', price: 0 } }))).toBe('¥0/张')
  expect(mediaPriceShort(priced({}))).toBeUndefined()
  expect(tokenPriceText(priced({ price: { in: 0.00012, out: 8, outThinking: 24 } }))).toBe(
    '每百万 tokens：输入 ¥0.0001，输出 ¥8（思考时 ¥24）',
  )
})

test('the cost of videos', () => {
  const perSecond = priced({ mediaPrice: { per: 'second', byResolution: { '720p': 0.5, '1080p': 0.8 } } })
  // "1080P" is lowercased to find 0.8; 0.8 × 5 seconds × 2 videos = 8.
  expect(estimateVideoCost(perSecond, { resolution: '1080P', duration: '5' }, 2)).toBe(8)
  // Without a resolution the dearest price counts: 0.8 × 5 = 4.
  expect(estimateVideoCost(perSecond, { duration: '5' })).toBe(4)
  expect(estimateVideoCost(priced({ mediaPrice: { per: 'image', price: 1 } }), {})).toBeUndefined()
})
