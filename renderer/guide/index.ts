/*
 * Hands onFirstUse a dynamic import, so that the guide's module loads only on demand.
 */
import { onFirstUse } from '../kit/on-first-use'

export const Guide = onFirstUse(() => import('./Guide'), 'Guide')
