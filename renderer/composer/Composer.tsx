import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { SendIcon, StopIcon } from '../kit/icons'
import { abortChat, composerTextBus, sendMessage, steerTask, useStore } from '../state'
import './Composer.css'

/** The message box. While an answer is written, what is sent goes into the running turn. */
export function Composer({ empty }: { empty: boolean }) {
  const [text, setText] = useState('')
  const field = useRef<HTMLTextAreaElement>(null)
  const busy = useStore(({ currentId, streaming }) => currentId !== null && currentId in streaming)
  useGrowingField(field, text)

  useEffect(
    () =>
      composerTextBus.on(given => {
        if (given !== undefined) setText(given)
        field.current?.focus()
      }),
    [],
  )

  const ready = text.trim() !== ''
  const send = async () => {
    if (!ready) return
    setText('')
    const sent = busy ? steerTask(text) : await sendMessage(text)
    if (!sent) setText(text)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    void send()
  }
  const stops = busy && !ready
  return (
    <div className="composer">
      <textarea
        ref={field}
        value={text}
        rows={1}
        autoFocus
        placeholder={translate(placeholder(empty, busy))}
        onChange={event => setText(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <div className="composer-bar">
        <button
          type="button"
          className={classNames('send-btn', ready && 'ready', stops && 'stop')}
          aria-label={translate(stops ? '停止' : '发送')}
          disabled={!ready && !busy}
          onClick={() => (stops ? abortChat() : send())}
        >
          {stops ? <StopIcon weight="fill" /> : <SendIcon weight="bold" />}
        </button>
      </div>
    </div>
  )
}

function placeholder(empty: boolean, busy: boolean): string {
  if (busy) return '补充说明或调整方向，会在模型下一步时交给它…'
  return empty ? '今天想聊点什么？' : '继续提问…'
}

function useGrowingField(field: { current: HTMLTextAreaElement | null }, text: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the text decides the height
  useLayoutEffect(() => {
    const { current } = field
    if (!current) return
    current.style.height = '0'
    current.style.height = `${Math.min(current.scrollHeight, 260)}px`
  }, [field, text])
}
