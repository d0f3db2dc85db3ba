/**
 * Pictures and videos that the main process goes on with, whatever becomes of the answer or of the window. Their state
 * is written into the card of the answer; a finished one is then acknowledged, so that it can be forgotten there.
 */
import { addUsage, type Conversation } from '../../../shared/chat/conversation'
import type { BackgroundGenEvent, GenJob } from '../../../shared/chat/generation'
import { putConversation, saveConversationNow, updateConversation } from '../conversations/conversation-cache'
import { allAnswers, flattenParts, withAnswers, withGenerations } from '../conversations/message-parts'
import { loadConversation } from '../conversations/open-conversation'
import { ipcClient } from '../ipc'
import { getStoreState, setStoreState } from '../renderer-store'
import { backgroundJobs } from './background-jobs'

export function handleBackgroundGenEvent(event: BackgroundGenEvent): void {
  const { key, target, ended, taken } = event
  if (ended) backgroundJobs.delete(key)
  else backgroundJobs.set(key, event)
  if (ended && !taken) {
    void finishBackgroundJob(event)
    return
  }
  const { cache, streaming } = getStoreState()
  const conversation = cache[target.convId]
  const changed = conversation && applyGenJobUpdate(conversation, event)
  if (changed && changed !== conversation) updateConversation(target.convId, () => changed, { save: 'later' })
  // Its card was deleted: nobody will ever see the result.
  if (changed === null && !ended && !streaming[target.convId] && !tellCutCard(event))
    ipcClient.genBgStop(key).catch(() => {})
}

/** The conversation with the job's news in its card; null when the card is gone. What is done stays as it is. */
function applyGenJobUpdate(conversation: Conversation, event: BackgroundGenEvent): Conversation | null {
  const { target, job, ended, usage } = event
  const old = jobAt(conversation, event)
  if (!old) return null
  const settled = old.status !== 'running' && !old.stopped
  const next: GenJob = old.w && !job.w ? { ...job, w: old.w, h: old.h } : job
  if (settled || !next.status || JSON.stringify(next) === JSON.stringify(old)) return conversation
  const messages = withAnswers(conversation.messages, variant => {
    if (variant.id !== target.variantId) return variant
    const parts = withGenerations(variant.parts, part =>
      part.id === target.genId ? { ...part, jobs: part.jobs.map(one => (one === old ? next : one)) } : part,
    )
    const counts = ended && usage && next.status === 'done'
    return { ...variant, parts, ...(counts && { usage: addUsage(variant.usage, usage) }) }
  })
  return { ...conversation, messages }
}

/** A video that is paid for comes back with what a rewind has taken away. False: there is no such card either. */
function tellCutCard(event: BackgroundGenEvent): boolean {
  const { lastRewind, cache } = getStoreState()
  const { convId } = event.target
  const [conversation, cut] = [cache[convId], lastRewind?.convId === convId ? lastRewind.cut : undefined]
  const changed = conversation && cut ? applyGenJobUpdate({ ...conversation, messages: cut.messages }, event) : null
  if (!lastRewind || !cut || !changed) return false
  setStoreState(() => ({ lastRewind: { ...lastRewind, cut: { ...cut, messages: changed.messages } } }))
  return true
}

function jobAt({ messages }: Conversation, { target }: BackgroundGenEvent): GenJob | undefined {
  const variant = allAnswers(messages).find(({ id }) => id === target.variantId)
  const part = flattenParts(variant?.parts ?? []).find(one => one.type === 'gen' && one.id === target.genId)
  return part?.type === 'gen' ? part.jobs[target.index] : undefined
}

const finishing = new Set<string>()

/** Puts a result into its conversation and acknowledges it. One that has lost its place is given up, its file too. */
async function finishBackgroundJob(event: BackgroundGenEvent): Promise<void> {
  const { key, target } = event
  if (finishing.has(key)) return
  finishing.add(key)
  try {
    const isListed = getStoreState().convs.some(({ id }) => id === target.convId)
    if (isListed) await loadConversation(target.convId)
    const { cache, streaming } = getStoreState()
    const conversation = cache[target.convId]
    const changed = conversation ? applyGenJobUpdate(conversation, event) : null
    if (changed) {
      if (changed !== conversation) putConversation(changed)
      await saveConversationNow(target.convId)
      // After a crash, a video that its card has already may have been fetched once more.
      await ipcClient.genBgAck(key, jobAt(changed, event)?.src !== event.job.src)
    } else if (tellCutCard(event)) await ipcClient.genBgAck(key)
    else if (!streaming[target.convId] && (conversation || !isListed)) await ipcClient.genBgAck(key, true)
    // Else the answer is being written anew, or can't be read now: the result is offered again at the next start.
  } catch (error) {
    console.error('taking over a generation failed', error)
  } finally {
    finishing.delete(key)
  }
}
