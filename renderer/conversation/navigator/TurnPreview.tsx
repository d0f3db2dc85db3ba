/*
 * Sums up a turn for the card beside the rail: its place and time, the question on one line, and
 * the start of the answer's active variant. Where question or answer has no words, a phrase tells
 * why, which reasonForSilence picks for the answer.
 */
import { oneLine } from '../../../shared/basics/values'
import { activeVariant, type MessageVariant, wordsShown } from '../../../shared/chat/conversation'
import { modelLabel } from '../../../shared/models/model-labels'
import { plainPreview } from '../../../shared/texts/plain-preview'
import { translate } from '../../../shared/texts/translate'
import { formatTurnTime } from '../../content/texts/time-labels'
import { AttachIcon } from '../../kit/icons'
import { answerText, isMac } from '../../state'
import type { Turn } from './turns'

interface TurnPreviewProps {
  turn: Turn
  index: number
  total: number
}

/** A question and the beginning of its answer, in a few plain lines. */
export function TurnPreview({ turn: { q, a }, index, total }: TurnPreviewProps) {
  // Stays undefined while the question has no answer; the model's name is then left out and
  // reasonForSilence says so.
  const variant = a && activeVariant(a)
  const files = q.attachments?.length ?? 0
  // Can come out empty, for instance when only files were sent; the phrase shown instead depends
  // on whether there are any.
  const question = oneLine(wordsShown(q))
  const answer = plainPreview(answerText(variant))
  return (
    <>
      <p className="tn-meta num">
        <b>
          {index + 1}/{total}
        </b>
        <span>{formatTurnTime(q.createdAt)}</span>
        {variant?.model && <span className="ell">{modelLabel(variant.model, variant.providerName)}</span>}
      </p>
      <p className="tn-question">
        {files > 0 && (
          <span className="tn-files num">
            <AttachIcon />
            {files}
          </span>
        )}
        {question || translate(files > 0 ? '发送了附件' : '（空消息）')}
      </p>
      <p className="tn-answer">{answer || <i>{translate(reasonForSilence(variant))}</i>}</p>
      <p className="tn-foot">
        {translate('点击跳转 ·')}
        <kbd>{isMac() ? '⌥' : 'Alt'}</kbd>
        <kbd>↑</kbd>
        <kbd>↓</kbd>
        {translate('逐条切换')}
      </p>
    </>
  )
}

/**
 * The order decides: the status goes before the parts, so a stopped answer that used a tool reads
 * as stopped. Among finished ones "ask" goes before "tool", so an answer with both reads as
 * waiting for the user.
 */
function reasonForSilence(variant: MessageVariant | undefined): string {
  if (!variant) return '还没有回答'
  const has = (type: string) => variant.parts.some(part => part.type === type)
  if (variant.status === 'streaming') return has('tool') ? '正在处理…' : '正在思考…'
  if (variant.status === 'error') return '这次回答出错了'
  if (variant.status === 'stopped') return '回答已停止'
  if (has('ask')) return '（生成视频前在等你确认设置）'
  return has('tool') ? '（处理了文件，没有文字回答）' : '（没有文字内容）'
}
