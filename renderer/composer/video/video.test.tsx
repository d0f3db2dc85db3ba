/*
 * Checks how video lengths are placed on a track and how the parameter chips save and price a
 * choice. The first test calls the track functions directly with plain specs. The second renders
 * the chips over a fake bridge and a filled store, clicks through them, and reads the result back
 * from both the screen and the store.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { VideoSpecParam } from '../../../shared/chat/generation'
import type { ModelEntry, ProviderEntry } from '../../../shared/models/providers'
import { type Settings, settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../../state'
import { durationTrack, settledDuration, shareOnTrack, steppedDuration } from './duration-track'
import { VideoParamChips } from './VideoParamChips'

afterEach(cleanup)

const lengths = (more: Partial<VideoSpecParam>): VideoSpecParam => ({
  key: 'duration',
  options: ['4', '8', '12'],
  default: '4',
  ...more,
})

test('a list of lengths, a range, and a range that nobody knows the end of', () => {
  const list = lengths({})
  expect(durationTrack(list)).toEqual({ start: 4, end: 12, ticks: [4, 8, 12] })
  // The nearest offered length wins, and a tie goes to the shorter: 10 is as far from 8 as from 12
  // and gives 8.
  expect([9.9, 10, 11].map(wish => settledDuration(list, wish))).toEqual([8, 8, 12])
  expect([steppedDuration(list, 8, 1), steppedDuration(list, 12, 1)]).toEqual([12, 12])

  const range = lengths({ range: [2, 15] })
  // The end of a range need not be a tick: 15 can be reached, though the ticks stop at 14.
  expect(durationTrack(range).ticks).toEqual([2, 4, 6, 8, 10, 12, 14])
  expect([steppedDuration(range, 15, 1), steppedDuration(range, 3, -1)]).toEqual([15, 2])

  const loose = lengths({ range: [1, 60], loose: true })
  // With a loose range the track ends at 30, not 60. A wish of 45 is still kept as it is, and its
  // share of the track is capped at 1.
  expect(durationTrack(loose)).toEqual({ start: 0, end: 30, ticks: [0, 5, 10, 15, 20, 25, 30] })
  expect(settledDuration(loose, 45)).toBe(45)
  expect(shareOnTrack(durationTrack(loose), 45)).toBe(1)
})

test('what is chosen for a model is kept for it, and priced', () => {
  fakeBridge()
  const model: ModelEntry = {
    id: 'some-video',
    enabled: true,
    vision: false,
    caps: { video: true, ratios: ['16:9'], resolutions: ['720p', '1080p'], durations: [5, 10] },
    mediaPrice: { per: 'second', byResolution: { '720p': 0.5, '1080p': 0.8 } },
  }
  const provider: ProviderEntry = {
    id: 'p',
    name: '',
    preset: 'custom',
    baseURL: 'http://p/v1',
    apiKey: '',
    enabled: true,
    models: [model],
  }
  // This model offers neither 4k nor a count of 7. The chips show 720P and 4 instead, so the price
  // is 0.5 × 5 s × 4 = 10.
  const choices: Settings['media']['choices'] = { 'p|some-video': { resolution: '4k', count: 7 } }
  setStoreState(() => ({ settings: { ...settingsDefaults, media: { ...settingsDefaults.media, choices } } }))
  render(<VideoParamChips choice={{ provider, model }} />)
  const [look, length] = screen.getAllByRole('button')
  expect(look?.textContent).toBe('16:9720P4')
  expect(screen.getByText('¥10')).toBeTruthy()

  fireEvent.click(look as Element)
  expect(screen.getByText('固定 16:9')).toBeTruthy()
  fireEvent.click(screen.getByText('1080P'))
  fireEvent.click(screen.getByText('2'))
  fireEvent.click(length as Element)
  // Typed text may carry a unit. The 9 in it settles on 10, the nearer of the two durations, and
  // the price becomes 0.8 × 10 s × 2 = 16.
  fireEvent.change(screen.getByLabelText('秒数'), { target: { value: '9 s' } })
  fireEvent.blur(screen.getByLabelText('秒数'))
  expect(getStoreState().settings?.media.choices).toEqual({
    'p|some-video': { resolution: '1080p', count: 2, duration: '10' },
  })
  expect(screen.getByText('¥16')).toBeTruthy()
})
