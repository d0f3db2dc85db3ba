import type { Conversation, MessageTimer } from '../../../../shared/chat/conversation'
import type { LoopStart } from '../../../../shared/schedule'
import { translate } from '../../../../shared/texts/translate'
import { allowedOf } from '../../conversations/choices'
import { cleanIpcError, ipcClient } from '../../ipc'
import { openWorkflows } from '../../panels'
import { getStoreState } from '../../renderer-store'
import { showToast } from '../../toasts'
import { loadCrons } from '../schedules/schedules'

interface CommandFacts {
  name: 'workflows' | 'loop'
  /** For the list of commands. */
  about(): string
  /** It is listed only where workflows may run. */
  forWorkflows?: boolean
}

/** Opens something at once. It stands alone: with words behind it, it is an ordinary message. */
interface OpeningCommand extends CommandFacts {
  open(): void
}

/** Answers the message that goes out in its place. Undefined: it has failed, and the user has been told. */
interface SendingCommand extends CommandFacts {
  begin(conversation: Conversation, words: string): Promise<{ text: string; scheduled: MessageTimer } | undefined>
}

export type SlashCommand = OpeningCommand | SendingCommand

/** What a message can begin with, besides the name of a saved workflow, which the model gets to read. */
export const slashCommands: readonly SlashCommand[] = [
  { name: 'workflows', about: () => translate('工作流的运行和进度'), forWorkflows: true, open: () => openWorkflows() },
  { name: 'loop', about: () => translate('按间隔重复一个提示，比如 /loop 5m 看看构建'), begin: startLoop },
]

/** The command of a message, and the words behind it. */
export function slashCommandIn(message: string): { command?: SlashCommand; words: string } {
  const [, typed = '', words = ''] = /^\/(\w+)(?:\s+([\s\S]*))?$/.exec(message) ?? []
  const command = slashCommands.find(({ name }) => name === typed.toLowerCase())
  return { words, ...(command && (words === '' || 'begin' in command) && { command }) }
}

/** Sets up what the user asked to be repeated. Its first round is sent at once, as the message that this gives. */
async function startLoop({ id, folders }: Conversation, text: string) {
  const loop = await ipcClient
    .cronLoop(id, text, allowedOf(folders, getStoreState()))
    .catch((error): LoopStart => ({ error: cleanIpcError(error) }))
  if ('error' in loop || !loop.prompt) {
    const reason = 'error' in loop ? loop.error.replace(/^Error: /, '') : ''
    showToast(reason || translate('没能开始循环'), 'error')
    return undefined
  }
  void loadCrons(id)
  showToast(loopStarted(loop), 'success', { life: 4200 })
  const label = 'dynamic' in loop ? translate('自己定间隔') : loop.label
  const scheduled: MessageTimer = { kind: 'loop', id: 'id' in loop ? loop.id : 'loop', label }
  return { text: loop.prompt, scheduled }
}

function loopStarted(loop: Exclude<LoopStart, { error: string }>): string {
  if ('dynamic' in loop) {
    return translate('开始循环：每一轮做完，模型自己决定隔多久再来（输入框里按 Esc 停止）')
  }
  if (loop.rounded) return translate('已设定{0}（取了最接近的间隔），先做第一轮', loop.label)
  return translate('已设定{0}，先做第一轮', loop.label)
}
