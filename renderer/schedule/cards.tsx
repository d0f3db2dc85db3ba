/*
 * Gives seven schedule tools one shared card, whose component is imported on first use; a tool not
 * named in the list gets no card from here.
 */
import { plainCard, type ToolCard } from '../content/steps/tool-card'
import { onFirstUse } from '../kit/on-first-use'

const ScheduleToolStep = onFirstUse(() => import('./ScheduleToolStep'), 'ScheduleToolStep')

const scheduleCardTools = [
  ...['cron_create', 'cron_list', 'cron_delete', 'schedule_wakeup'],
  ...['scheduled_task_create', 'scheduled_task_list', 'scheduled_task_update'],
]

export const scheduleCards: ToolCard[] = [plainCard(scheduleCardTools, ScheduleToolStep)]
