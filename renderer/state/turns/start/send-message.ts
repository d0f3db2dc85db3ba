import { randomId } from '../../../../shared/basics/random-id'
import { type Attachment, type Conversation, firstTitle, type Message } from '../../../../shared/chat/conversation'
import type { GenParams } from '../../../../shared/chat/generation'
import type { ModelRef } from '../../../../shared/models/providers'
import { translate } from '../../../../shared/texts/translate'
import { appendExchange } from '../../conversations/append-exchange'
import { currentFolders, currentModelRef, modelToAsk } from '../../conversations/choices'
import { forgetConversations, putConversation } from '../../conversations/conversation-cache'
import { deleteUnusedAttachments, doneInCut } from '../../conversations/rewind'
import { cancelLearning } from '../../memory/learn-timers'
import { modelUnasked } from '../../models/work-beside'
import { getStoreState, setStoreState } from '../../renderer-store'
import { forgetResumableOf } from '../resume'
import { slashCommandIn } from './slash-commands'
import { startTurn, type TurnOptions } from './start-turn'

/** Sends what the user wrote, in a new conversation when none is open. False when nothing went out. */
export async function sendMessage(
  text: string,
  attachments: Attachment[] = [],
  convId: string | null = getStoreState().currentId,
  { ultracode, ...options }: TurnOptions & { ultracode?: boolean } = {},
): Promise<boolean> {
  const { command, words } = slashCommandIn(attachments.length === 0 ? text : '')
  if (command && 'open' in command) {
    command.open()
    return true
  }
  const state = getStoreState()
  const known = convId === null ? undefined : state.cache[convId]
  const { settings, lastRewind } = state
  const wanted = modelToAsk(known?.modelRef ?? currentModelRef(state))
  // What was said into an answer goes to no model that was only picked since.
  const choice = options.saidInto && known && settings ? modelUnasked(settings, known) : wanted
  if (!choice) return false
  const modelRef = { providerId: choice.provider.id, model: choice.model.id }
  const conversation = known ?? startConversation(text, attachments, modelRef)
  const { id } = conversation
  cancelLearning(id)
  forgetResumableOf(id)
  deleteUnusedAttachments(id, attachments)

  const begun = command && (await command.begin(conversation, words))
  if (command && !begun) {
    if (!known) forgetConversations([id]) // it was only made for this, and never written
    return false
  }
  const doneBefore = lastRewind?.convId === id ? doneInCut(lastRewind) : []
  const content = {
    ...(begun ?? { text, ...(ultracode && { ultracode }) }),
    ...(doneBefore.length > 0 && { doneBefore }),
    attachments: withNamesOfTheirOwn(attachments, conversation.messages),
  }
  const target = appendExchange(id, content, choice, options.saidInto ? {} : { modelRef })
  void startTurn(target, { ...options, choice })
  return true
}

/** The model reads on in a file by its name, and quotes it so: of two theses called "main.pdf" it would read the wrong one. */
function withNamesOfTheirOwn(attachments: Attachment[], messages: Message[]): Attachment[] {
  const sent = messages.flatMap(message => (message.role === 'user' ? (message.attachments ?? []) : []))
  const taken = new Set(sent.map(({ name }) => name))
  return attachments.map(attachment => {
    if (attachment.kind !== 'file') return attachment // the others have numbers
    const [, start, ending] = /^(.+?)((?:\.tar)?\.\w+)?$/s.exec(attachment.name) ?? []
    let { name } = attachment
    for (let number = 2; taken.has(name); number++) name = `${start} (${number})${ending ?? ''}`
    taken.add(name)
    return { ...attachment, name }
  })
}

/** The draft becomes a conversation. It is written with its first message. */
function startConversation(text: string, attachments: Attachment[], modelRef: ModelRef): Conversation {
  const state = getStoreState()
  const now = Date.now()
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
  putConversation(conversation, { meta: true })
  setStoreState(() => ({ currentId: conversation.id }))
  return conversation
}

/** Sends the settings that the user picked on a question's card, as a message in words. */
export async function sendGenChoices(values: GenParams, convId = getStoreState().currentId): Promise<boolean> {
  const { resolution, ratio, duration } = values
  if (convId === null || getStoreState().streaming[convId]) return false
  const words = [
    resolution,
    ratio === 'adaptive' ? translate('跟随图片比例') : ratio,
    duration && translate('{0} 秒', duration),
  ]
  return sendMessage(words.filter(Boolean).join(' · '), [], convId, { genValues: values })
}
