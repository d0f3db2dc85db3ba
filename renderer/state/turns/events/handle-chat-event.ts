import type { ReplyTarget } from '../../../../shared/chat/reply-target'
import type { ChatEvent, TurnEvent } from '../../../../shared/chat/turn-events'
import type { ModelRef } from '../../../../shared/models/providers'
import type { ToolMeta } from '../../../../shared/tools/tool'
import type { CommandMeta, FileChangeMeta } from '../../../../shared/workspace'
import { saveConversationNow, updateVariant } from '../../conversations/conversation-cache'
import { loadConversation } from '../../conversations/open-conversation'
import { ipcClient } from '../../ipc'
import { afterMemoryEdit } from '../../memory/tidy-memory'
import { patchProvider } from '../../models/edit-providers'
import { markEffortRejected } from '../../models/effort'
import { getStoreState } from '../../renderer-store'
import { renewPreview } from '../../renew-preview'
import { updateSettings } from '../../settings'
import { offerToGoOn } from '../failed-tasks'
import { dropSteerItem } from '../steering'
import { applyChatEvent, innermostEvent } from './apply-chat-event'
import { endTurn, isTerminalEvent } from './end-turn'
import { effortRequests, liveRequests, reattachBuffers, requestModels } from './live-requests'
import { notifyWaiting } from './notify-turn'

let gathered: ChatEvent[] = []

/**
 * The words of twenty agents arrive as twenty events in a row, and those of one answer while a busy computer still draws
 * the last ones. Taken in together, they cost the window one drawing, and it doesn't fall behind.
 */
const gatherMs = 8

/** Takes in what the main process tells of running turns. */
export function handleChatEvent(event: ChatEvent): void {
  gathered.push(event)
  if (!mayWait(event)) takeInGathered()
  else if (gathered.length === 1) setTimeout(takeInGathered, gatherMs)
}

/** What comes while a request is taken up again has its place between what was told before and after. */
function mayWait(event: ChatEvent): boolean {
  const { requestId, late } = event
  const { type } = innermostEvent(event)
  const isFollowed = (liveRequests.has(requestId) || late !== undefined) && !reattachBuffers.has(requestId)
  return isFollowed && (type === 'text' || type === 'reasoning')
}

export function takeInGathered(): void {
  const events = gathered
  gathered = []
  for (const event of events) takeIn(event)
}

function takeIn(event: ChatEvent): void {
  const held = reattachBuffers.get(event.requestId)
  if (held) {
    held.push(event)
    return
  }
  const target = liveRequests.get(event.requestId)
  if (!target) {
    if (event.late && (event.type === 'agent' || event.type === 'tool_update')) applyLateEvent(event, event.late)
    return
  }
  const ends = isTerminalEvent(event)
  const save = isPrecious(event) ? 'now' : 'later'
  updateVariant(target, variant => applyChatEvent(variant, event, event.at), ends ? undefined : save)
  if (ends) void writeEnd(event, target)
  learnFrom(event)
  if (event.type === 'steer') dropSteerItem(target.convId, event.id)
  const inner = innermostEvent(event)
  notifyWaiting(target, inner)
  if (inner.type === 'tool_end' && inner.meta.kind === 'memory' && 'changeId' in inner.meta) afterMemoryEdit()
  if (inner.type === 'tool_end' && target.convId === getStoreState().currentId) renewPreview(inner.meta)
  if (ends) endTurn(event, target)
}

/** A program that is killed before this is written takes the turn up again. */
async function writeEnd({ type, requestId }: ChatEvent, target: ReplyTarget): Promise<void> {
  try {
    await saveConversationNow(target.convId)
    if (type === 'error') await offerToGoOn(requestId, target)
    else await ipcClient.tasksForget(requestId)
  } catch (error) {
    console.error('save failed', error)
  }
}

/** Cards of tools whose results the model goes on with by their ids. */
const makingKinds = new Set(['gen', 'pdf', 'draw', 'slides', 'file', 'video'])

/** What is paid for, took minutes to make or has changed a file of the user's must find its card after a crash. */
function isPrecious(event: TurnEvent): boolean {
  const inner = innermostEvent(event)
  // Where a command begins, its card names the copies. In the background, new output would have it saved again and again.
  if (inner.type === 'tool_update') return isFileChange(inner.meta) && !('bg' in inner.meta)
  if (inner.type === 'tool_end') return isFileChange(inner.meta) || (inner.ok && makingKinds.has(inner.meta.kind))
  return inner.type === 'gen_job' ? Boolean(inner.job.src) : inner.type === 'gen_start' || event.type === 'steer'
}

function isFileChange(meta: ToolMeta): boolean {
  if (meta.kind === 'cmd') return (meta as CommandMeta).changes !== undefined
  return meta.kind === 'fs' && (meta as FileChangeMeta).at !== undefined
}

/** What a service lets us know about its model is kept for later requests. */
function learnFrom(event: ChatEvent): void {
  const model = requestModels.get(event.requestId)
  if (!model) return
  // A sub-agent's own model is none of this request's business.
  const told = event.type === 'agent' && (event.model ?? model.model) === model.model ? event.event : event
  if (told.type === 'effort_rejected' && effortRequests.has(event.requestId)) {
    updateSettings(settings => markEffortRejected(settings, model.providerId, model.model))
  }
  if (told.type === 'context_learned') storeLearnedContext(model, told.tokens)
  if (told.type === 'efforts_learned') storeLearnedEfforts(model, told.levels)
}

/** The size that the user set goes before what the service says. */
function storeLearnedContext({ providerId, model }: ModelRef, tokens: number): void {
  patchProvider(providerId, ({ models }) => ({
    models: models.map(entry => (entry.id === model && !entry.context ? { ...entry, learnedContext: tokens } : entry)),
  }))
}

function storeLearnedEfforts({ providerId, model }: ModelRef, levels: string[]): void {
  const thinking = { levels, ...(!levels.includes('none') && { always: true as const }) }
  patchProvider(providerId, ({ models }) => ({
    models: models.map(entry => (entry.id === model ? { ...entry, caps: { ...entry.caps, thinking } } : entry)),
  }))
}

/** Events of background work whose conversation is being loaded. */
const lateEvents = new Map<string, (() => void)[]>()

/** Background work goes on after its turn has ended, and its cards with it. */
function applyLateEvent(event: ChatEvent, target: ReplyTarget): void {
  const apply = () => {
    updateVariant(target, variant => applyChatEvent(variant, event, event.at), isPrecious(event) ? 'now' : 'later')
    notifyWaiting(target, innermostEvent(event))
  }
  const waiting = lateEvents.get(target.convId)
  if (waiting) {
    waiting.push(apply)
    return
  }
  const events = [apply]
  lateEvents.set(target.convId, events)
  const release = () => {
    lateEvents.delete(target.convId)
    for (const late of events) late()
  }
  loadConversation(target.convId).then(release, release)
}
