import type { Settings } from '../../shared/settings/settings'
import { saveOrKeep } from './failed-saves'
import { ipcClient } from './ipc'
import { getStoreState, setStoreState } from './renderer-store'

let settingsSaveTimer: ReturnType<typeof setTimeout> | undefined

/** Holds at once, and is written a moment later, so that a slider being dragged writes once. */
export function updateSettings(change: (settings: Settings) => Settings): void {
  const { settings } = getStoreState()
  if (!settings) return
  setStoreState(() => ({ settings: change(settings) }))
  clearTimeout(settingsSaveTimer)
  settingsSaveTimer = setTimeout(() => void flushSettings().catch(reportLostSave), 250)
}

/** The settings that hold several values, such as `voice`. */
type Group = { [Key in keyof Settings]-?: NonNullable<Settings[Key]> extends object ? Key : never }[keyof Settings]

/** Changes some values of one group, and leaves its others as they are. */
export function patchSettings<Key extends Group>(group: Key, values: Partial<NonNullable<Settings[Key]>>): void {
  updateSettings(settings => ({ ...settings, [group]: { ...settings[group], ...values } }))
}

/** Writes now what the next step relies on. */
export async function flushSettings(): Promise<void> {
  clearTimeout(settingsSaveTimer)
  settingsSaveTimer = undefined
  await saveOrKeep('settings', async () => {
    const { settings } = getStoreState()
    if (settings) await ipcClient.setSettings(settings)
  })
}

/** Writes only what still waits, in the page's last moment. */
export function flushPendingSettings(): void {
  if (settingsSaveTimer !== undefined) void flushSettings().catch(reportLostSave)
}

function reportLostSave(error: unknown): void {
  console.error('saving settings failed', error)
}
