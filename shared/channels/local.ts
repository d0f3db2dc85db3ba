import type { HardwareInfo, LoadedLocalModel, LocalModelStatus } from '../models/local-models'
import type { ProviderEntry } from '../providers'
import { ask, tell } from './row'

type LocalService = Pick<ProviderEntry, 'baseURL' | 'preset'>
type LocalModel = LocalService & { model: string }

/** Models that run in Ollama. For any other service the answers are null or false. */
export const localModelRequests = {
  localStatus: ask<[model: LocalModel], LocalModelStatus | null>('local:status', null),
  /** To be called after the context length was set. */
  localRefit: ask<[], boolean>('local:refit'),
  /** Answers when the model is loaded. */
  localWarm: ask<[model: LocalModel], boolean>('local:warm'),
  localLoaded: ask<[service: LocalService], LoadedLocalModel[] | null>('local:loaded', null),
  localRelease: ask<[model: LocalModel], boolean>('local:release'),
  hardware: ask<[], HardwareInfo | null>('hardware:info', null),
}

/** The program's own engine. */
export const kilnorRequests = {
  kilnorState: ask('kilnor:state', null),
  kilnorCheck: ask('kilnor:check'),
  kilnorInstall: ask('kilnor:install'),
  kilnorUpdate: ask('kilnor:update'),
  kilnorCancel: ask('kilnor:cancel'),
  kilnorStart: ask('kilnor:start'),
  kilnorStop: ask('kilnor:stop'),
  kilnorLoad: ask('kilnor:load'),
  kilnorUnload: ask('kilnor:unload'),
  kilnorReveal: ask('kilnor:reveal'),
  kilnorForget: ask('kilnor:forget'),
  kilnorPick: ask('kilnor:pick'),
  kilnorDrop: ask('kilnor:drop'),
}

export const localNews = {
  onLocalChanged: tell<{ model: string }>('local:changed'),
  onKilnorChanged: tell('kilnor:changed'),
}
