import type { Settings } from '../../shared/settings/settings'
import { runViewTransition } from '../kit/motion/view-transition'
import { getStoreState, updateSettings } from '../state'

export function setSetting<Key extends keyof Settings>(key: Key, value: Settings[Key]): void {
  updateSettings(settings => ({ ...settings, [key]: value }))
}

/** Sets what changes the look of the whole window, which then goes over into the new look. */
export function setSettingWithTransition<Key extends keyof Settings>(
  key: Key,
  value: Settings[Key],
  kind: 'fade' | 'reveal',
): void {
  if (getStoreState().settings?.[key] === value) return
  runViewTransition(() => setSetting(key, value), kind)
}
