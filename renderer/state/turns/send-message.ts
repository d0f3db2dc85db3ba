/*
 * Turns what was typed into a message and a running turn. Two commands are caught first: one only
 * opens a panel, the other sets up a loop whose first round then goes out as the message. A draft
 * becomes a cached conversation before anything is sent, because the loop and the exchange both
 * need its id. The turn is started but not awaited, so callers learn only whether the input was
 * taken.
 */
import { type Attachment, type Conversation, firstTitle, type MessageTimer } from '../../../shared/conversation'
import type { GenParams } from '../../../shared/generation'
import { resolveModelChoice } from '../../../shared/models/model-choice'
import type { ModelRef } from '../../../shared/providers'
import { randomId } from '../../../shared/random-id'
import type { LoopStart } from '../../../shared/schedule'
import { translate } from '../../../shared/texts/translate'
import { appendExchange } from '../conversations/append-exchange'
import { allowedOf, currentFolders, currentModelRef } from '../conversations/choices'
import { forgetConversations, putConversation } from '../conversations/conversation-cache'
import { deleteUnusedAttachments } from '../conversations/rewind'
import { cleanIpcError, ipcClient } from '../ipc'
import { cancelLearning } from '../memory/learn-timers'
import { openSettings, openWorkflows } from '../panels'
import { getStoreState, setStoreState } from '../renderer-store'
import { showToast } from '../toasts'
import { forgetResumableOf } from './resume'
import { loadCrons } from './schedules'
import { startTurn, type TurnOptions } from './start-turn'

/** Sends what the user wrote, in a new conversation when none is open. False when nothing went out. */
export async function sendMessage(
  text: string,
  attachments: Attachment[] = [],
  convId: string | null = getStoreState().currentId,
  { ultracode, ...options }: TurnOptions & { ultracode?: boolean } = {},
): Promise<boolean> {
  // With attachments the text is never a command and goes out as written.
  const command = attachments.length === 0 ? text : ''
  // Checked before the model is resolved, so it works with no model set up. Words after the
  // command make it an ordinary message.
  if (/^\/workflows\s*$/i.test(command)) {
    openWorkflows()
    return true
  }
  const state = getStoreState()
  const known = convId === null ? undefined : state.cache[convId]
  // A cached conversation keeps its own model; only a new one takes the current choice.
  const choice = state.settings && resolveModelChoice(state.settings, known?.modelRef ?? currentModelRef(state))
  if (!choice) {
    showToast(translate('请先添加一个模型服务'))
    openSettings('providers')
    return false
  }
  const modelRef = { providerId: choice.provider.id, model: choice.model.id }
  const conversation = known ?? startConversation(text, attachments, modelRef)
  const { id } = conversation
  cancelLearning(id)
  forgetResumableOf(id)
  deleteUnusedAttachments(id)

  // "/loop 5m check" captures "5m check", line breaks included; a bare "/loop" captures nothing
  // and passes an empty text; "/looping" doesn't match.
  const loop = /^\/loop(?:\s+([\s\S]*))?$/i.exec(command)
  const round = loop && (await startLoop(conversation, loop[1] ?? ''))
  // An empty round alone could also mean that no loop was asked for, so both are tested. A
  // conversation that was there before stays.
  if (loop && !round) {
    if (!known) forgetConversations([id]) // it was only made for this, and never written
    return false
  }
  // The first round brings its own text and timer, and ultracode is not passed on with it.
  const content = round ?? { text, ...(ultracode && { ultracode }) }
  void startTurn(appendExchange(id, { ...content, attachments }, choice, { modelRef }), options)
  return true
}

/** The draft becomes a conversation. It is written with its first message. */
function startConversation(text: string, attachments: Attachment[], modelRef: ModelRef): Conversation {
  const state = getStoreState()
  const now = Date.now()
  // A draft project that is no longer in the settings is not found, and the conversation then gets
  // no project id.
  const project = state.settings?.projects.find(({ id }) => id === state.draftProject)
  const conversation: Conversation = {
    id: randomId(20),
    title: firstTitle(text, attachments),
    createdAt: now,
    updatedAt: now,
    messages: [],
    modelRef,
    folders: currentFolders(state),
    ...(project && { projectId: project.id }),
    ...(state.draftNoMemory && { noMemory: true }),
    ...(state.draftPower && { power: state.draftPower }),
    ...(state.draftResearch && { research: true }),
    ...(state.draftUltracode && { ultracode: true }),
  }
  // Cached before it becomes the current one, so that whoever looks up the current id finds it.
  putConversation(conversation, { meta: true })
  setStoreState(() => ({ currentId: conversation.id }))
  return conversation
}

/** Sets up what the user asked to be repeated. Its first round is sent at once, as the message that this gives. */
async function startLoop(
  conversation: Conversation,
  text: string,
): Promise<{ text: string; scheduled: MessageTimer } | undefined> {
  const { id, folders } = conversation
  // A failed call takes the same shape as a refusal, so one branch below handles both.
  const loop = await ipcClient
    .cronLoop(id, text, allowedOf(folders, getStoreState()))
    .catch((error): LoopStart => ({ error: cleanIpcError(error) }))
  // A loop without a prompt has no first round to send, so it counts as not started and gets the
  // general message.
  if ('error' in loop || !loop.prompt) {
    const reason = 'error' in loop ? loop.error.replace(/^Error: /, '') : ''
    showToast(reason || translate('没能开始循环'), 'error')
    return undefined
  }
  void loadCrons(id)
  showToast(loopStarted(loop), 'success', { life: 4200 })
  // A loop without an id goes by "loop", the id that endLoop takes as the sign to stop the
  // conversation's loop instead of deleting one timer.
  const label = 'dynamic' in loop ? translate('自己定间隔') : loop.label
  return { text: loop.prompt, scheduled: { kind: 'loop', id: 'id' in loop ? loop.id : 'loop', label } }
}

function loopStarted(loop: Exclude<LoopStart, { error: string }>): string {
  // Comes first, since a loop that sets its own pace has no label to name.
  if ('dynamic' in loop) {
    return translate('开始循环：每一轮做完，模型自己决定隔多久再来（输入框里按 Esc 停止）')
  }
  if (loop.rounded) return translate('已设定{0}（取了最接近的间隔），先做第一轮', loop.label)
  return translate('已设定{0}，先做第一轮', loop.label)
}

/** Sends the settings that the user picked on a question's card, as a message in words. */
export async function sendGenChoices(values: GenParams, convId = getStoreState().currentId): Promise<boolean> {
  const { resolution, ratio, duration } = values
  // Nothing is sent while an answer is still being written there.
  if (convId === null || getStoreState().streaming[convId]) return false
  // Values that weren't picked are filtered out below: 720p, adaptive and 5 give "720p · 跟随图片比例 ·
  // 5 秒" in Chinese.
  const words = [
    resolution,
    ratio === 'adaptive' ? translate('跟随图片比例') : ratio,
    duration && translate('{0} 秒', duration),
  ]
  return sendMessage(words.filter(Boolean).join(' · '), [], convId, { genValues: values })
}
