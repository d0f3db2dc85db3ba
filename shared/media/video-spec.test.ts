/*
 * Runs the path from a model entry to its choosable settings, and from typed words to values that
 * those settings allow. The specs come from the real interface tables, so a change of limits there
 * can change the results expected here.
 */
import { expect, test } from 'vitest'
import type { GenParamKey } from '../chat/generation'
import type { ModelEntry } from '../models/providers'
import { coerceGenParam, parseDurations, videoSpecFor } from './video-spec'
import { isPlainAgreement, parseVideoSettingsText } from './video-wishes'

const specOf = (model: Partial<ModelEntry>, baseURL = 'https://relay.test') => {
  const provider = { id: 'p', name: '', preset: 'custom', baseURL, apiKey: '', enabled: true, models: [] }
  return videoSpecFor({ provider, model: { id: 'video-1', enabled: true, vision: false, ...model } })
}
/**
 * "video-1" fits no named family, so this is the last one of "ark": lengths 5 and 10 to choose
 * from, and a range of 2 to 15.
 */
const ark = specOf({ api: 'ark' }) ?? { params: [], fixed: {}, adaptive: false }

test.each([
  ['2-15秒', { durations: [5, 10, 15], durationRange: [2, 15] }],
  ['5sec，10', { durations: [5, 10] }],
  ['1-3', { durations: [1, 3], durationRange: [1, 3] }],
  ['0-5', { durations: [5], durationRange: [1, 5] }],
  ['abc 0', undefined],
])('lengths typed as "%s"', (text, expected) => {
  expect(parseDurations(text)).toEqual(expected)
})

// Each setting narrows differently: the only ratio is "adaptive", which leaves no option but sets
// the flag; the only resolution becomes fixed; the usual length 5 is not listed, so the first one,
// 4, is the default.
test('a model narrows what its service offers', () => {
  const caps = { ratios: ['adaptive'], resolutions: ['1080'], durations: [4, 6, 8] }
  expect(specOf({ api: 'ark', caps })).toEqual({
    adaptive: true,
    fixed: { resolution: '1080p' },
    params: [{ key: 'duration', options: ['4', '6', '8'], default: '4' }],
  })
})

test('a template takes what it has a place for', () => {
  const template = { url: 'https://a.test/{{prompt}}', body: '{"s":"{{ SIZE }}"}' }
  expect(specOf({ api: 'custom', template })?.params.map(({ key }) => key)).toEqual(['resolution', 'ratio'])
})

// 6 lies as far from 4 as from 8, and the earlier option wins. 20 is outside the range of 2 to 15,
// so it becomes the nearest option, 10, and not the end of the range.
test.each<[string, GenParamKey, string, string | undefined]>([
  ['openai', 'duration', '6', '4'],
  ['openai', 'duration', '11', '12'],
  ['ark', 'duration', '7', '7'],
  ['ark', 'duration', '20', '10'],
  ['ark', 'resolution', '1080', '1080p'],
  ['ark', 'ratio', '2:1', undefined],
])('%s: %s "%s" becomes %s', (api, key, value, expected) => {
  const param = specOf({ api: api as 'ark' })?.params.find(one => one.key === key)
  expect(param && coerceGenParam(param, value)).toBe(expected)
})

// "一百二十秒" stays whole, as numerals are read only up to 99 and its tail must not pass for 20. "5:4"
// is no ratio that the patterns know, so it stays in the text.
test.each([
  ['一只猫在跳舞，1080p 竖屏 10 秒', { resolution: '1080p', ratio: '9:16', duration: '10' }, '一只猫在跳舞'],
  ['4K 横屏 八秒', { resolution: '1080p', ratio: '16:9', duration: '8' }, ''],
  ['一只猫，十二秒', { duration: '12' }, '一只猫'],
  ['一只猫，十八秒', { duration: '10' }, '一只猫'],
  ['一百二十秒', {}, '一百二十秒'],
  ['超高清', { resolution: '1080p' }, ''],
  ['a cat, 3.5s, 5:4', { duration: '4' }, 'a cat, 5:4'],
  ['好的，10秒', { duration: '10' }, '好的'],
  ['just a cat', {}, 'just a cat'],
])('"%s" names settings', (text, values, rest) => {
  expect(parseVideoSettingsText(text, ark)).toEqual({ values, rest })
})

test.each([
  ['好的，就这样吧。', true],
  ['OK, please!', true],
  ['好的，换成狗', false],
])('"%s" only agrees: %s', (text, expected) => {
  expect(isPlainAgreement(text)).toBe(expected)
})
