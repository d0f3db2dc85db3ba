import type { Settings } from '../../shared/settings/settings'
import { settingsDefaults } from '../../shared/settings/settings'
import { useStore } from '../state'

/** One piece of the settings. The window opens only once they are loaded; until then the defaults stand in. */
export function useSettings<Value>(selector: (settings: Settings) => Value): Value {
  return useStore(({ settings }) => selector(settings ?? settingsDefaults))
}
