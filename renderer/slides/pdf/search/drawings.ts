// The pictures and lines of a page, as boxes: they tell where a figure is, whatever the text around it looks like.
import type { PDFPageProxy } from 'pdfjs-dist'
import {
  type Area,
  areaOf,
  type Bounds,
  boxOf,
  common,
  heightOf,
  isMostlyIn,
  type Matrix,
  product,
  widthOf,
} from './boxes'
import { isCaption } from './captions'
import { type PageText, pdfPageText } from './text-lines'

export interface Drawing extends Area {
  /** The part of the page that a picture was set into. Its words lie there too, outside what it draws. */
  frame: Area | null
}

export interface PageContent extends PageText {
  drawings: Drawing[]
  /** A picture of a page. Words that were recognised in it may lie over it, unseen. */
  isScan: boolean
}

interface State {
  matrix: Matrix
  clip: Area
  frame: Area | null
  isWhite: boolean
  lineWidth: number
}

/** A PDF's number for text that is only there to be searched and copied. */
const unseenText = 3
const square = [0, 0, 1, 1]
const nothing: Area = { x0: 0, y0: 0, x1: -1, y1: -1 }

/** Drawings are read where they can matter: that takes longer than the text. */
export async function contentOf(page: PDFPageProxy): Promise<PageContent> {
  const text = await pdfPageText(page)
  if (text.lines.length > 0 && !text.lines.some(isCaption)) return { ...text, drawings: [], isScan: false }
  return { ...text, ...(await pageDrawings(page, text)) }
}

async function pageDrawings(
  page: PDFPageProxy,
  { rotation, lines }: PageText,
): Promise<Pick<PageContent, 'drawings' | 'isScan'>> {
  const [{ fnArray, argsArray }, { OPS }] = await Promise.all([page.getOperatorList(), import('pdfjs-dist')])
  const viewport = page.getViewport({ scale: 1, rotation })
  const whole: Area = { x0: 0, y0: 0, x1: viewport.width, y1: viewport.height }
  const isMostOfPage = (box: Area) => areaOf(common(box, whole)) > 0.7 * areaOf(whole)

  const drawings: Drawing[] = []
  const stack: State[] = []
  let state: State = { matrix: viewport.transform, clip: whole, frame: null, isWhite: false, lineWidth: 1 }
  let [isCutting, hasPicture, hasUnseenText] = [false, false, false]

  const set = (change: Partial<State>) => {
    state = { ...state, ...change }
  }
  const save = () => stack.push(state)
  const restore = () => set(stack.pop() ?? {})
  const transform = (matrix: Matrix) => set({ matrix: product(state.matrix, matrix) })

  function cutTo(box: Area): void {
    const clip = common(state.clip, box)
    const isRule = Math.min(widthOf(clip), heightOf(clip)) < 3 // some programs cut each line of a table to its own place
    const isLoose = areaOf(box) > 0.7 * areaOf(whole) || areaOf(common(box, whole)) < 0.9 * areaOf(box)
    set({ clip, frame: state.frame ?? (isLoose || isRule ? null : clip) })
  }
  function draw(box: Area): void {
    const seen = common(state.clip, box)
    if (seen.x1 >= seen.x0 && seen.y1 >= seen.y0) drawings.push({ ...seen, frame: state.frame })
  }
  function drawPicture(): void {
    const box = boxOf(square, state.matrix)
    draw(box)
    hasPicture ||= isMostOfPage(box)
  }
  const cutNext = () => {
    isCutting = true
  }

  const steps: Partial<Record<number, (args: never) => void>> = {
    [OPS.save]: save,
    [OPS.restore]: restore,
    [OPS.transform]: transform,
    [OPS.setLineWidth]: ([lineWidth]: [number]) => set({ lineWidth }),
    // The white of a printer's colours is a little off.
    [OPS.setFillRGBColor]: ([color]: [string]) => set({ isWhite: /^#(?:f[d-f]){3}$/.test(color) }),
    [OPS.setTextRenderingMode]: ([mode]: [number]) => {
      hasUnseenText ||= mode === unseenText
    },
    [OPS.clip]: cutNext,
    [OPS.eoClip]: cutNext,
    [OPS.constructPath]([paint, , bounds]: [number, unknown, Bounds | null]) {
      if (bounds) {
        const box = boxOf(bounds, state.matrix)
        const isFilled = paint === OPS.fill || paint === OPS.eoFill
        if (paint !== OPS.endPath && !(isFilled && state.isWhite)) draw(isFilled ? box : stroked(box, state))
        if (isCutting) cutTo(box)
      }
      isCutting = false
    },
    [OPS.beginGroup]([{ matrix, bbox }]: [{ matrix: Matrix | null; bbox: Bounds | null }]) {
      save()
      if (bbox) cutTo(boxOf(bbox, matrix ? product(state.matrix, matrix) : state.matrix))
    },
    [OPS.endGroup]: restore,
    [OPS.paintFormXObjectBegin]([matrix, bbox]: [Matrix | null, Bounds | null]) {
      save()
      if (matrix) transform(matrix)
      if (bbox) cutTo(boxOf(bbox, state.matrix))
    },
    [OPS.paintFormXObjectEnd]: restore,
    // Some papers attach their pictures, whose words can't be read. What lies over words marks them.
    [OPS.beginAnnotation]([, bounds]: [string, Bounds | null]) {
      const box = boxOf(bounds ?? [], viewport.transform)
      save()
      set({ clip: whole, frame: null })
      if (!lines.some(line => isMostlyIn(line, box))) draw(box)
      set({ clip: nothing })
    },
    [OPS.endAnnotation]: restore,
    [OPS.shadingFill]: () => draw(state.clip),
    [OPS.paintImageXObject]: drawPicture,
    [OPS.paintInlineImageXObject]: drawPicture,
    [OPS.paintImageMaskXObject]: drawPicture,
    [OPS.paintSolidColorImageMask]: drawPicture,
  }
  for (const [i, step] of fnArray.entries()) steps[step]?.(argsArray[i] as never)
  return { drawings, isScan: lines.length === 0 ? drawings.length > 0 : hasPicture && hasUnseenText }
}

/** A thick line may be a whole bar, and one without length a dot. */
function stroked({ x0, y0, x1, y1 }: Area, { lineWidth, matrix }: State): Area {
  const half = (lineWidth * Math.hypot(matrix[0] ?? 1, matrix[1] ?? 0)) / 2
  const isDot = Math.max(x1 - x0, y1 - y0) < 0.01
  const [x, y] = [y1 - y0 < 0.01 && !isDot ? 0 : half, x1 - x0 < 0.01 && !isDot ? 0 : half]
  return { x0: x0 - x, x1: x1 + x, y0: y0 - y, y1: y1 + y }
}
