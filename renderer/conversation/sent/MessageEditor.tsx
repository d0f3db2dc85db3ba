import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import type { SentMessage } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { changeDraft, useDraft, useTypedText, wholeText } from '../../composer'
import { FoldedStart } from '../../content/texts/FoldedStart'
import { endPastedTable } from '../../content/texts/pasted-table'
import { Button } from '../../kit/Button'
import { editAndResend, useStore } from '../../state'

interface MessageEditorProps {
  msg: SentMessage
  /** Names the new text among all that is written and not sent: it waits there while another chat is open. */
  draft: string
  /** The user has just begun, and goes on writing here. */
  begun: boolean
  /** Nothing is being written in the conversation. Otherwise the new text waits here. */
  canSend: boolean
  onClose(): void
}

/** Changes a sent message; the answers after it are made anew. */
export function MessageEditor({ msg, draft: key, begun, canSend, onClose }: MessageEditorProps) {
  const draft = useDraft(key)
  const field = useRef<HTMLTextAreaElement>(null)
  const takeTyped = useTypedText(field, key)
  const withModifier = useStore(({ settings }) => settings?.sendKey === 'ctrlEnter')

  useLayoutEffect(() => {
    const { current } = field
    if (!begun) return
    current?.focus()
    current?.setSelectionRange(current.value.length, current.value.length)
  }, [begun])

  // biome-ignore lint/correctness/useExhaustiveDependencies: the text decides the height
  useLayoutEffect(() => {
    const { current } = field
    if (!current) return
    current.style.height = '0'
    current.style.height = `${Math.min(current.scrollHeight, 360)}px`
  }, [draft.text])

  const whole = wholeText(draft).trim()
  const ready = canSend && whole !== ''
  const send = () => {
    if (ready && editAndResend(msg.id, whole)) onClose()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing || event.keyCode === 229) return // the input method's own keys
    if (event.key === 'Enter' && (withModifier ? event.ctrlKey || event.metaKey : !event.shiftKey)) {
      event.preventDefault()
      send()
    } else if (event.key === 'Escape') {
      event.preventDefault()
      onClose()
    }
  }

  return (
    <div className="msg-editor">
      <FoldedStart folded={draft.folded ?? ''} onRemove={() => changeDraft(key, () => ({ folded: undefined }))} />
      <textarea
        ref={field}
        value={draft.text}
        aria-label={translate('编辑')}
        onChange={takeTyped}
        onKeyDown={onKeyDown}
        onPaste={endPastedTable}
      />
      <div className="msg-editor-foot">
        <span>{translate(canSend ? '修改后会重新生成之后的回答' : '等正在写的回答写完或停下，就能发送')}</span>
        <Button variant="ghost" size="sm" onClick={onClose}>
          {translate('取消')}
        </Button>
        <Button variant="primary" size="sm" disabled={!ready} onClick={send}>
          {translate('发送')}
        </Button>
      </div>
    </div>
  )
}
