import type { HardwareInfo, LocalModelStatus } from '../local-models'
import type { ProviderEntry } from '../providers'
import { ask, tell } from './row'

/** Models that run on this computer, and the program's own engine for them. */
export const localRequests = {
  localStatus: ask<[model: Pick<ProviderEntry, 'baseURL' | 'preset'> & { model: string }], LocalModelStatus | null>(
    'local:status',
    null,
  ),
  localRefit: ask('local:refit'),
  localWarm: ask('local:warm'),
  localLoaded: ask('local:loaded', null),
  localRelease: ask('local:release'),
  hardware: ask<[], HardwareInfo | null>('hardware:info', null),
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
  onLocalChanged: tell('local:changed'),
  onKilnorChanged: tell('kilnor:changed'),
}
