import type { KilnorCheckResult, KilnorFamily, KilnorInstallOptions, KilnorState } from '../models/kilnor'
import type { HardwareInfo, LoadedLocalModel, LocalModelStatus } from '../models/local-models'
import type { ProviderEntry } from '../models/providers'
import { ask, tell } from './row'

type LocalService = Pick<ProviderEntry, 'baseURL' | 'preset'>
type LocalModel = LocalService & { model: string }

/** Models that run in Ollama. For any other service the answers are null or false. */
export const localModelRequests = {
  localStatus: ask<[model: LocalModel], LocalModelStatus | null>('local:status'),
  /** To be called after the context length was set. */
  localRefit: ask<[], boolean>('local:refit'),
  /** Answers when the model is loaded. */
  localWarm: ask<[model: LocalModel], boolean>('local:warm'),
  localLoaded: ask<[service: LocalService], LoadedLocalModel[] | null>('local:loaded'),
  localRelease: ask<[model: LocalModel], boolean>('local:release'),
  hardware: ask<[], HardwareInfo>('hardware:info'),
}

/** The program's own engine. */
export const kilnorRequests = {
  kilnorState: ask<[], KilnorState>('kilnor:state'),
  /** Without a folder: the one that an install would take. */
  kilnorCheck: ask<[root?: string], KilnorCheckResult>('kilnor:check'),
  /** Install and update answer at once. The job is part of the state. */
  kilnorInstall: ask<[options: KilnorInstallOptions], boolean>('kilnor:install'),
  kilnorUpdate: ask<[], boolean>('kilnor:update'),
  kilnorCancel: ask<[], boolean>('kilnor:cancel'),
  kilnorStart: ask<[], boolean>('kilnor:start'),
  kilnorStop: ask<[], boolean>('kilnor:stop'),
  /** Answers when the model is loaded, or false: the state then tells why. */
  kilnorLoad: ask<[], boolean>('kilnor:load'),
  kilnorUnload: ask<[], boolean>('kilnor:unload'),
  /** Answers why it could not be opened, or an empty text. */
  kilnorReveal: ask<[what: 'log' | 'setup-log' | 'folder'], string>('kilnor:reveal'),
  /** The engine's files stay. */
  kilnorForget: ask<[], boolean>('kilnor:forget'),
  kilnorPick: ask<[start?: string], string | null>('kilnor:pick'),
  /** Deletes the files of a size that is not in use. */
  kilnorDrop: ask<[model: string, family: KilnorFamily], boolean>('kilnor:drop'),
}

export const localNews = {
  onLocalChanged: tell<{ model: string }>('local:changed'),
  onKilnorChanged: tell<KilnorState>('kilnor:changed'),
}
