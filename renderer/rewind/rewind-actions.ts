import type { Settings } from '../../shared/settings/settings'
import { translate } from '../../shared/texts/translate'
import { branchConversation, type FileJournal, foldMessages, isCompactMode, rewindTo, summarizeUpTo } from '../state'
import type { RewindTurn } from './rewind-turns'

export type RewindActionId = 'both' | 'conversation' | 'code' | 'from' | 'upto' | 'branch'

/** Something that can be done from a message on. */
export interface RewindAction {
  id: RewindActionId
  title: string
  desc: string
  /** Changes the user's files. */
  files?: true
  /** Takes the message and all that follows out of the chat. */
  cuts?: true
  /** Asks first what the summary should keep. */
  note?: true
  /** `agreed`: later changes of these files may go. Answers whether it was done. Failures are told by whoever does it. */
  run(convId: string, msgId: string, note: string, agreed: string[]): Promise<boolean>
  /** Why it can't be done now. */
  off?: string
}

const actions: readonly RewindAction[] = [
  {
    id: 'both',
    title: '还原代码和对话',
    desc: '{0} 个文件和对话都回到这条消息之前，这条消息放回输入框',
    files: true,
    cuts: true,
    run: (convId, msgId, _, agreed) => rewindTo(convId, msgId, 'both', agreed),
  },
  {
    id: 'conversation',
    title: '只还原对话',
    desc: '对话回到这条消息之前，这条消息放回输入框；文件不动',
    cuts: true,
    run: (convId, msgId) => rewindTo(convId, msgId, 'conversation'),
  },
  {
    id: 'code',
    title: '只还原代码',
    desc: '{0} 个文件回到这条消息之前；对话不动',
    files: true,
    run: (convId, msgId, _, agreed) => rewindTo(convId, msgId, 'code', agreed),
  },
  {
    id: 'from',
    title: '从这里开始总结',
    desc: '这条和之后的消息换成一段摘要，腾出上下文；这条消息放回输入框',
    note: true,
    run: foldMessages,
  },
  {
    id: 'upto',
    title: '总结到这里为止',
    desc: '这条之前的消息换成摘要，之后的原样保留',
    note: true,
    run: summarizeUpTo,
  },
  {
    id: 'branch',
    title: '从这里分出新对话',
    desc: '在新对话里从这条消息重来；原来的对话和文件都不动',
    run: branchConversation,
  },
]

/** What is offered for one of the user's messages. Its place in the list is its key. */
export function rewindActions(
  { folded: isFolded }: RewindTurn,
  { isFirst, otherVersions }: { isFirst: boolean; otherVersions: number },
  { files }: FileJournal,
  settings: Pick<Settings, 'context'>,
): RewindAction[] {
  const folded = isFolded && '这条已经在总结过的部分里'
  const off: Partial<Record<RewindActionId, string | false>> = {
    from: folded,
    upto:
      (isFirst && '这是第一条消息，前面没有可以总结的') ||
      folded ||
      (!isCompactMode(settings) && '上下文设成「整理成摘要」时才用摘要（设置 → 对话）'),
  }
  return actions
    .filter(action => !action.files || files.length > 0)
    .map(action => {
      const why = off[action.id]
      return {
        ...action,
        title: translate(action.title),
        desc: translate(action.desc, files.length) + (action.cuts && otherVersions ? alsoGo(otherVersions) : ''),
        ...(why && { off: translate(why) }),
      }
    })
}

const alsoGo = (versions: number) => translate('；这些消息的另外 {0} 个版本也一起去掉', versions)
