/*
 * Draws Markdown, also while it is still being written. The text runs through the smoothing hooks
 * and is cut into sections; each section keeps a reader that cuts it into blocks, and these are
 * drawn in parts of `partLength`. Link targets of the whole text are gathered only when nothing
 * grows any more, and then reach each section. One click handler on the outer element serves
 * everything inside.
 */
import type { Links } from 'marked'
import { type MouseEvent, memo, useMemo, useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { handleMediaClick, pressByKey } from '../media/media-click'
import { NearSlot } from '../NearSlot'
import { copiedMs, copyText } from '../texts/copy-text'
import { BlockReader, linkTargets } from './block-reader'
import { handleFileClick } from './file-names'
import { MarkdownPart, partLength } from './MarkdownPart'
import { markdownSections } from './sections'
import { useSlowedFlood, useSmoothReveal } from './smooth-reveal'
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
  const shown = useSmoothReveal(useSlowedFlood(text, streaming), streaming)
  // What is shown may lag behind the text, so it goes on growing after the stream has ended, until
  // the last characters are out.
  const growing = streaming || shown.length < text.length
  const sections = useMemo(() => markdownSections(shown), [shown])
  // Undefined leaves the readers with the targets they find themselves. If the finished text
  // defines any, the new object makes each reader start over, so that links at the beginning find
  // them too.
  const targets = useMemo(() => (growing ? undefined : linkTargets(sections)), [growing, sections])
  return (
    <div className={classNames('md', growing && 'streaming', className)} onClick={onClick} onKeyDown={pressByKey}>
      {sections.map((section, i) => {
        // Text is added to the last section only. The props of those before it stay equal, and
        // `memo` skips them.
        const isEnd = i === sections.length - 1
        const props = { text: section, growing: growing && isEnd, artifacts, targets }
        // Block ids here look like "a:0", in the second section like "a.1:0", so they can't
        // collide although each section counts from 0.
        if (i === 0) return <Section key={i} {...props} idPrefix={idPrefix} />
        // The guess takes 50 characters for a line of height 29: 1,000 characters make 580.
        return (
          <NearSlot
            key={i}
            className="md-section"
            start={isEnd}
            keep={props.growing}
            guessHeight={() => Math.ceil(section.length / 50) * 29}
          >
            <Section {...props} idPrefix={`${idPrefix}.${i}`} />
          </NearSlot>
        )
      })}
    </div>
  )
}

interface SectionProps {
  text: string
  growing: boolean
  idPrefix: string
  artifacts: boolean
  targets: Links | undefined
}

const Section = memo(function Section({ text, growing, idPrefix, artifacts, targets }: SectionProps) {
  // Kept in state because the reader remembers the blocks it is done with. A new one for each
  // drawing would read the section from its beginning again.
  const [reader] = useState(() => new BlockReader())
  const { tokens, links } = useMemo(() => reader.blocks(text, growing, targets), [reader, text, growing, targets])
  // Empty lines at the end are passed over, so the block being written is the last one that shows
  // anything.
  const last = tokens.findLastIndex(token => token.type !== 'space')
  // 61 tokens make three parts. No tokens still make one, which is empty.
  const parts = Math.max(1, Math.ceil(tokens.length / partLength))
  return Array.from({ length: parts }, (_, i) => (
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
  ))
})

function onClick(event: MouseEvent) {
  const target = event.target
  if (!(target instanceof Element)) return
  // Each handler tells whether it took the click. Only a click that neither wanted can be meant
  // for a copy button.
  if (handleMediaClick(target, event) || handleFileClick(target, event)) event.preventDefault()
  else copyNestedCode(target)
}

/** The copy button of a code block that stands inside a list or a quotation. */
async function copyNestedCode(target: Element): Promise<void> {
  const button = target.closest('[data-copy]')
  const label = button?.querySelector('span')
  const code = button?.closest('.code-block')?.querySelector('code')?.textContent
  // Empty code is still copied. If copying fails, the button stays as it was and claims nothing.
  if (!button || !label || code == null || !(await copyText(code))) return
  button.classList.add('copied')
  label.textContent = translate('已复制')
  setTimeout(() => {
    button.classList.remove('copied')
    label.textContent = translate('复制')
  }, copiedMs)
}
