/*
 * Follows the automatic voice test through a series of typed model ids, on a fake clock. It checks
 * that opening the settings starts no test, that typing restarts the wait, and that a known result
 * is shown again without a new call.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { type Settings, settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { setStoreState } from '../../state'
import { VoiceInputSection } from './VoiceInputSection'

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test('a service is tried only after the user has changed the choice and paused, and each choice once', async () => {
  vi.useFakeTimers()
  let saved = ''
  // The answer depends on the model last saved, so the expected texts also prove that the settings
  // were flushed before the test ran.
  const main = fakeBridge({
    setSettings: ({ voice }: Settings) => void (saved = voice.model),
    voiceTest: () => (saved === 'ears' ? { ok: true, text: '你好', ms: 840 } : { ok: false, error: `no ${saved}` }),
  })
  const providers = [{ id: 'p', name: 'Mine', preset: '', baseURL: '', apiKey: '', enabled: true, models: [] }]
  const voice = { providerId: 'p', model: 'first', language: 'auto' } as const
  setStoreState(() => ({ settings: { ...settingsDefaults, providers, voice } }))
  render(<VoiceInputSection sought={false} />)
  // Types a value if there is one, lets the time pass, and returns what the hint then says.
  const after = async (ms: number, value?: string) => {
    if (value) fireEvent.change(screen.getByLabelText('模型'), { target: { value } })
    await act(() => vi.advanceTimersByTimeAsync(ms))
    return document.querySelector('.voice-test')?.textContent
  }
  expect(await after(5000)).toContain('用一段录音试试')
  // 1000 ms is short of the 1200 ms wait, and the next input cancels that timer, so "e" is never
  // tried.
  expect(await after(1000, 'e')).toContain('用一段录音试试')
  expect(await after(1300, 'ear')).toBe('用不了：no ear')
  expect(await after(1300, 'ears')).toBe('能用 · 0.8 秒 听到：「你好」')
  expect(await after(5000, 'ear')).toBe('用不了：no ear')
  // One call for "ear" and one for "ears"; the return to "ear" used the stored result.
  expect(main.callsOf('voiceTest')).toHaveLength(2)
})
