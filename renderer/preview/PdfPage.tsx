import type { PDFDocumentProxy } from 'pdfjs-dist'
import { memo, type RefObject, useEffect, useRef, useState } from 'react'

interface PdfPageProps {
  pdf: PDFDocumentProxy
  number: number
  /** What is printed on it, unless that is its number. */
  label: string | undefined
  width: number
  /** Height by width, until the page tells its own. */
  usualRatio: number
}

/** A page is drawn when it comes this near to the view, and given up when it is farther away. */
const nearness = '600px 0px'
/** The browser draws nothing on larger canvases. */
const mostPixels = 64_000_000

export const PdfPage = memo(function PdfPage({ pdf, number, label, width, usualRatio }: PdfPageProps) {
  const paper = useRef<HTMLDivElement>(null)
  const near = useNear(paper)
  const [ratio, setRatio] = useState(usualRatio)

  useEffect(() => {
    if (!near) {
      paper.current?.replaceChildren()
      return
    }
    const drawing = new AbortController()
    drawPage(pdf, number, width, drawing.signal).then(
      canvas => {
        if (drawing.signal.aborted) return
        setRatio(canvas.height / canvas.width)
        paper.current?.replaceChildren(canvas) // until now the old one stood in, at the new size
      },
      error => drawing.signal.aborted || console.warn('PDF page not drawn', number, error),
    )
    return () => drawing.abort()
  }, [pdf, number, width, near])

  return (
    <div className="pdf-page" style={{ width, height: Math.round(width * ratio) }}>
      <div ref={paper} />
      <small className="num">{label || number}</small>
    </div>
  )
})

function useNear(element: RefObject<HTMLElement | null>): boolean {
  const [near, setNear] = useState(false)
  useEffect(() => {
    const box = element.current
    if (!box) return
    const observer = new IntersectionObserver(entries => setNear(entries.at(-1)?.isIntersecting === true), {
      root: box.closest('.pdf-pages'),
      rootMargin: nearness,
    })
    observer.observe(box)
    return () => observer.disconnect()
  }, [element])
  return near
}

async function drawPage(
  pdf: PDFDocumentProxy,
  number: number,
  width: number,
  signal: AbortSignal,
): Promise<HTMLCanvasElement> {
  const page = await pdf.getPage(number)
  signal.throwIfAborted()
  const natural = page.getViewport({ scale: 1 })
  const sharp = (width / natural.width) * (window.devicePixelRatio || 1)
  const most = Math.sqrt(mostPixels / (natural.width * natural.height))
  const viewport = page.getViewport({ scale: Math.min(sharp, most) })
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(viewport.width)
  canvas.height = Math.round(viewport.height)
  const drawing = page.render({ canvas, viewport })
  signal.addEventListener('abort', () => drawing.cancel())
  await drawing.promise
  page.cleanup()
  return canvas
}
