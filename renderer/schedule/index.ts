/*
 * Exports the tool cards directly, but wraps three components so that their modules load on first
 * use.
 */
import { onFirstUse } from '../kit/on-first-use'

export { scheduleCards } from './cards'
export const SchedulesModal = onFirstUse(() => import('./SchedulesModal'), 'SchedulesModal')
export const ScheduleTag = onFirstUse(() => import('./ScheduleTag'), 'ScheduleTag')
export const DueCard = onFirstUse(() => import('./DueCard'), 'DueCard')
