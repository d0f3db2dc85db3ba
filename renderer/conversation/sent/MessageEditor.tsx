import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import type { SentMessage } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { FoldedStart, foldStart } from '../../content/texts/FoldedStart'
import { endPastedTable, endsInTable } from '../../content/texts/pasted-table'
import { Button } from '../../kit/Button'
import { editAndResend, useStore } from '../../state'

interface MessageEditorProps {
  msg: SentMessage
  /** Nothing is being written in the conversation. Otherwise the new text waits here. */
  canSend: boolean
  onClose(): void
}

/** Changes a sent message; the answers after it are made anew. */
export function MessageEditor({ msg, canSend, onClose }: MessageEditorProps) {
  const [{ folded, text }, setWritten] = useState(() => foldStart(endsInTable(msg.text) ? `${msg.text}\n` : msg.text))
  const field = useRef<HTMLTextAreaElement>(null)
  const withModifier = useStore(({ settings }) => settings?.sendKey === 'ctrlEnter')

  useLayoutEffect(() => {
    const { current } = field
    current?.focus()
    current?.setSelectionRange(current.value.length, current.value.length)
  }, [])

  // biome-ignore lint/correctness/useExhaustiveDependencies: the text decides the height
  useLayoutEffect(() => {
    const { current } = field
    if (!current) return
    current.style.height = '0'
    current.style.height = `${Math.min(current.scrollHeight, 360)}px`
  }, [text])

  const whole = (folded + text).trim()
  const ready = canSend && whole !== ''
  const send = () => {
    if (!ready) return
    onClose()
    editAndResend(msg.id, whole)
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
      <FoldedStart folded={folded} onRemove={() => setWritten({ folded: '', text })} />
      <textarea
        ref={field}
        value={text}
        aria-label={translate('编辑')}
        onChange={event => setWritten({ folded, text: event.target.value })}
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
