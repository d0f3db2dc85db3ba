import { type KilnorInstallOptions, kilnorSourceOf } from '../../../../shared/models/kilnor'
import { getStoreState, ipcClient, patchSettings, showFailure } from '../../../state'

/**
 * Installs from the source that is chosen now, also when an install goes on: another one may be why it is tried again.
 */
export function startInstall(options: Omit<KilnorInstallOptions, 'source'>): void {
  patchSettings('kilnor', { root: options.root })
  const source = kilnorSourceOf(getStoreState().settings?.kilnor?.source)
  ipcClient.kilnorInstall({ ...options, source }).catch(showFailure)
}

export function reveal(what: Parameters<typeof ipcClient.kilnorReveal>[0]): void {
  ipcClient.kilnorReveal(what).then(failure => failure && showFailure(failure), showFailure)
}
