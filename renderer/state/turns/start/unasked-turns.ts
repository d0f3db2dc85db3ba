/** Turns that nobody typed: prompts on timers, scheduled tasks, news from background work. */

import { monthLabel } from '../../../../shared/basics/format'
import { randomId } from '../../../../shared/basics/random-id'
import { ellipsize, oneLine } from '../../../../shared/basics/values'
import { activeVariant, type Conversation, type SentMessage } from '../../../../shared/chat/conversation'
import { isPrivate } from '../../../../shared/chat/private-chat'
import { staysHere } from '../../../../shared/models/endpoints'
import { livingModels, modelNamed, resolveModelChoice } from '../../../../shared/models/model-choice'
import { isChatModel } from '../../../../shared/models/model-kinds'
import { needsApiKey } from '../../../../shared/models/provider-presets'
import type { ModelChoice, ModelRef } from '../../../../shared/models/providers'
import type { ConversationCron, ScheduledTask, ScheduleRun } from '../../../../shared/schedule'
import { plainPreview } from '../../../../shared/texts/plain-preview'
import { localeTag, translate } from '../../../../shared/texts/translate'
import { termsOfTask } from '../../../../shared/tools/leave'
import { appendExchange } from '../../conversations/append-exchange'
import { putConversation, updateConversation } from '../../conversations/conversation-cache'
import { answersIn } from '../../conversations/message-parts'
import { loadConversation } from '../../conversations/open-conversation'
import { deleteUnusedAttachments, loopsCutBy } from '../../conversations/rewind'
import { ipcClient } from '../../ipc'
import { modelUnasked } from '../../models/work-beside'
import { getStoreState } from '../../renderer-store'
import { agentNewsNote } from '../../request/noted-messages'
import { dismissToastsOf, showToast } from '../../toasts'
import { notifyEverywhere, notifyUser } from '../events/notify-turn'
import { forgetResumableOf } from '../resume'
import { reportRun } from '../schedules/scheduled-runs'
import { cronLabel, loadCrons, skipCron } from '../schedules/schedules'
import { faultOf, startTurn, type TurnOptions } from './start-turn'

/**
 * A reminder comes on time, also while its conversation is busy or no model answers. So does one that comes again and again
 * where its turn, which tells of it otherwise, has to wait.
 */
export function cronFired(cron: ConversationCron): void {
  const { id, kind, convId, title, prompt } = cron
  const open = getStoreState().cache[convId]
  const unanswered = open !== undefined && isForPictures(usableModel(open))
  const waits = kind === 'cron' && isBusy(convId)
  if (waits && unanswered) {
    tellInstead(cron)
    skipCron(convId, id)
  } else if (waits || kind === 'reminder') {
    const about = translate(waits ? '定时' : '提醒')
    notifyEverywhere({ title: about, body: title ?? plainPreview(prompt), convId }, unanswered)
  }
}

/** Whoever is asked would paint what it is about, and charge for it. */
function isForPictures(choice: ModelChoice | undefined): boolean {
  return choice !== undefined && !isChatModel(choice.model)
}

/**
 * Starts the next prompt that waits for the conversation. The main process keeps it until its turn has begun, and says so
 * whenever something changes there; in a busy conversation the end of the turn comes back to it.
 */
export async function runDueCron(convId: string): Promise<void> {
  await loadCrons(convId)
  if (!dueIn(convId) || isBusy(convId)) return
  const conversation = await existingConversation(convId)
  const cron = dueIn(convId) // it may have been cancelled meanwhile
  if (!cron || isBusy(convId)) return
  const { id, kind, title, prompt, wsMode } = cron
  const { lastRewind } = getStoreState()
  const cutLoops = lastRewind?.convId === convId ? loopsCutBy(lastRewind) : []
  if (cutLoops.includes(kind === 'wakeup' ? 'loop' : id)) return skipCron(convId, id) // an undo may bring it back
  const choice = conversation && usableModel(conversation)
  if (!choice) {
    if (conversation) tellNotRun(title ?? prompt, conversation.modelRef, conversation)
    return skipCron(convId, id)
  }
  if (isForPictures(choice) && !hasBegun(conversation, cron, choice)) {
    if (kind !== 'reminder') tellInstead(cron)
    return skipCron(convId, id)
  }
  deleteUnusedAttachments(convId)
  dropUnanswered(conversation, id)
  const scheduled = { kind, id, label: cronLabel(cron), title, wsMode }
  sendUnasked(convId, { text: prompt, scheduled }, choice, { cronId: id })
  if (getStoreState().currentId === convId) dismissToastsOf(convId) // there it is
}

