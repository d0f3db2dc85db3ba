/*
 * Carries the settings as one whole `Settings` object in both directions.
 */
import type { Settings } from '../settings/settings'
import { ask } from './row'

export const settingsRequests = {
  getSettings: ask<[], Settings>('settings:get'),
  setSettings: ask<[settings: Settings], boolean>('settings:set'),
}
