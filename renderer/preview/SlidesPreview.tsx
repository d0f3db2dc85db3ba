import { translate } from '../../shared/texts/translate'
import { PanelNote } from '../content/PanelNote'
import { SlidesIcon } from '../kit/icons'
import type { FileViewProps } from './FilePreview'
import { PreviewSpinner } from './PreviewSpinner'
import { useDocument } from './use-document'
import './SlidesPreview.css'

/** What stands on the slides of a deck, without its looks. */
export function SlidesPreview({ bytes }: FileViewProps) {
  const reading = useDocument('pptx', bytes)
  if (!reading) return <PreviewSpinner />
  const { content: slides, reason } = reading
  if (!slides?.length)
    return <PanelNote icon={SlidesIcon}>{reason ?? translate('这个演示文稿没有可预览的文字')}</PanelNote>
  return (
    <div className="pv-scroll">
      {slides.map(([heading, ...lines], i) => (
        <section key={i} className="doc-page slide-page">
          <small className="num">{i + 1}</small>
          <h3>{heading || translate('（无标题）')}</h3>
          {lines.map((line, n) => (
            <p key={n}>{line}</p>
          ))}
        </section>
      ))}
    </div>
  )
}