/** The user wants its pictures again and again: it has answered the first round of the loop. */
function hasBegun({ messages }: Conversation, { id, kind }: ConversationCron, { model }: ModelChoice): boolean {
  const isFirst = ({ scheduled }: SentMessage) =>
    scheduled?.kind === 'loop' && scheduled.id === (kind === 'wakeup' ? 'loop' : id)
  const rounds = messages.flatMap((message, i) => (message.role === 'user' && isFirst(message) ? messages[i + 1] : []))
  const first = kind === 'wakeup' ? rounds.at(-1) : rounds[0] // there may have been other loops at their own pace
  return first?.role === 'assistant' && activeVariant(first)?.model === model.id
}

/** What comes again and again may be all that the user wanted to hear. */
function tellInstead(cron: ConversationCron): void {
  const what = ellipsize(oneLine(cron.title ?? plainPreview(cron.prompt)), 100)
  const body = translate('{0}（这个对话的模型只会做图片或视频，所以只告诉你一声）', what)
  notifyEverywhere({ title: translate('定时'), body, convId: cron.convId }, true)
}

function dueIn(convId: string): ConversationCron | undefined {
  return getStoreState().crons[convId]?.crons.find(({ waits }) => waits)
}

/**
 * The model that a task was given has gone, and another would take it from this computer to an online service while nobody
 * looks. A service that was set up anew still has that one, under another id.
 */
function taskWouldLeave({ model: ref }: ScheduledTask, { provider, model }: ModelChoice): boolean {
  const { settings } = getStoreState()
  const isKnown = settings?.providers.some(({ id }) => id === ref?.providerId)
  if (!settings || !ref || (!isKnown && model.id === ref.model)) return false
  return !staysHere(provider, model) && isPrivate(settings, { modelRef: ref, messages: [] })
}

/** Answers why. */
function tellNotRun(what: string, ref: ModelRef | null | undefined, { id, title }: Partial<Conversation> = {}): string {
  const choice = modelChoice(ref)
  const fault =
    faultOf(choice) ??
    (isForPictures(choice)
      ? translate('现在的模型只会做图片或视频，换一个能聊天的')
      : translate('原来的模型不在了，内容没有发给在线服务'))
  const body = translate('定时的「{0}」没有运行：{1}', ellipsize(oneLine(what), 24), fault)
  showToast(body, 'error')
  notifyUser({ title: translate('出错了 · {0}', title ?? what), body, convId: id })
  return fault
}

/** The page or the program ended before the turn began: the prompt stands there already, and would stand there twice. */
function dropUnanswered({ id: convId, messages }: Conversation, cronId: string): void {
  const [asked, answer] = messages.slice(-2)
  const isSame = asked?.role === 'user' && asked.scheduled?.id === cronId
  const isEmpty = answer?.role === 'assistant' && answer.variants.every(one => one.interrupted && !one.parts.length)
  if (isSame && isEmpty) updateConversation(convId, one => ({ ...one, messages: messages.slice(0, -2) }))
}

/** Has the model take up what its background work has brought, as soon as the conversation is free. */
export async function wakeForAgentNews(convId: string): Promise<void> {
  if (isBusy(convId)) return
  const conversation = await existingConversation(convId)
  if (!conversation || isBusy(convId)) return
  const items = await ipcClient.agentsNotes(convId, answersIn(conversation.messages)).catch(() => [])
  const choice = usableModel(conversation)
  if (items.length === 0 || isBusy(convId) || !choice) return
  if (!isChatModel(choice.model)) return // it would make a picture of them; the next model that chats is told
  sendUnasked(convId, { text: agentNewsNote, notice: { kind: 'agents', items } }, choice)
}

