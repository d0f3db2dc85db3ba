/*
 * Shows the text of a deck as a column of numbered pages. `useDocument` reads the slides, with a
 * spinner until they come and a note if there are none. The first line of a slide becomes its
 * heading, the others paragraphs.
 */
import type { ReactNode } from 'react'
import { translate } from '../../shared/texts/translate'
import { PanelNote } from '../content/panel/PanelNote'
import { SlidesIcon } from '../kit/icons'
import type { FileViewProps } from './file-view'
import { PreviewSpinner } from './PreviewSpinner'
import { useDocument } from './use-document'
import './SlidesPreview.css'

/** What stands on the slides of a deck, without its looks. */
export function SlidesPreview(file: FileViewProps) {
  const reading = useDocument('slides', file)
  if (!reading) return <PreviewSpinner />
  const { content: slides, reason } = reading
  if (!slides?.length)
    return <PanelNote icon={SlidesIcon}>{reason ?? translate('这个演示文稿没有可预览的文字')}</PanelNote>
  // A slide without lines has no `heading`, and gets the same placeholder title as one whose first
  // line is empty.
  return (
    <div className="pv-scroll">
      {slides.map(({ lines: [heading, ...lines], notes = [] }, i) => (
        <section key={i} className="doc-page slide-page">
          <small className="num">{i + 1}</small>
          <h3>{heading ? withStruckOut(heading) : translate('（无标题）')}</h3>
          {lines.map((line, n) => (
            <p key={n}>{withStruckOut(line)}</p>
          ))}
          {notes.length > 0 && (
            <aside>
              <h4>{translate('备注')}</h4>
              {notes.join('\n')}
            </aside>
          )}
        </section>
      ))}
    </div>
  )
}

/** It comes as "~~12~~". */
function withStruckOut(line: string): ReactNode[] {
  // The group in the pattern keeps the struck text in the result, at the odd places: "a ~~12~~ b"
  // gives "a ", "12", " b". A line that starts with the marks gets an empty string first, so this
  // holds there as well.
  return line.split(/~~(.+?)~~/).map((text, i) => (i % 2 ? <s key={i}>{text}</s> : text))
}
