import { onFirstUse } from '../kit/on-first-use'

export const MessageFoldModal = onFirstUse(() => import('./SummaryModals'), 'MessageFoldModal')
export const SummaryModal = onFirstUse(() => import('./SummaryModals'), 'SummaryModal')
export const Thread = onFirstUse(() => import('./Thread'), 'Thread')
