import {
  type Attachment,
  type Conversation,
  firstTitle,
  newAnswerMessage,
  newSentMessage,
} from '../../../shared/conversation'
import { resolveModelChoice } from '../../../shared/model-choice'
import type { ModelRef } from '../../../shared/providers'
import { randomId } from '../../../shared/random-id'
import { translate } from '../../../shared/texts/translate'
import { currentFolders, currentModelRef } from '../conversations/choices'
import { putConversation, updateConversation } from '../conversations/conversation-cache'
import { openSettings, openWorkflows } from '../panels'
import { getStoreState, setStoreState } from '../renderer-store'
import { showToast } from '../toasts'
import { startTurn, type TurnOptions } from './start-turn'

/** Sends what the user wrote, in a new conversation when none is open. False when nothing went out. */
export async function sendMessage(
  text: string,
  attachments: Attachment[] = [],
  convId: string | null = getStoreState().currentId,
  { ultracode, ...options }: TurnOptions & { ultracode?: boolean } = {},
): Promise<boolean> {
  if (/^\/workflows\s*$/i.test(text) && attachments.length === 0) {
    openWorkflows()
    return true
  }
  const state = getStoreState()
  const known = convId === null ? undefined : state.cache[convId]
  const choice = state.settings && resolveModelChoice(state.settings, known?.modelRef ?? currentModelRef(state))
  if (!choice) {
    showToast(translate('请先添加一个模型服务'))
    openSettings('providers')
    return false
  }
  const modelRef = { providerId: choice.provider.id, model: choice.model.id }
  const { id } = known ?? startConversation(text, attachments, modelRef)
  const sent = newSentMessage({ text, attachments, ...(ultracode && { ultracode }) })
  const answer = newAnswerMessage(choice.model.id, choice.provider.name, sent.createdAt)
  updateConversation(
    id,
    conversation => ({
      ...conversation,
      updatedAt: sent.createdAt,
      modelRef,
      messages: [...conversation.messages, sent, answer],
    }),
    { meta: true, save: 'now' },
  )
  void startTurn(id, answer.id, answer.variants[0]?.id ?? '', options)
  return true
}

/** The draft becomes a conversation. It is written with its first message. */
function startConversation(text: string, attachments: Attachment[], modelRef: ModelRef): Conversation {
  const state = getStoreState()
  const now = Date.now()
  const conversation: Conversation = {
    id: randomId(20),
    title: firstTitle(text, attachments),
    createdAt: now,
    updatedAt: now,
    messages: [],
    modelRef,
    folders: currentFolders(state),
    ...(state.settings?.projects.some(({ id }) => id === state.draftProject) && {
      projectId: state.draftProject ?? undefined,
    }),
    ...(state.draftNoMemory && { noMemory: true }),
    ...(state.draftPower && { power: state.draftPower }),
    ...(state.draftResearch && { research: true }),
    ...(state.draftUltracode && { ultracode: true }),
  }
  putConversation(conversation, { meta: true })
  setStoreState(() => ({ currentId: conversation.id }))
  return conversation
}
