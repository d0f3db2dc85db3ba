/*
 * Draws the two lines in a chat that tell where the model gets a summary instead of the messages.
 * One stands below everything a running summary covers; the other stands for a stretch in the
 * middle and can also unfold the messages it replaces. Viewing a summary only records in the store
 * which one is open.
 */
import type { Conversation, MessageFold, RunningSummary } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { DownIcon, SummaryIcon } from '../../kit/icons'
import { openFold, openSummary } from '../../state'
import './SummaryMarkers.css'

/** The model gets a summary in place of everything above. */
export function SummaryMarker({ convId, summary }: { convId: string; summary: RunningSummary }) {
  return (
    <div className="sum-mark">
      <button
        type="button"
        data-tip={translate('发给模型时，以上内容用这份摘要代替原文，省 token 也不会超出上下文')}
        onClick={() => openSummary(convId)}
      >
        <SummaryIcon />
        {translate('以上 {0} 条消息已整理成摘要', summary.count)}
        <b>{translate('查看')}</b>
      </button>
    </div>
  )
}

/**
 * The marker keeps no state: whoever draws it decides whether the messages are shown.
 */
interface MessageFoldMarkerProps {
  convId: Conversation['id']
  fold: MessageFold
  /** The messages it stands for are shown. */
  open: boolean
  /**
   * Asks the owner to switch; the marker changes once it is given the other value of open.
   */
  onToggle(): void
}

/** Stands where a summary replaces some messages. */
export function MessageFoldMarker({ convId, fold, open, onToggle }: MessageFoldMarkerProps) {
  return (
    <div className={classNames('sum-mark fold-mark', open && 'open')}>
      <button
        type="button"
        data-tip={translate('发给模型时，这一段用这份摘要代替原文')}
        onClick={() => openFold({ convId, id: fold.id })}
      >
        <SummaryIcon />
        {translate('这里的 {0} 条消息已总结', fold.count)}
        <b>{translate('查看')}</b>
      </button>
      <button type="button" className="fold-toggle" aria-expanded={open} onClick={onToggle}>
        {translate(open ? '收起原文' : '看原文')}
        <DownIcon className="fold-chev" weight="bold" />
      </button>
    </div>
  )
}
