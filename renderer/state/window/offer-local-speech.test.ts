/*
 * Plays a speech model's arrival through a fake main process and checks that the switch to local
 * recognition happens once, and never again after the user has turned back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { settingsDefaults } from '../../../shared/settings/settings'
import type { SttState } from '../../../shared/speech/offline-models'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../renderer-store'
import { offerLocalSpeech } from './offer-local-speech'

const small = { id: 'small', name: 'Small' }
const best = { id: 'sense-voice', name: 'SenseVoice Small' }

beforeEach(() => {
  vi.useFakeTimers()
  setStoreState(() => ({ settings: settingsDefaults, toasts: [] }))
})
afterEach(() => void vi.useRealTimers())

test('once a speech model is there, it is used, and that is said once', async () => {
  let state: SttState | null = null
  const main = fakeBridge({ sttState: () => state })
  // The news is told twice in a row, so two handlers run at almost the same time. The second must
  // find offeredLocal set and leave without another toast.
  const tell = async (models: object[]) => {
    const news = { engine: true, models } as SttState
    state = news
    main.tell('onSttChanged', news)
    main.tell('onSttChanged', news)
    await vi.advanceTimersByTimeAsync(0)
  }
  await offerLocalSpeech()
  await tell([]) // still downloading
  expect(getStoreState().settings?.voice).toEqual(settingsDefaults.voice)

  // The preferred model comes second in the list, which shows that it is searched for and not just
  // the first one taken.
  await tell([small, best])
  const chosen = { providerId: 'local', model: 'sense-voice', offeredLocal: true }
  expect(getStoreState().settings?.voice).toMatchObject(chosen)
  expect(getStoreState().toasts.map(toast => toast.again)).toEqual([undefined])

  const settings = { ...settingsDefaults, voice: { ...settingsDefaults.voice, offeredLocal: true } }
  setStoreState(() => ({ settings })) // the user has gone back to a service
  await tell([small])
  await offerLocalSpeech()
  // The very same object means that no settings were written at all, neither by the news nor by
  // the new call.
  expect(getStoreState().settings).toBe(settings)
})
