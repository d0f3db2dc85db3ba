/*
 * Turns the state and timing of local models into what the interface shows: a readiness for the
 * dot, whole seconds, and words for the time a model stays loaded.
 */
import type { KilnorPhase, KilnorState } from '../../../shared/models/kilnor'
import type { Settings } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import type { Readiness } from './StatusDot'

/**
 * Typed as a full `Record`, so a phase added to `KilnorPhase` won't compile until it has a
 * readiness here.
 */
export const kilnorReadiness: Record<KilnorPhase, Readiness> = {
  ready: 'ready',
  loading: 'loading',
  starting: 'loading',
  installing: 'loading',
  idle: 'cold',
  stopped: 'cold',
  none: 'down',
  error: 'down',
}

/**
 * Settings that are null or lack the entry count as no.
 */
export function areRefusalsRemoved({ projection }: KilnorState, settings: Pick<Settings, 'kilnor'> | null): boolean {
  return projection === 'on' && settings?.kilnor?.uncensored === true
}

/** No load takes no time at all. */
export function loadSeconds(ms: number): number {
  // 300 ms give 1, 2,600 ms give 3.
  return Math.max(1, Math.round(ms / 1000))
}

/** How much longer Ollama keeps a loaded model. */
export function keepAliveText(expiresAt: number | undefined): string {
  if (!expiresAt) return translate('一直保留')
  const minutes = Math.round((expiresAt - Date.now()) / 60_000)
  // Under half a minute rounds to 0 and a time already past goes below it; both read as about to
  // be released.
  return minutes < 1 ? translate('马上就会释放') : translate('还会保留 {0} 分钟', minutes)
}
