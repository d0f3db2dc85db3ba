/*
 * Joins the two local engines, Ollama and Kilnor, to the program. Setup builds both managers,
 * answers the pages' requests about local models, and returns the functions through which the chat
 * engine uses them. Both managers share one hardware measurement, and each holds a callback that
 * frees the other's memory before it loads a model. Settings are read at the time of each call, so
 * a change takes effect without another setup.
 */
import { join } from 'node:path'
import { localModelRequests, localNews } from '../../shared/channels/local'
import { ollamaOrigin } from '../../shared/models/endpoints'
import { kilnorPresetId } from '../../shared/models/kilnor'
import type { HardwareInfo } from '../../shared/models/local-models'
import { isMediaModel } from '../../shared/models/model-kinds'
import { authHeaders, type LocalModels as ChatModels } from '../models'
import { answerRequests, log, type Program, tellPages } from '../shell'
import { detectHardware } from './hardware'
import { setUpKilnor } from './kilnor/setup'
import { LoadWatch } from './ollama/load-watch'
import { LocalModels } from './ollama/models'
import { type Fetch, Ollama } from './ollama/ollama'
import { ollamaChatOnce, streamOllamaChat } from './ollama/ollama-chat'

/** Models on this computer. What this returns is for the chat engine. */
export function setup(program: Program): ChatModels {
  const { platform, settings, dataDir } = program
  let hardware: Promise<HardwareInfo> | undefined
  const hardwareOnce = () => {
    // The promise is kept rather than its result, so callers that arrive during the measurement
    // share it instead of starting a second one.
    hardware ??= detectHardware(() => platform.app.gpu()).then(found => {
      log('hardware:', found)
      return found
    })
    return hardware
  }
  /** Ollama itself wants no key, but a proxy that stands before one does. */
  const fetch: Fetch = (url, o) => {
    const service = settings.current.providers.find(({ baseURL, preset }) =>
      url.startsWith(`${ollamaOrigin(baseURL, preset)}/`),
    )
    // Headers given by the caller come last and win over the service's key.
    return platform.net.fetch(url, { ...o, headers: { ...(service && authHeaders(service)), ...o?.headers } })
  }
  const ollama = new Ollama(fetch)
  const models = new LocalModels({
    ollama,
    hardware: hardwareOnce,
    chosenContext: () => settings.current.local.ctx ?? 0,
    timesFile: join(dataDir, 'cache/local-load-times.json'),
    // kilnor is declared further down, so this may run only after setup has got that far; calling
    // it while LocalModels is being constructed would throw.
    makeRoom: () => kilnor.model.makeRoom(),
    changed: model => tellPages(platform.channels, localNews.onLocalChanged, { model }),
  })

  // The graphics card holds the models of one of the two, so each lets go before the other loads.
  const kilnor = setUpKilnor(program, {
    hardware: hardwareOnce,
    makeRoom: () => models.releaseAll(settings.current.providers),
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
      // False also covers an address that is not Ollama's and a request that names no model;
      // warming is not tried then.
      return origin !== null && model !== '' && models.warm(origin, model, settings.current.local.keepAlive)
    },
    localLoaded: async (_, { baseURL, preset }) => {
      const origin = ollamaOrigin(baseURL, preset)
      // A failed query gives null, the same answer as for a service that is not Ollama.
      return origin ? ollama.loadedModels(origin).catch(() => null) : null
    },
    localRelease: async (_, { baseURL, preset, model }) => {
      const origin = ollamaOrigin(baseURL, preset)
      return origin !== null && model !== '' && models.release(origin, model)
    },
  })

  return {
    ensureKilnorModel: options => kilnor.model.ensure(options),
    isKilnorReady: () => kilnor.model.isReady(),
    kilnorRequestFields: () => kilnor.requestFields(),
    makeRoomForOllama: (origin, model) => models.makeRoomFor(origin, model),
    ollamaCaps: (origin, model) => models.capsOf(origin, model),
    fitLocalContext: (origin, model) => models.fitLocalContext(origin, model),
    // The options are adjusted to the model first, which may take a while, so the stream starts
    // only after that. The fetch passed along is the one above that adds the key.
    streamOllamaChat: async (call, options) =>
      streamOllamaChat({ ...call, fetch }, await models.sized(options, call.request.model)),
    askOllama: async (request, options) => ollamaChatOnce(fetch, request, await models.sized(options, request.model)),
    // Nobody waits for the warming; the chat goes on at once.
    warm: (origin, model) => void models.warm(origin, model, settings.current.local.keepAlive),
    keepKilnorFor: ({ preset }, work) => (preset === kilnorPresetId ? kilnor.model.keepFor(work) : work),
    watchLoad: ({ baseURL, preset, model }, emit) => {
      // Media models get no watch, even when their service has an Ollama origin.
      const origin = isMediaModel(model) ? null : ollamaOrigin(baseURL, preset)
      return origin ? new LoadWatch(models, origin, model, emit) : null
    },
    keepLoaded: ({ baseURL, preset, model }) => {
      const origin = isMediaModel(model) ? null : ollamaOrigin(baseURL, preset)
      const { keepAlive } = settings.current.local
      // Five minutes are what Ollama does by itself.
      if (origin && keepAlive !== '5m') void models.keepLoaded(origin, model, keepAlive)
    },
  }
}
