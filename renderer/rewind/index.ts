/*
 * Exports the rewind dialog behind a dynamic import of its module.
 */
import { onFirstUse } from '../kit/on-first-use'

export const RewindDialog = onFirstUse(() => import('./RewindDialog'), 'RewindDialog')