function sendUnasked(
  convId: string,
  content: Pick<SentMessage, 'text' | 'scheduled' | 'notice'>,
  choice: ModelChoice,
  options: TurnOptions = {},
): void {
  forgetResumableOf(convId)
  void startTurn(appendExchange(convId, content, choice), { ...options, choice, goesOn: true })
}

/** Carries out a scheduled task in a conversation of its own, which stays in the background. */
export async function runScheduledTask(run: ScheduleRun): Promise<void> {
  const { task, at } = run
  const choice = await modelFor(task)
  if (!choice) {
    return reportRun({ taskId: task.id, at, status: 'failed', why: tellNotRun(task.name, task.model) })
  }
  const conversation = conversationFor(run, choice)
  const convId = conversation.id
  putConversation(conversation)
  const scheduled = { kind: 'task' as const, id: task.id, label: task.name, wsMode: task.mode ?? undefined }
  const target = appendExchange(convId, { text: task.prompt, scheduled }, choice)
  reportRun({ taskId: task.id, at, convId, status: 'running' })
  if (!run.manual) notifyUser(startNotice(run, convId))
  await startTurn(target, termsOfTask(task))
}

/**
 * Without a model of its own, a task runs on the default one. That may have been picked for a picture: then it goes on with
 * the model of its last run, or the first that chats.
 */
async function modelFor(task: ScheduledTask): Promise<ModelChoice | undefined> {
  const choice = modelChoice(task.model)
  if (!choice || taskWouldLeave(task, choice)) return undefined
  if (!isForPictures(choice) || choice.model.id === task.model?.model) return faultOf(choice) ? undefined : choice
  const { settings } = getStoreState()
  const { convId } = task.history.find(run => run.convId) ?? {}
  // One that can't be read must not keep the task from running.
  const last = convId ? await existingConversation(convId).catch(() => undefined) : undefined
  if (!settings?.defaultModel) return undefined // nor is there one that chats, or it would have been taken
  const usual = last ?? { modelRef: settings.defaultModel, messages: [] }
  const staysPrivate = isPrivate(settings, usual)
  const others = livingModels(settings).filter(
    ({ provider, model }) =>
      isChatModel(model) && !needsApiKey(provider) && (!staysPrivate || staysHere(provider, model)),
  )
  return modelNamed(others, usual.modelRef) ?? others[0]
}

function conversationFor({ task, due = Date.now() }: ScheduleRun, { provider, model }: ModelChoice): Conversation {
  const day = new Date(due)
  const now = Date.now()
  return {
    id: randomId(20),
    title: translate('{0} · {1} 月 {2} 日', task.name, monthLabel(day.getMonth() + 1), day.getDate()),
    createdAt: now,
    updatedAt: now,
    messages: [],
    modelRef: { providerId: provider.id, model: model.id },
    folders: task.folder ? [task.folder] : [],
    ...(task.power && { power: task.power }),
    ...(task.noMemory && { noMemory: true }),
    titleLocked: true,
    titled: true,
    scheduled: { taskId: task.id, name: task.name },
  }
}

function startNotice({ task, due = Date.now(), catchUp }: ScheduleRun, convId: string) {
  const missed = new Date(due).toLocaleString(localeTag(), { hourCycle: 'h23' })
  return {
    title: translate(catchUp ? '补跑定时任务 · {0}' : '定时任务开始了 · {0}', task.name),
    body: catchUp
      ? translate('Tavrin 关着或电脑睡着时错过了 {0} 的这次，现在补上', missed)
      : plainPreview(task.prompt, 140),
    convId,
  }
}

function isBusy(convId: string): boolean {
  return getStoreState().streaming[convId] !== undefined
}

async function existingConversation(convId: string): Promise<Conversation | undefined> {
  await loadConversation(convId)
  return getStoreState().cache[convId]
}

function usableModel(conversation: Conversation): ModelChoice | undefined {
  const { settings } = getStoreState()
  const choice = settings ? modelUnasked(settings, conversation) : undefined
  return faultOf(choice) ? undefined : choice
}

function modelChoice(ref: ModelRef | null | undefined): ModelChoice | undefined {
  const { settings } = getStoreState()
  return settings ? resolveModelChoice(settings, ref ?? settings.defaultModel) : undefined
}
