/*
 * Hands out the memory cards and a settings pane loaded on first use.
 */
import { onFirstUse } from '../kit/on-first-use'

export { memoryCards } from './cards'
export const MemorySettingsPane = onFirstUse(() => import('./settings/MemorySettingsPane'), 'MemorySettingsPane')
