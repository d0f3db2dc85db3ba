import type { PowerMode } from '../settings/power'
import type { Settings } from '../settings/settings'
import { isOllamaEndpoint, staysHere } from './endpoints'
import { enabledModels, modelNamed } from './model-choice'
import type { ModelCaps, ModelChoice, ProviderEntry } from './providers'

export interface GraphicsCard {
  name: string
  vramMB: number
}

/** What this computer can give to local models, and how fast it draws. */
export interface HardwareInfo {
  gpus: GraphicsCard[]
  /** What a model may use on the graphics card. Null: no card was found. */
  vramMB: number | null
  /** The graphics card uses the main memory. */
  unified: boolean
  ramMB: number
  cpus: number
  compositing: boolean
  tier: 'low' | 'mid' | 'high'
}

/** A model that runs in Ollama. */
export interface LocalModelStatus {
  /** Ollama answers. Without that nothing else is known. */
  reachable: boolean
  loaded: boolean
  loading: boolean
  lastLoadMs?: number
  /** What Ollama says of it, with the window that it runs with. */
  caps?: ModelCaps
  /** That window, in tokens. */
  ctx?: number
  /** Bytes in the graphics card's memory, and in all. */
  vram?: number
  size?: number
  /** When it will be unloaded; absent when it stays. */
  expiresAt?: number
}

/** A model in memory. */
export interface LoadedLocalModel {
  name: string
  /** Bytes in the graphics card's memory, and in all. */
  vram: number
  size: number
  /** When it will be unloaded; absent when it stays. */
  expiresAt?: number
}

/** Models on this computer that can take over small jobs from an online one. */
export function localHelperCandidates(settings: Pick<Settings, 'providers'>): ModelChoice[] {
  return enabledModels(settings).filter(
    ({ provider, model }) =>
      isOllamaEndpoint(provider.baseURL, provider.preset) &&
      !model.caps?.remote &&
      !/embed|bge-|minilm|rerank/i.test(model.id),
  )
}

/** The one to begin with: big enough to read well, small enough to be quick. */
export function pickHelperModel(candidates: ModelChoice[]): ModelChoice | undefined {
  return candidates.find(({ model }) => /(?<![\d.])[789]b\b/i.test(model.id)) ?? candidates[0]
}

/** The one that the user has set to work for a service. Models that run here anyway need no help. */
export function activeHelperModel(
  settings: Pick<Settings, 'providers' | 'local'>,
  provider: Pick<ProviderEntry, 'baseURL' | 'preset'>,
  mode: PowerMode,
): ModelChoice | undefined {
  const { helper } = settings.local
  if (!helper?.on || !helper.model || (mode === 'full' && !helper.full)) return undefined
  if (staysHere(provider)) return undefined
  return modelNamed(localHelperCandidates(settings), helper)
}
