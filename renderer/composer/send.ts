import { translate } from '../../shared/texts/translate'
import {
  getStoreState,
  openConversation,
  type RendererState,
  sendMessage,
  showToast,
  slashCommandIn,
  startChat,
  steerTask,
} from '../state'
import { revokePreview, storedIn } from './attachments/attachments'
import {
  type ComposerDraft,
  changeDraft,
  conversationOf,
  draftKeyOf,
  draftOf,
  onDraftChange,
  putDraftBack,
  takeDraft,
  wholeText,
} from './drafts'
import { playSending } from './send-motion'

/** What the send button does now: nothing, send, add to the running task, or stop it. */
export type SendAction = 'none' | 'send' | 'steer' | 'stop'

export function sendActionOf({ text, folded, chips }: ComposerDraft, running: boolean): SendAction {
  const live = chips.filter(chip => !chip.leaving)
  const written = text.trim() !== '' || Boolean(folded?.trim())
  if (running) return written && live.length === 0 ? 'steer' : 'stop'
  if (isReadingFiles(chips)) return 'none'
  return written || live.length > 0 ? 'send' : 'none'
}

const isReadingFiles = (chips: ComposerDraft['chips']) =>
  chips.some(({ status, leaving }) => status === 'loading' && !leaving)

export function isRunning({ currentId, streaming }: RendererState): boolean {
  return currentId !== null && currentId in streaming
}

let sending = false

/** Sends what is written in the message box. */
export async function sendFromComposer(field: HTMLTextAreaElement, ultracode: boolean): Promise<void> {
  const state = getStoreState()
  const key = draftKeyOf(state)
  const draft = draftOf(key)
  const action = sendActionOf(draft, isRunning(state))
  if (action === 'steer' && addToTask(wholeText(draft))) changeDraft(key, () => ({ text: '', folded: undefined }))
  if (action === 'stop' && draft.text.trim()) {
    showToast(translate('任务进行中只能补充文字，图片和文件请等它完成后再发'))
  }
  if (action === 'none' && isReadingFiles(draft.chips)) sendWhenRead(key, field, ultracode)
  if (action !== 'send' || sending) return
  playSending(field)
  await sendDraft(key, ultracode)
}

/** Sends a draft to its own chat. What could not be sent is back in it, wherever the user is by then. */
async function sendDraft(key: string, ultracode: boolean): Promise<void> {
  const taken = takeDraft(key)
  let sent = false
  sending = true
  try {
    const options = ultracode ? { ultracode } : {}
    sent = await sendMessage(taken.text.trim(), storedIn(taken.chips), conversationOf(key), options)
  } finally {
    sending = false
    if (sent) taken.chips.forEach(revokePreview)
    else putDraftBack(key, taken)
  }
}

/** The message goes as soon as its files are there, unless it has changed. */
function sendWhenRead(key: string, field: HTMLTextAreaElement, ultracode: boolean): void {
  const contentOf = (draft: ComposerDraft) => [wholeText(draft), ...draft.chips.map(({ id }) => id)].join()
  const content = contentOf(draftOf(key))
  const end = onDraftChange(() => {
    const draft = draftOf(key)
    const isSame = contentOf(draft) === content
    if (isSame && isReadingFiles(draft.chips)) return
    end()
    if (!isSame) return
    const { cache, streaming, ...state } = getStoreState()
    if (draftKeyOf(state) === key) void sendFromComposer(field, ultracode)
    else if (cache[key] && !streaming[key] && !sending) void sendDraft(key, ultracode)
    else tellWaiting(conversationOf(key))
  })
  showToast(translate('文件读完就发送'))
}

/** The first message of a new chat would take the user there, from what they do now. */
function tellWaiting(convId: string | null): void {
  const run = () => (convId === null ? startChat() : void openConversation(convId))
  const options = { action: { label: translate('打开'), run }, life: 15_000, ...(convId !== null && { of: convId }) }
  showToast(translate('文件读完了，但消息还没发送：它在自己的对话里等你'), 'info', options)
}

/** The model could do nothing with a command. One that begins with a message has to wait. False: the words stay. */
function addToTask(text: string): boolean {
  const { command } = slashCommandIn(text.trim())
  if (!command) return steerTask(text)
  if ('open' in command) {
    command.open()
    return true
  }
  showToast(translate('任务进行中不能用 /{0}，请等它完成后再发', command.name))
  return false
}
