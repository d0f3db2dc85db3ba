/** Who turns speech into text. Main process and pages decide it alike. */
import { anyOf } from '../basics/any-of'
import type { ProviderEntry } from '../models/providers'
import type { Settings } from '../settings/settings'

/** `voice.providerId` of the offline recogniser. */
export const offlineProviderId = 'local'
export const defaultOfflineModel = 'sense-voice'

export type SpeechServiceChoice =
  /** Whether that model is installed is another question. */
  | { local: true; provider: null; model: string; auto: false }
  /** `auto`: the user has not named this service. */
  | { local: false; provider: ProviderEntry; model: string; auto: boolean }

/** Names of models that do nothing but turn speech into text. */
export const asrModelPattern = anyOf(
  /whisper|transcri|sensevoice|paraformer|funasr/,
  /\basr\b|-asr|asr-|speech-to-text|\bstt\b/,
)

const knownServices: [host: RegExp, model: string][] = [
  [/(^|\.)openai\.com$/, 'gpt-4o-mini-transcribe'],
  [/siliconflow\.(cn|com)$/, 'FunAudioLLM/SenseVoiceSmall'],
  [/(^|\.)groq\.com$/, 'whisper-large-v3-turbo'],
]

/** What a known service offers, whether the user has listed it or not. */
export function defaultAsrModel(baseURL: string): string | undefined {
  const host = URL.canParse(baseURL) ? new URL(baseURL).hostname : ''
  return knownServices.find(([known]) => known.test(host))?.[1]
}

/** Never picks the offline recogniser by itself. */
export function pickSpeechService({
  voice,
  providers,
}: Pick<Settings, 'voice' | 'providers'>): SpeechServiceChoice | null {
  if (voice.providerId === offlineProviderId) {
    return { local: true, provider: null, model: voice.model || defaultOfflineModel, auto: false }
  }
  const enabled = providers.filter(provider => provider.enabled)
  const named = enabled.find(({ id }) => id === voice.providerId)
  const model = named && (voice.model.trim() || asrModelsOf(named)[0]?.id || defaultAsrModel(named.baseURL))
  if (named && model) return { local: false, provider: named, model, auto: false }

  for (const modelOf of [listedModel, (provider: ProviderEntry) => defaultAsrModel(provider.baseURL)]) {
    for (const provider of enabled) {
      const found = modelOf(provider)
      if (found) return { local: false, provider, model: found, auto: true }
    }
  }
  return null
}

export function asrModelsOf({ models }: ProviderEntry): ProviderEntry['models'] {
  return models.filter(({ id }) => asrModelPattern.test(id))
}

function listedModel(provider: ProviderEntry): string | undefined {
  const models = asrModelsOf(provider)
  return (models.find(({ enabled }) => enabled) ?? models[0])?.id
}
