import { isOllamaEndpoint } from '../../../shared/models/endpoints'
import type { LocalModelStatus } from '../../../shared/models/local-models'
import { enabledModels } from '../../../shared/models/model-choice'
import { withCaps } from '../../../shared/models/model-facts'
import type { ModelChoice, ProviderEntry } from '../../../shared/models/providers'
import { ipcClient } from '../ipc'
import type { RendererState } from '../renderer-state'
import { getStoreState, setStoreState } from '../renderer-store'
import { patchModel } from './edit-providers'

/** Models that run in Ollama: what is known of them, and loading them before they are asked. */

export function isLocalProvider({ baseURL, preset }: Pick<ProviderEntry, 'baseURL' | 'preset'>): boolean {
  return isOllamaEndpoint(baseURL, preset)
}

/** What is known of a local model. Null while nobody has asked yet; undefined for models that run elsewhere. */
export function cachedLocalStatus(
  choice: ModelChoice,
  { localModels }: Pick<RendererState, 'localModels'> = getStoreState(),
): LocalModelStatus | null | undefined {
  return isLocalProvider(choice.provider) ? (localModels[keyOf(choice)] ?? null) : undefined
}

/** A model is asked about once at a time. */
const questions = new Map<string, Promise<LocalModelStatus | null>>()

export async function fetchLocalStatus(choice: ModelChoice): Promise<LocalModelStatus | null> {
  if (!isLocalProvider(choice.provider)) return null
  const key = keyOf(choice)
  const asked = questions.get(key) ?? askStatus(choice).finally(() => questions.delete(key))
  questions.set(key, asked)
  return asked
}

async function askStatus(choice: ModelChoice): Promise<LocalModelStatus | null> {
  const status = await ipcClient.localStatus(modelOf(choice)).catch(() => null) // what was known stays
  if (!status) return null
  keepStatus(choice, { ...status, loading: !status.loaded && (status.loading || warming.has(keyOf(choice))) })
  learnCaps(choice, status)
  return status
}

/**
 * Asks again on the news that a model was loaded, unloaded or changed. Models that nobody has asked about stay unasked.
 */
export function refreshLocalStatus(model: string): void {
  const { settings, localModels } = getStoreState()
  for (const choice of settings ? enabledModels(settings) : []) {
    const meant = [choice.model.id, `${choice.model.id}:latest`].includes(model)
    if (meant && keyOf(choice) in localModels) void fetchLocalStatus(choice)
  }
}

const warming = new Set<string>()
const lastTries = new Map<string, number>()

/** Loads the model if the user wants that and it isn't loaded, at most once within the pause. */
export async function warmLocalModel(choice: ModelChoice, pause = 20_000): Promise<void> {
  const key = keyOf(choice)
  const wanted = getStoreState().settings?.local.preload !== false && isLocalProvider(choice.provider)
  if (!wanted || warming.has(key) || Date.now() - (lastTries.get(key) ?? 0) < pause) return
  lastTries.set(key, Date.now())
  const status = await fetchLocalStatus(choice)
  if (!status?.reachable || status.loaded || status.loading) return
  warming.add(key)
  keepStatus(choice, { ...status, loading: true })
  await ipcClient.localWarm(modelOf(choice)).catch(() => {}) // the message to come will say why
  warming.delete(key)
  await fetchLocalStatus(choice)
}

function keepStatus(choice: ModelChoice, status: LocalModelStatus): void {
  setStoreState(({ localModels }) => ({ localModels: { ...localModels, [keyOf(choice)]: status } }))
}

/** The window that the model runs with and what it can do are known best by Ollama. */
function learnCaps({ provider, model }: ModelChoice, { caps }: LocalModelStatus): void {
  const entry = getStoreState()
    .settings?.providers.find(({ id, baseURL }) => id === provider.id && baseURL === provider.baseURL)
    ?.models.find(({ id }) => id === model.id)
  const told = entry && withCaps(entry, caps)
  if (told && JSON.stringify(told) !== JSON.stringify(entry)) patchModel(provider.id, model.id, told)
}

const keyOf = ({ provider, model }: ModelChoice) => `${provider.baseURL}|${model.id}`

const modelOf = ({ provider: { baseURL, preset }, model }: ModelChoice) => ({ baseURL, preset, model: model.id })
