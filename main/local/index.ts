import { join } from 'node:path'
import { localModelRequests, localNews } from '../../shared/channels/local'
import { isOllamaEndpoint } from '../../shared/endpoints'
import type { HardwareInfo } from '../../shared/local-models'
import { answerRequests, log, type Program, tellPages } from '../shell'
import { detectHardware } from './hardware'
import { LocalModels } from './models'
import { Ollama } from './ollama'

export { LocalModels } from './models'
export type { OllamaModelInfo } from './ollama'
export { type OllamaOptions, ollamaChatOnce, streamOllamaChat } from './ollama-chat'

/** Models on this computer. What this returns is for the chat engine. */
export function setup({ platform, settings, dataDir }: Program): LocalModels {
  let hardware: Promise<HardwareInfo> | undefined
  const hardwareOnce = () => {
    hardware ??= detectHardware(() => platform.app.gpu()).then(found => {
      log('hardware:', found)
      return found
    })
    return hardware
  }
  const ollama = new Ollama(platform.net.fetch)
  const models = new LocalModels({
    ollama,
    hardware: hardwareOnce,
    chosenContext: () => settings.current.local.ctx ?? 0,
    timesFile: join(dataDir, 'cache/local-load-times.json'),
    changed: model => tellPages(platform.channels, localNews.onLocalChanged, { model }),
  })

  answerRequests(platform.channels, localModelRequests, {
    hardware: hardwareOnce,
    localRefit: () => {
      models.forgetFittedContexts()
      return true
    },
    localStatus: async (_, { baseURL, preset, model }) => {
      const origin = ollamaOrigin(baseURL, preset)
      return origin && model ? models.status(origin, model) : null
    },
    localWarm: async (_, { baseURL, preset, model }) => {
      const origin = ollamaOrigin(baseURL, preset)
      return origin !== null && model !== '' && models.warm(origin, model, settings.current.local.keepAlive)
    },
    localLoaded: async (_, { baseURL, preset }) => {
      const origin = ollamaOrigin(baseURL, preset)
      return origin ? ollama.loadedModels(origin).catch(() => null) : null
    },
    localRelease: async (_, { baseURL, preset, model }) => {
      const origin = ollamaOrigin(baseURL, preset)
      return origin !== null && model !== '' && models.release(origin, model)
    },
  })
  return models
}

/** Where an Ollama answers in its own language: its address without a path. Null for all other services. */
export function ollamaOrigin(baseURL: string, preset: string | undefined): string | null {
  return isOllamaEndpoint(baseURL, preset) && URL.canParse(baseURL) ? new URL(baseURL).origin : null
}
