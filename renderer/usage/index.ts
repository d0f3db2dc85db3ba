/*
 * Exports the profile modal and the usage pane through dynamic imports, each picked by its export
 * name.
 */
import { onFirstUse } from '../kit/on-first-use'

export const ProfileModal = onFirstUse(() => import('./profile/ProfileModal'), 'ProfileModal')
export const UsagePane = onFirstUse(() => import('./UsagePane'), 'UsagePane')
