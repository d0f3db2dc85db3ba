/*
 * Checks how power settings turn into the numbers of one turn and then into the limits of a
 * request. The fixtures are one online service, two variants of it at local addresses, and a model
 * whose context may be left out. The first table follows thresholds through `resolvePowerProfile`,
 * the second test the choice of mode, and the last passes a resolved profile on to
 * `powerLimitsOf`.
 */
import { expect, test } from 'vitest'
import type { ModelEntry, ProviderEntry } from '../models/providers'
import { type PowerMode, type PowerProfile, powerLimitsOf, resolvePowerProfile } from './power'

const online: ProviderEntry = {
  id: 'p',
  name: 'Service',
  preset: 'custom',
  baseURL: 'https://api.example.com/v1',
  apiKey: '',
  enabled: true,
  models: [],
}
const ollama = { ...online, preset: 'ollama', baseURL: 'http://localhost:11434/v1' }
/**
 * A loopback address alone doesn't make a service local: the mode test expects this one to get the
 * online default.
 */
const kilnor = { ...online, preset: 'kilnor', baseURL: 'http://127.0.0.1:8080/v1' }

const modelOf = (context?: number): ModelEntry => ({ id: 'some-model', enabled: true, vision: true, context })

/**
 * Both modes get the same own values, so a case needn't repeat them per mode.
 */
function settingsOf(mode: PowerMode, custom: Partial<PowerProfile> = {}, local: PowerMode = 'save') {
  return { power: { mode, local, custom: { save: custom, full: custom } } }
}

// 32,768 tokens: 80 % is 26,214, rounded to 26,000; 35 % gives 11,000 for folding. Without a
// context the window is a guess, so `historyCap` is simply twice `compactAt`.
test.each<[PowerMode, number | undefined, Partial<PowerProfile>, object]>([
  ['full', 200_000, {}, { compactAt: 160_000, foldAt: 80_000, historyCap: 170_000 }],
  ['full', 32_768, {}, { compactAt: 26_000, foldAt: 11_000, historyCap: 28_000 }],
  ['save', 32_768, {}, { compactAt: 26_000, foldAt: 11_000, historyCap: 28_000 }],
  ['full', undefined, {}, { compactAt: 102_000, foldAt: 51_000, historyCap: 204_000 }],
  ['save', 8192, {}, { compactAt: 7000, foldAt: 3000, historyCap: 7000 }],
  ['save', 4096, {}, { compactAt: 4000 }],
  ['save', undefined, { compactAt: 2000 }, { compactAt: 4000 }],
  ['full', undefined, { see: 0, check: 3, agents: 400, steps: 0 }, { see: false, check: 0, agents: 100, steps: 1 }],
])('%s mode with a window of %s and own values %j', (mode, context, custom, expected) => {
  expect(resolvePowerProfile(settingsOf(mode, custom), undefined, online, modelOf(context))).toMatchObject(expected)
})

test('the mode is the conversation’s own, else the default for its kind of service', () => {
  const settings = settingsOf('full', {}, 'save')
  const modeFor = (provider: ProviderEntry, own?: PowerMode) =>
    resolvePowerProfile(settings, own, provider, undefined).mode
  expect([modeFor(online), modeFor(ollama), modeFor(kilnor), modeFor(ollama, 'full'), modeFor(online, 'save')]).toEqual(
    ['full', 'save', 'full', 'full', 'save'],
  )
})

test('a request is allowed only what its model and service can take', () => {
  const limitsFor = (provider: ProviderEntry, model: ModelEntry, enabled = true) => {
    // The mode is passed as the conversation's own, because the local service would otherwise fall
    // back to "save".
    const power = resolvePowerProfile(settingsOf('full'), 'full', provider, model)
    const { see, check, agents, computer, sure } = powerLimitsOf(power, { computer: { enabled } }, provider, model)
    return { see, check, agents, computer, sure }
  }
  const all = { see: true, check: 2, agents: 20, computer: true, sure: undefined }
  // Agents stay out of this, since they need a chat model but not vision.
  const blind = { see: undefined, check: undefined, computer: undefined }
  expect(limitsFor(online, modelOf())).toEqual(all)
  expect(limitsFor(online, modelOf(64_000), false)).toEqual({ ...all, computer: undefined, sure: true })
  expect(limitsFor(online, { ...modelOf(), vision: false })).toEqual({ ...all, ...blind })
  expect(limitsFor(ollama, modelOf())).toEqual({ ...all, agents: undefined })
  expect(limitsFor(online, { ...modelOf(), id: 'gpt-image-1' })).toEqual({ ...all, ...blind, agents: undefined })
})
