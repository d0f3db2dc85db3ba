/*
 * Hands out three components through onFirstUse, each given a dynamic import and its export's
 * name.
 */
import { onFirstUse } from '../kit/on-first-use'

export const MessageFoldModal = onFirstUse(() => import('./summaries/SummaryModals'), 'MessageFoldModal')
export const SummaryModal = onFirstUse(() => import('./summaries/SummaryModals'), 'SummaryModal')
export const Thread = onFirstUse(() => import('./Thread'), 'Thread')
