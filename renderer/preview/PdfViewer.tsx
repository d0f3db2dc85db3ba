import type { PDFDocumentProxy } from 'pdfjs-dist'
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { PanelNote } from '../content/panel/PanelNote'
import { loadPdf, pageLabels } from '../documents/pdf'
import { IconButton } from '../kit/IconButton'
import { PdfIcon, ZoomInIcon, ZoomOutIcon } from '../kit/icons'
import type { FileViewProps } from './file-view'
import { PdfPage } from './PdfPage'
import { PreviewSpinner } from './PreviewSpinner'
import { PreviewTools } from './PreviewTools'
import './PdfViewer.css'

const zoomStep = 0.15
const leastZoom = 0.5
const mostZoom = 3
/** A file of 3 kB may claim millions, which would fill the memory. */
const mostPages = 10_000

export function PdfViewer({ bytes, line }: FileViewProps) {
  const pdf = usePdf(bytes)
  if (pdf === undefined) return <PreviewSpinner />
  if (!pdf) return <PanelNote icon={PdfIcon}>{translate('这个 PDF 无法打开（可能已加密或损坏）')}</PanelNote>
  return <PdfPages {...pdf} first={line} />
}

interface OpenPdf {
  pdf: PDFDocumentProxy
  /** Height by width of the first page; most others are like it. */
  ratio: number
  /** The numbers that are printed on the pages, where the file tells them. */
  labels: string[] | null
}

/** Undefined while it is opened, null when it can't be. */
function usePdf(bytes: Uint8Array): OpenPdf | null | undefined {
  const [open, setOpen] = useState<OpenPdf | null>()
  useEffect(() => {
    let wanted = true
    const opening = openPdf(bytes)
    opening.then(
      found => wanted && setOpen(found),
      () => wanted && setOpen(null),
    )
    return () => {
      wanted = false
      opening.then(({ pdf }) => pdf.destroy()).catch(() => {}) // it never opened
    }
  }, [bytes])
  return open
}

async function openPdf(bytes: Uint8Array): Promise<OpenPdf> {
  const pdf = await loadPdf(bytes)
  const { width, height } = (await pdf.getPage(1)).getViewport({ scale: 1 })
  return { pdf, ratio: height / width, labels: await pageLabels(pdf) }
}

function PdfPages({ pdf, ratio, labels, first }: OpenPdf & { first: number | undefined }) {
  const box = useRef<HTMLDivElement>(null)
  const [zoom, setZoom] = useState(1)
  const width = Math.round(usePageWidth(box) * zoom)
  useSamePlace(box, width)
  const isDrawn = width > 0
  useLayoutEffect(() => {
    if (isDrawn && first) box.current?.children[first - 1]?.scrollIntoView()
  }, [isDrawn, first])
  const zoomBy = (step: number) =>
    setZoom(Math.min(mostZoom, Math.max(leastZoom, Math.round((zoom + step) * 100) / 100)))
  return (
    <>
      <PreviewTools>
        <IconButton tip={translate('缩小')} size="sm" disabled={zoom <= leastZoom} onClick={() => zoomBy(-zoomStep)}>
          <ZoomOutIcon />
        </IconButton>
        <button type="button" className="pdf-zoom num" data-tip={translate('适应宽度')} onClick={() => setZoom(1)}>
          {Math.round(zoom * 100)}%
        </button>
        <IconButton tip={translate('放大')} size="sm" disabled={zoom >= mostZoom} onClick={() => zoomBy(zoomStep)}>
          <ZoomInIcon />
        </IconButton>
      </PreviewTools>
      {pdf.numPages > mostPages && (
        <p className="pv-hint">{translate('文档太长，只显示前面的部分，要看后面的请用系统程序打开')}</p>
      )}
      <div ref={box} className="pv-scroll pdf-pages">
        {isDrawn &&
          Array.from({ length: Math.min(pdf.numPages, mostPages) }, (_, i) => (
            <PdfPage key={i} pdf={pdf} number={i + 1} label={labels?.[i]} width={width} usualRatio={ratio} />
          ))}
      </div>
    </>
  )
}

const besidePage = 76
const leastWidth = 200
/** The pages are drawn anew once the user has stopped changing the panel's width. */
const settleMs = 120

/** The width of a page that fits into the box; 0 until it is known. */
function usePageWidth(box: RefObject<HTMLElement | null>): number {
  const [width, setWidth] = useState(0)
  useLayoutEffect(() => {
    const element = box.current
    if (!element) return
    let timer: ReturnType<typeof setTimeout>
    const measure = () => setWidth(Math.max(leastWidth, element.clientWidth - besidePage))
    const observer = new ResizeObserver(() => {
      clearTimeout(timer)
      timer = setTimeout(measure, settleMs)
    })
    measure()
    observer.observe(element)
    return () => {
      observer.disconnect()
      clearTimeout(timer)
    }
  }, [box])
  return width
}

/** What was read stays in view when the pages get another size. */
function useSamePlace(box: RefObject<HTMLElement | null>, width: number): void {
  const before = useRef(width)
  useLayoutEffect(() => {
    if (box.current && before.current > 0) box.current.scrollTop *= width / before.current
    before.current = width
  }, [box, width])
}
