import { type KilnorInstallOptions, kilnorSourceOf } from '../../../../shared/kilnor'
import type { KilnorSettings } from '../../../../shared/settings'
import { cleanIpcError, getStoreState, ipcClient, showToast, updateSettings } from '../../../state'

export function changeKilnorSettings(fields: KilnorSettings): void {
  updateSettings(settings => ({ ...settings, kilnor: { ...settings.kilnor, ...fields } }))
}

/** From the source that is chosen now, also when an install goes on: another one may be why it is tried again. */
export function startInstall(options: Omit<KilnorInstallOptions, 'source'>): void {
  changeKilnorSettings({ root: options.root })
  const source = kilnorSourceOf(getStoreState().settings?.kilnor?.source)
  ipcClient.kilnorInstall({ ...options, source }).catch(tellFailure)
}

export function reveal(what: Parameters<typeof ipcClient.kilnorReveal>[0]): void {
  ipcClient.kilnorReveal(what).then(failure => failure && tellFailure(failure), tellFailure)
}

export function tellFailure(error: unknown): void {
  showToast(cleanIpcError(error), 'error')
}
