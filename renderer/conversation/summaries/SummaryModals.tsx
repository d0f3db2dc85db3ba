/*
 * Shows the text of a summary in a dialog, with who wrote it and when, and a button to stop using
 * it. The store says which summary is open and the text is looked up there live, so a dialog
 * closes by itself once its summary is gone. What is drawn comes from a lingering copy instead,
 * which lets the content stay while the dialog goes away. Both dialogs share the body and the
 * helpers for writer and time.
 */
import type { MessageFold, RunningSummary } from '../../../shared/chat/conversation'
import { localeTag, translate } from '../../../shared/texts/translate'
import { Markdown } from '../../content/markdown/Markdown'
import { Button } from '../../kit/Button'
import { DeleteIcon, UndoIcon } from '../../kit/icons'
import { Modal } from '../../kit/layers/Modal'
import { ModalHead } from '../../kit/layers/ModalHead'
import { useLingerValue } from '../../kit/motion/use-linger'
import { dropFold, openFold, openSummary, removeSummary, shownSummary, useStore } from '../../state'
import './SummaryModals.css'

/** What the model gets in place of the oldest messages, and the way to do without it. */
export function SummaryModal() {
  // The id of the chat whose summary is open, or null when none is.
  const convId = useStore(state => state.summaryOpen)
  // Undefined when no chat is asked for or it is not in the cache, and that keeps the dialog
  // closed.
  const summary = useStore(({ cache }) => {
    const conversation = convId === null ? undefined : cache[convId]
    return conversation && shownSummary(conversation)
  })
  // The chat's id is copied in, because the content may outlast the store's own note of which
  // summary is open.
  const shown = useLingerValue(summary && convId ? { ...summary, convId } : null, 220)
  const close = () => openSummary(null)
  return (
    <Modal className="summary-modal" open={summary !== undefined} onClose={close}>
      {shown && (
        <>
          <ModalHead title={translate('对话摘要')} onClose={close} />
          <SummaryText idPrefix={`sum-${shown.convId}`} text={shown.text}>
            {translate('代替前 {0} 条消息发给模型{1} · {2}', shown.count, writerOf(shown), timeOf(shown))}
          </SummaryText>
          <footer className="modal-foot ruled">
            <p>{translate('原文仍然保留在对话里，只是不再每次都发给模型。')}</p>
            <Button variant="ghost" onClick={() => removeSummary(shown.convId)}>
              <DeleteIcon />
              {translate('删除摘要')}
            </Button>
          </footer>
        </>
      )}
    </Modal>
  )
}

/** The summary that stands for some messages in the middle. */
export function MessageFoldModal() {
  // A chat can have several folds, so this holds the chat's id and the fold's.
  const open = useStore(state => state.foldOpen)
  // Null when nothing is open and undefined when the fold is no longer found; the dialog treats
  // both as closed.
  const fold = useStore(({ cache }) => open && cache[open.convId]?.folds?.find(({ id }) => id === open.id))
  const shown = useLingerValue(fold && open ? { ...fold, convId: open.convId } : null, 220)
  const close = () => openFold(null)
  return (
    <Modal className="summary-modal" open={Boolean(fold)} onClose={close}>
      {shown && (
        <>
          <ModalHead title={translate('这一段的摘要')} onClose={close} />
          <SummaryText idPrefix={`fold-${shown.id}`} text={shown.text}>
            {translate('代替 {0} 条消息发给模型{1} · {2}', shown.count, writerOf(shown), timeOf(shown))}
            {shown.note && (
              <>
                <br />
                {translate('你让它特别留下：{0}', shown.note)}
              </>
            )}
          </SummaryText>
          <footer className="modal-foot ruled">
            <p>{translate('原文仍然在对话里（点「看原文」），只是发给模型时用摘要代替。')}</p>
            <Button variant="ghost" onClick={() => dropFold(shown.convId, shown.id)}>
              <UndoIcon />
              {translate('不用摘要了')}
            </Button>
          </footer>
        </>
      )}
    </Modal>
  )
}

interface SummaryTextProps {
  /**
   * Differs for each summary and fold, so ids made inside the text don't clash on the page.
   */
  idPrefix: string
  text: string
  /** Whose it is. */
  children: React.ReactNode
}

/**
 * The children are the line on the origin, which each dialog words in its own way.
 */
function SummaryText({ idPrefix, text, children }: SummaryTextProps) {
  return (
    <div className="modal-body">
      <p className="summary-origin">{children}</p>
      <Markdown text={text} idPrefix={idPrefix} artifacts={false} />
    </div>
  )
}

/**
 * The result goes right behind the number of messages and brings its own separator, so without a
 * known model nothing is left dangling.
 */
function writerOf({ model, local }: Partial<RunningSummary & MessageFold>): string {
  if (!model) return ''
  return translate(local ? ' · 由本机的 {0} 整理' : ' · 由 {0} 整理', model)
}

function timeOf({ at }: { at: number }): string {
  // The locale decides the order of the date, but the clock runs from 0 to 23 in each language:
  // midnight reads as hour 0, not 12 or 24.
  return new Date(at).toLocaleString(localeTag(), { dateStyle: 'medium', timeStyle: 'short', hourCycle: 'h23' })
}
