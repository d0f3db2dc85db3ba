import { memo } from 'react'
import type { ToolPart } from '../../../shared/chat/conversation'
import { formatCount, translate } from '../../../shared/texts/translate'
import { ApprovalCard } from '../../content/approvals/ApprovalCard'
import { parseToolArgs } from '../../content/steps/tool-args'
import { ImageIcon, TokensIcon } from '../../kit/icons'

/** Many pictures or videos at once: the question, and afterwards what the user said. */
export const MediaBudgetNote = memo(function MediaBudgetNote({ part }: { part: ToolPart }) {
  if (part.status === 'waiting' && part.approval) return <ApprovalCard part={part} />
  if (part.status === 'running' || isUnanswered(part)) return null
  const { videos, pictures } = parseToolArgs(part.args)
  const counts = [
    videos ? translate('{0} 个视频', Number(videos)) : '',
    pictures ? translate('{0} 张图片', Number(pictures)) : '',
  ]
  const what = counts.filter(Boolean).join(translate('和'))
  return (
    <p className="aside-line">
      <ImageIcon />
      {translate(part.status === 'denied' ? '按你的选择，没有生成这 {0}' : '你同意了，开始生成 {0}', what)}
    </p>
  )
})

/** A task that has used up its tokens. */
export const TokenBudgetNote = memo(function TokenBudgetNote({ part }: { part: ToolPart }) {
  if (part.status === 'waiting' && part.approval) return <ApprovalCard part={part} />
  if (isUnanswered(part)) return null
  const spent = formatCount(Number(parseToolArgs(part.args).spent) || 0)
  return (
    <p className="aside-line">
      <TokensIcon />
      {translate(
        part.status === 'denied'
          ? '已按你的选择停下（这个任务共用了约 {0} tokens）。可以在「设置 → 对话」里调整单次任务上限。'
          : '用了约 {0} tokens，已继续',
        spent,
      )}
    </p>
  )
})

/** The answer was stopped, or the program ended, before the user had said anything. */
const isUnanswered = ({ meta }: ToolPart) => meta?.kind === 'held'
