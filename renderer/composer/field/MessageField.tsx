import { type ComponentProps, type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react'
import { classNames } from '../../kit/class-names'
import { isUnbroken } from './unbroken'
import { focusTextUnlessTyping, writeText } from './write-text'
import './MessageField.css'

/**
 * A longer text fills the box however it breaks. To measure it once more at every key press would be felt, and so would
 * a duck that nods to each.
 */
export const longText = 20_000

interface MessageFieldProps extends Omit<ComponentProps<'textarea'>, 'ref' | 'value' | 'defaultValue'> {
  field: RefObject<HTMLTextAreaElement | null>
  text: string
  /** Drawn behind the text, and scrolled with it. */
  backdrop?: ReactNode
  /** While the message is being spoken. */
  stepsAside: boolean
}

/**
 * Where the message is written. React does not hold the text: it would copy a long one at every key press, and what a
 * script changes could not be undone. Another draft needs another field (`key`), or Ctrl+Z would bring back the last.
 */
export function MessageField({ field, text, backdrop, stepsAside, ...rest }: MessageFieldProps) {
  const frame = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    frame.current?.toggleAttribute('data-unbroken', isUnbroken(text))
    if (field.current) writeText(field.current, text)
  }, [field, text])

  useLayoutEffect(() => {
    const [box, textarea] = [frame.current, field.current]
    if (!box || !textarea) return
    focusTextUnlessTyping(textarea)
    // The text has its full height at once; only the window onto it grows softly.
    const observer = new ResizeObserver(() => {
      if (textarea.offsetHeight > 0) box.style.height = `${textarea.offsetHeight}px`
    })
    observer.observe(textarea)
    return () => observer.disconnect()
  }, [field])

  return (
    <div
      ref={frame}
      className={classNames('composer-field', stepsAside && 'voice-hidden')}
      // What is pasted is laid out before anybody hears that the text has changed.
      onBeforeInput={({ data, currentTarget }) =>
        isUnbroken(data) && currentTarget.toggleAttribute('data-unbroken', true)
      }
    >
      {backdrop}
      <textarea
        ref={field}
        className={classNames('composer-input', text.length > longText && 'long')}
        rows={1}
        spellCheck={false}
        onScroll={({ currentTarget }) => frame.current?.style.setProperty('--scroll', `${-currentTarget.scrollTop}px`)}
        {...rest}
      />
    </div>
  )
}
