import { type KeyboardEvent, type MouseEvent, useMemo, useRef } from 'react'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { copiedMs, copyText } from '../copy-text'
import { handleMediaClick } from '../media/media-click'
import { BlockReader } from './block-reader'
import { MarkdownPart, partLength } from './MarkdownPart'
import { useSmoothReveal } from './smooth-reveal'
import './markdown.css'

interface MarkdownProps {
  text: string
  /** The text is still growing. */
  streaming?: boolean
  /** Begins the ids of the blocks; no two texts in the window share one. */
  idPrefix: string
  className?: string
  /** Web pages and diagrams in code blocks become cards that open beside the chat. */
  artifacts?: boolean
}

/** The one view that draws what a model writes. */
export function Markdown({ text, streaming = false, idPrefix, className, artifacts = true }: MarkdownProps) {
  const shown = useSmoothReveal(text, streaming)
  const growing = streaming || shown.length < text.length
  const reader = useRef<BlockReader>(null)
  reader.current ??= new BlockReader()
  const { tokens, links } = useMemo(
    () => (reader.current ?? new BlockReader()).blocks(shown, growing),
    [shown, growing],
  )
  const last = tokens.findLastIndex(token => token.type !== 'space')
  const parts = Math.max(1, Math.ceil(tokens.length / partLength))
  return (
    <div className={classNames('md', growing && 'streaming', className)} onClick={onClick} onKeyDown={pressByKey}>
      {Array.from({ length: parts }, (_, i) => (
        <MarkdownPart
          key={i}
          tokens={tokens.slice(i * partLength, (i + 1) * partLength)}
          links={links}
          first={i * partLength}
          last={last}
          outer={i === 0 || i === parts - 1}
          idPrefix={idPrefix}
          streaming={growing}
          artifacts={artifacts}
        />
      ))}
    </div>
  )
}

function onClick(event: MouseEvent) {
  const target = event.target
  if (!(target instanceof Element)) return
  if (handleMediaClick(target)) event.preventDefault()
  else copyNestedCode(target)
}

/** Pictures and file cards stand in running text, where no real button can hold them. */
function pressByKey(event: KeyboardEvent) {
  const { target, key } = event
  if ((key !== 'Enter' && key !== ' ') || !(target instanceof HTMLElement) || target.role !== 'button') return
  event.preventDefault()
  target.click()
}

/** The copy button of a code block that stands inside a list or a quotation. */
async function copyNestedCode(target: Element): Promise<void> {
  const button = target.closest('[data-copy]')
  const label = button?.querySelector('span')
  const code = button?.closest('.code-block')?.querySelector('code')?.textContent
  if (!button || !label || code == null || !(await copyText(code))) return
  button.classList.add('copied')
  label.textContent = translate('已复制')
  setTimeout(() => {
    button.classList.remove('copied')
    label.textContent = translate('复制')
  }, copiedMs)
}
