/*
 * Checks that model forms survive the way from catalog to form and back, refuse bad prices and
 * start with sensible defaults. The fixtures at the top are shared: most tests open one with
 * `modelFormOf`, change a few fields and look at what `modelOf` or the validity check makes of it.
 */
import { expect, test } from 'vitest'
import { type ModelDraft, unlimitedTierBound } from '../../../../shared/account/relay-catalog'
import { mediaPriceList, mediaUserPrice, offeredDurations, resolutionChoices } from './media-form'
import { isValidModelForm, type ModelForm, modelFormOf, modelOf, newModelForm, withAnotherTier } from './model-form'

/**
 * What `modelOf` can't learn from the form and must be given.
 */
const place = { id: 'one', upstream: 'alpha', enabled: false }
/**
 * Chosen to be awkward: 131,072 shows as "131" and comes back only through `ctxExact`, 32,768
 * becomes "32.768", and the last tier has a cost of 0 and no `outThinking`.
 */
const chat: ModelDraft = {
  ...{ ...place, name: 'One', upstreamModel: 'maker/one', context: 131_072, vision: true, thinking: true },
  cachedRatio: 0.1,
  cacheWriteRatio: 1.25,
  tiers: [
    { upTo: 32_768, in: 0.5, out: 2, outThinking: 8 },
    { upTo: unlimitedTierBound, in: 0, out: 4 },
  ],
}
/**
 * The same neutral chat values that `modelOf` writes for pictures and videos; anything else would
 * break the round trip.
 */
const media = {
  ...place,
  name: 'One',
  context: 0,
  vision: false,
  thinking: false,
  cachedRatio: 1,
  cacheWriteRatio: 1,
  tiers: [],
}
/**
 * The 3 lies outside the range and must survive as a single duration. The dearer resolution comes
 * first, which lets the last test show the sorting.
 */
const video: ModelDraft = {
  ...{ ...media, kind: 'video' },
  video: {
    unit: 'second',
    prices: { '1080p': 0.8, '720p': 0.5 },
    durations: [3],
    durationRange: [5, 30],
    api: 'relay',
  },
}

test.each<ModelDraft>([chat, video, { ...media, kind: 'image', image: { price: 0.2 } }])(
  'a model that is opened and saved stays what it was: %#',
  model => {
    expect(isValidModelForm(modelFormOf(model))).toBe(true)
    expect(modelOf(modelFormOf(model), place)).toEqual(model)
  },
)

test('a typed context counts in thousands; tiers double, and the last one left has no bound', () => {
  const form = modelFormOf(chat)
  expect(modelOf({ ...form, ctx: '200' }, place).context).toBe(200_000)
  const bounds = (tiers: ModelForm['tiers']) => modelOf({ ...form, tiers }, place).tiers.map(({ upTo }) => upTo)
  // This tier has a bound of its own, which must give way once it is the only one.
  const first = form.tiers.slice(0, 1)
  expect(bounds(first)).toEqual([unlimitedTierBound])
  // With no tier before the last, the bound is 2 × 64 = 128 thousand; the next is twice that, 256.
  expect(bounds(withAnotherTier(withAnotherTier(first)))).toEqual([128_000, 256_000, unlimitedTierBound])
})

test('nothing is sold at a price that is no number', () => {
  const form = modelFormOf(chat)
  const clip = modelFormOf(video)
  const tiers = (fields: object) => form.tiers.map(tier => ({ ...tier, ...fields }))
  // Each entry spoils one thing in a form that is otherwise valid. The video ones bring the whole
  // clip form along, as its `media` is judged only if the kind fits.
  const faults: Partial<ModelForm>[] = [
    ...[{ out: '' }, { in: '1e2' }, { in: '-1' }, { outThinking: 'x' }, { upTo: '0' }].map(bad => ({
      tiers: tiers(bad),
    })),
    ...[{ ctx: '0' }, { read: '101' }, { write: '1001' }, { write: '' }, { kind: 'image' as const }],
    ...[{ res: {} }, { res: { '720p': '0' } }, { durs: '150' }].map(bad => ({
      ...clip,
      media: { ...clip.media, ...bad } as ModelForm['media'],
    })),
  ]
  // Collects the faults that got through, so a failure shows which ones they were.
  expect(faults.filter(fault => isValidModelForm({ ...form, ...fault }))).toEqual([])
})

test('a new model begins with what its upstream tells, else with what its name gives away', () => {
  const listing = { contexts: { told: 131_072 }, media: { clip: { kind: 'video' as const, resolutions: ['768p'] } } }
  // "constructor" is a name that plain objects inherit, so it must not count as something the
  // listing told.
  const forms = ['told', 'Claude-3-haiku', 'constructor', 'clip', 'kling-2-720p'].map(name =>
    newModelForm(name, listing),
  )
  expect(forms).toMatchObject([
    { kind: 'chat', ctx: '131', ctxFrom: 'upstream', write: '100' },
    { ctx: '200', ctxFrom: 'known', write: '125' },
    { kind: 'chat', ctx: '128', ctxFrom: 'guess' },
    { kind: 'video', media: { res: { '768p': '' }, durs: '5, 10', from: 'upstream' } },
    { kind: 'video', media: { ratios: ['16:9', '9:16', '1:1'], from: 'known' } },
  ])
  // Compared exactly, because `toMatchObject` would let a further resolution pass. The "-720p" in
  // the name has to replace the usual list for kling.
  expect(forms[4]?.media.res).toEqual({ '720p': '' })
})

test('videos are offered up to two minutes, smallest and cheapest first', () => {
  expect(offeredDurations('5-30')).toEqual({ durations: [5, 10, 15, 20, 30], durationRange: [5, 30] })
  // 150 is beyond the limit of 120, so only 100 remains as a single duration and the range is cut.
  expect(offeredDurations('100-150')).toEqual({ durations: [100], durationRange: [100, 120] })
  expect(resolutionChoices(['768p', '720p'])).toEqual(['480p', '720p', '768p', '1080p', '4k'])
  expect(mediaPriceList(mediaUserPrice('video', modelFormOf(video).media, 2))).toBe('720P ¥1/秒，1080P ¥1.6/秒')
})
