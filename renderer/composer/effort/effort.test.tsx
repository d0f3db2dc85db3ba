/*
 * Checks the effort controls from the arithmetic of the track up to the chip with its open panel.
 * The pure helpers are called directly, the slider is rendered alone with its callbacks recorded,
 * and the test of a rejected setting runs through the real store, so it also covers how panel and
 * settings work together.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { type EffortLevel, effortLevels } from '../../../shared/models/effort'
import { effortProfileFor } from '../../../shared/models/effort-profiles'
import { settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, markEffortRejected, setStoreState } from '../../state'
import { EffortChip } from './EffortChip'
import { EffortSlider } from './EffortSlider'
import { effortDescription } from './effort-description'
import { glowColor } from './glow-color'
import { levelAt, magneticPlace, placeOfLevel, unlitLevelAt } from './slider-places'

// Without this, a slider left by an earlier test would make `getByRole('slider')` find two and
// throw.
afterEach(cleanup)

const lit: EffortLevel[] = ['low', 'medium', 'max']
const width = 268 // stops 50 px apart

test('places on the track belong to the levels that the model has', () => {
  expect(effortLevels.map(level => placeOfLevel(level, width))).toEqual([9, 59, 109, 159, 209, 259])
  // 84 lies halfway between low (59) and medium (109), and 184 halfway between medium and max
  // (259); both ties go to the lower level.
  expect([0, 84, 85, 184, 185].map(place => levelAt(place, lit, width))).toEqual([
    'low',
    'low',
    'medium',
    'medium',
    'max',
  ])
  expect(levelAt(100, [], width)).toBe('none')
  // Beyond the end the place is held at the last stop. At 139, 30 px from medium, nothing pulls;
  // at 115, 6 px away, the stop draws the place to about 112.
  expect(magneticPlace(400, lit, width)).toBe(259)
  expect(magneticPlace(139, lit, width)).toBe(139)
  expect(magneticPlace(115, lit, width)).toBeCloseTo(112.2, 0)
  // 160 is next to high (159), which isn't lit, so it is named; 110 is next to medium, which is
  // lit, so there is nothing to hint at.
  expect(unlitLevelAt(160, lit, width)).toBe('high')
  expect(unlitLevelAt(110, lit, width)).toBeNull()
})

test('the keys walk through the allowed levels and stop at the ends', () => {
  const committed: EffortLevel[] = []
  // Plays the parent's part: `onCommit` changes it and the rerender hands it back, so each key
  // starts from the level chosen before.
  let value: EffortLevel = 'medium'
  const slider = () => (
    <EffortSlider
      value={value}
      lit={lit}
      disabled={false}
      def="low"
      onLive={() => {}}
      onHint={() => {}}
      onCommit={level => {
        committed.push(level)
        value = level
      }}
    />
  )
  const { rerender } = render(slider())
  // ArrowRight goes from medium to max, where ArrowUp and End change nothing; Home goes to low,
  // where ArrowLeft changes nothing, and x is no slider key. That leaves two commits.
  for (const key of ['ArrowRight', 'ArrowUp', 'End', 'Home', 'ArrowLeft', 'x']) {
    fireEvent.keyDown(screen.getByRole('slider'), { key })
    rerender(slider())
  }
  expect(committed).toEqual(['max', 'low'])
  fireEvent.click(screen.getByText('默认'))
  expect(committed).toHaveLength(2) // it is the default already
})

test('a click chooses the level under the pointer, however short it is', () => {
  // The motion skips a measured width of 0, so the track needs a width before its stops have
  // places.
  vi.spyOn(HTMLElement.prototype, 'clientWidth', 'get').mockReturnValue(width)
  HTMLElement.prototype.setPointerCapture = () => {}
  const onCommit = vi.fn()
  const nothing = () => {}
  render(<EffortSlider value="low" lit={lit} disabled={false} onLive={nothing} onHint={nothing} onCommit={onCommit} />)
  // Press and release at the same place count as a click, so the level comes from the pointer
  // (255, nearest to max at 259) and not from the knob, which may hardly have left low.
  fireEvent.pointerDown(screen.getByRole('slider'), { clientX: 255 })
  fireEvent.pointerUp(screen.getByRole('slider'), { clientX: 255 })
  expect(onCommit.mock.calls).toEqual([['max']])
  vi.restoreAllMocks()
})

// The rows cover different ways to state the native value: a named effort, a thinking type, a
// token budget and no limit. The last two are models without a choice, whose text ignores the
// level.
test.each([
  ['gpt-5.2', 'max', '不计时间，全力以赴', 'reasoning_effort · xhigh'],
  ['claude-sonnet-5-5', 'none', '直接回答，最快', 'thinking · between_tools'],
  ['claude-haiku-4-5', 'xhigh', '复杂推理、长代码', '最多约 25k tokens'],
  ['qwen3-max', 'max', '不计时间，全力以赴', '不设上限'],
  ['deepseek-reasoner', 'max', '这个模型每次都会先思考，想多久由它自己决定', undefined],
  ['deepseek-chat', 'none', '这个模型不会深度思考，直接回答', undefined],
] as const)('%s at %s', (model, level, text, native) => {
  const profile = effortProfileFor(model, { baseURL: 'https://service/v1' })
  expect(effortDescription(profile, level, false)).toEqual({ text, ...(native && { native }) })
})

test('a service that refuses the setting is asked again only when the user wants it', async () => {
  fakeBridge()
  const provider = {
    id: 'p',
    name: 'Service',
    preset: 'custom',
    baseURL: 'https://service/v1',
    apiKey: '',
    enabled: true,
    models: [{ id: 'gpt-5.2', enabled: true, vision: true }],
  }
  const settings = { ...settingsDefaults, providers: [provider] }
  // The rejection is stored before rendering, so the chip starts in the rejected state.
  setStoreState(() => ({ settings: markEffortRejected(settings, 'p', 'gpt-5.2'), currentId: null }))
  render(<EffortChip />)
  const chip = screen.getByRole('button')
  expect(chip.textContent).toBe('不思考')
  fireEvent.click(chip)
  await vi.waitFor(() => expect(screen.getByRole('slider').getAttribute('aria-disabled')).toBe('true'))
  // The retry must come before the key: while the rejection stands, the slider is disabled and
  // ignores End.
  act(() => void fireEvent.click(screen.getByText('再试一次')))
  expect(getStoreState().settings?.thinking.rejected).toEqual({})
  fireEvent.keyDown(screen.getByRole('slider'), { key: 'End' })
  expect(getStoreState().settings?.thinking.efforts).toEqual({ 'p|gpt-5.2': 'max' })
  expect(chip.textContent).toBe('极致')
})

test('the second colour of the glow', () => {
  // Grey has no hue or saturation, yet the added lightness must lift all three channels: 128
  // becomes at least 151.
  expect(glowColor([128, 128, 128]).every(channel => channel > 128)).toBe(true)
  // This accent has a hue of about 16°, and 38° less wraps round to about 338°, a red that leans
  // to blue.
  const [red, green, blue] = glowColor([196, 99, 63])
  expect(red > blue && blue > green).toBe(true)
})
