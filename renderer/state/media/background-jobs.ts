import type { Conversation } from '../../../shared/chat/conversation'
import { type BackgroundGenEvent, genJobKey, stoppedGenJob } from '../../../shared/chat/generation'
import { withGenerations, withParts } from '../conversations/message-parts'
import { mapChanged } from '../records'

/** The last news of every generation that the main process goes on with by itself, by its key. Ended ones are gone. */
export const backgroundJobs = new Map<string, BackgroundGenEvent>()

/**
 * Brings a conversation just read up to date: cards of jobs that still run get their news, and those of lost ones count
 * as stopped.
 */
export function refreshBackgroundJobs(conversation: Conversation): Conversation {
  const now = Date.now()
  const messages = withParts(conversation.messages, parts =>
    withGenerations(parts, part => {
      if (!part.bg) return part
      const jobs = mapChanged(part.jobs, (job, index) => {
        if (job.status !== 'running') return job
        const known = backgroundJobs.get(genJobKey(part.id, index))
        // A branch has a copy of the card, but the result goes to the conversation that asked for it.
        return { ...job, ...(known?.target.convId === conversation.id ? known.job : stoppedGenJob(now)) }
      })
      return jobs === part.jobs ? part : { ...part, jobs }
    }),
  )
  return messages === conversation.messages ? conversation : { ...conversation, messages }
}
