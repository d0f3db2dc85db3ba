import { settingsDefaults, type VoiceSettings } from '../../../shared/settings/settings'
import type { SttState } from '../../../shared/speech/offline-models'
import { defaultOfflineModel, offlineProviderId } from '../../../shared/speech/speech-service'
import { translate } from '../../../shared/texts/translate'
import { ipcClient } from '../ipc'
import { getStoreState } from '../renderer-store'
import { updateSettings } from '../settings'
import { showToast } from '../toasts'

/** Once in the program's life, as soon as a speech model is installed, spoken words are understood on this computer. */
export async function offerLocalSpeech(): Promise<void> {
  const voice = voiceNow()
  if (voice.offeredLocal || voice.providerId === offlineProviderId) return
  if (await switchToLocalSpeech()) return
  const unsubscribe = ipcClient.onSttChanged(async state => {
    if (isUsable(state) && (await switchToLocalSpeech())) unsubscribe()
  })
}

/** False as long as there is nothing to switch to. */
async function switchToLocalSpeech(): Promise<boolean> {
  const state = await ipcClient.sttState().catch(() => null)
  if (!isUsable(state)) return false
  if (voiceNow().offeredLocal) return true // two models came at almost the same time
  const model = state.models.find(({ id }) => id === defaultOfflineModel) ?? state.models[0]
  if (!model) return false
  updateSettings(settings => ({
    ...settings,
    voice: { ...voiceNow(), providerId: offlineProviderId, model: model.id, offeredLocal: true },
  }))
  showToast(translate('语音输入已改用本机离线识别（{0}）：不用联网，说完马上出字。设置里随时可以换回去。', model.name))
  return true
}

function isUsable(state: SttState | null): state is SttState {
  return state?.engine === true && state.models.length > 0
}

function voiceNow(): VoiceSettings {
  return getStoreState().settings?.voice ?? settingsDefaults.voice
}
