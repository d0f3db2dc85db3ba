import { isPrivate } from '../../../shared/chat/private-chat'
import type { ScheduledTask } from '../../../shared/schedule'
import type { Turn } from '../../chat'
import { asksHere } from '../../models'

/** They tell who hears a chat, and so what has to stay private. */
export type Listener = Pick<Turn, 'request' | 'settings'>

/**
 * What was said to a model of this computer, or in an incognito chat, stays private in the runs of a task that has it in
 * its words. A model that the user has chosen for the task keeps it.
 */
export function privacyFor({ request, settings }: Listener, old?: ScheduledTask): Partial<ScheduledTask> {
  const { providerId, model, incognito } = request
  const staysHere = providerId && !old?.model && asksHere(settings.providers, request)
  return { ...(staysHere && { model: { providerId, model } }), ...(incognito && { noMemory: true }) }
}

/** Whether the model that asks may read of a task, as of the chats that its runs are. */
export function mayKnow({ request, settings }: Listener, { model, noMemory }: ScheduledTask): boolean {
  if (noMemory && !request.incognito) return false
  return !model || asksHere(settings.providers, request) || !isPrivate(settings, { modelRef: model, messages: [] })
}
