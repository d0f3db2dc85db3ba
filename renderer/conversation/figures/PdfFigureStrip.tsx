import { translate } from '../../../shared/texts/translate'
import type { PdfFigureCard } from '../../../shared/tools/tool-cards'
import { ipcClient, openImageViewer } from '../../state'
import { useStripEdges } from '../results/use-strip-edges'
import './figures.css'

/** Slides and pages are the same word only in Chinese. */
export const pageLabel = (page: number) => translate('第 {0} 页@@pdf', page)

/** The figures that were found in a PDF, under the names by which the model knows them. */
export function PdfFigureStrip({ figs }: { figs: PdfFigureCard[] }) {
  const [strip, edges] = useStripEdges(figs.length)
  return (
    <div ref={strip} className="strip pdf-figs" data-edges={edges}>
      {figs.map(({ id, src, label, caption, page }, i) => (
        <button
          key={id}
          type="button"
          style={{ '--i': Math.min(i, 12) }}
          data-tip={caption || label}
          onClick={() => openImageViewer(src)}
        >
          <img src={ipcClient.loadable(src)} alt="" loading="lazy" decoding="async" draggable={false} />
          <span className="ell">
            <b>{id}</b> {label}
          </span>
          <small>{pageLabel(page)}</small>
        </button>
      ))}
    </div>
  )
}
