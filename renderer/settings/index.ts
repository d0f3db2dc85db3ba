/*
 * Puts the settings modal behind a dynamic import, wrapped by onFirstUse.
 */
import { onFirstUse } from '../kit/on-first-use'

export const SettingsModal = onFirstUse(() => import('./SettingsModal'), 'SettingsModal')
