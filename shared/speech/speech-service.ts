/** Who turns speech into text. Main process and pages decide it alike. */
import { anyOf } from '../basics/any-of'
import { type MediaService, mediaServiceAt } from '../media/media-services'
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

interface KnownService {
  /** What it is asked for unless the user says otherwise. */
  model?: string
  /** Models that it has switched off, or is about to: `model` takes their place. */
  ended?: RegExp
  /** Its models that only listen are asked by chat all the same. */
  byChat?: true
  /** Seconds that it takes at once. */
  longest?: number
}

const knownServices: Partial<Record<MediaService, KnownService>> = {
  openai: { model: 'gpt-transcribe', ended: /^(whisper|gpt-4o)-/ },
  siliconflow: { model: 'FunAudioLLM/SenseVoiceSmall' },
  groq: { model: 'whisper-large-v3-turbo' },
  dashscope: { byChat: true, longest: 230 },
  zhipu: { longest: 30 },
}

export function knownSpeechService(baseURL: string): KnownService {
  const service = mediaServiceAt(baseURL)
  return (service && knownServices[service]) ?? {}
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
  const model = named && (inPlaceOf(voice.model.trim(), named) || asrModelsOf(named)[0] || defaultAsrModel(named))
  if (named && model) return { local: false, provider: named, model, auto: false }

  for (const modelOf of [listedModel, defaultAsrModel]) {
    for (const provider of enabled) {
      const found = modelOf(provider)
      if (found) return { local: false, provider, model: found, auto: true }
    }
  }
  return null
}

/** What a known service offers, whether the user has listed it or not. */
export function defaultAsrModel({ baseURL }: ProviderEntry): string | undefined {
  return knownSpeechService(baseURL).model
}

/** The listed models that only listen. */
export function asrModelsOf(provider: ProviderEntry): string[] {
  return [...new Set(listeningModels(provider).map(({ id }) => inPlaceOf(id, provider)))]
}

function listedModel(provider: ProviderEntry): string | undefined {
  const models = listeningModels(provider)
  const id = (models.find(({ enabled }) => enabled) ?? models[0])?.id
  return id && inPlaceOf(id, provider)
}

function listeningModels({ models }: ProviderEntry): ProviderEntry['models'] {
  return models.filter(({ id }) => asrModelPattern.test(id))
}

function inPlaceOf(id: string, { baseURL }: ProviderEntry): string {
  const { ended, model = id } = knownSpeechService(baseURL)
  return ended?.test(id) ? model : id
}
