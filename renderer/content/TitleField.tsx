import { useEffect, useRef, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { renameConversation } from '../state'

interface TitleFieldProps {
  convId: string
  title: string
  className?: string
  /** `byKey`: the field had the focus until now, and someone should take it. */
  onEnd(byKey: boolean): void
}

/** Where a conversation gets another title. Enter and leaving it keep what was typed, Escape doesn't. */
export function TitleField({ convId, title, className, onEnd }: TitleFieldProps) {
  const [text, setText] = useState(title)
  const [before] = useState(title) // the model may find a better one meanwhile: who typed nothing keeps that
  const field = useRef<HTMLInputElement>(null)
  const ended = useRef(false) // taking the field away makes it lose the focus once more

  useEffect(() => field.current?.select(), [])

  const end = (keep: boolean, byKey: boolean) => {
    if (ended.current) return
    ended.current = true
    const wanted = text.trim()
    if (keep && wanted && wanted !== before) void renameConversation(convId, wanted)
    onEnd(byKey)
  }
  return (
    <input
      ref={field}
      className={className}
      aria-label={translate('重命名')}
      spellCheck={false}
      value={text}
      onChange={event => setText(event.target.value)}
      onBlur={() => end(true, false)}
      onKeyDown={event => {
        event.stopPropagation() // arrows and Escape mean the text here
        if (event.nativeEvent.isComposing) return
        if (event.key !== 'Enter' && event.key !== 'Escape') return
        event.preventDefault() // else the key would press what gets the focus
        end(event.key === 'Enter', true)
      }}
    />
  )
}
