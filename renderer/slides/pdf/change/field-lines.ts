import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { FormField } from '../../../documents/pdf-form'
import { newCanvas } from '../../pictures/canvas'

/** In points. */
export interface FieldSize {
  width: number
  height: number
  /** Of its letters; 0 or none where the field leaves it open. */
  size: number
  isLong: boolean
}

/** From line to line, as the reader sets them, for letters of 1. */
const lineHeight = 1.35
const smallest = 4

/** Small letters are measured in whole dots. */
const measured = 100
const fontOf = (size: number) => `${size}px Helvetica, Arial, sans-serif`

/** The lines of a text in its field, how far they are apart, and the size of the letters: if it is open, all fit. */
export function linesIn(text: string, { width, height, size, isLong }: FieldSize) {
  const pen = newCanvas({ w: 1, h: 1 })
  pen.font = fontOf(measured)
  const widthOf = (text: string) => pen.measureText(text).width / measured
  const room = width - 4
  if (!isLong) {
    const asked = size || Math.min(12, height * 0.65)
    const most = room / widthOf(text)
    return { lines: [text], step: height, font: fontOf(Math.min(asked, most)), fits: !size || size <= most }
  }
  for (let rows = Math.max(1, Math.round(height / (size || 12) / lineHeight)); ; rows++) {
    const step = height / rows
    const points = size || step / lineHeight
    const fitsIn = (line: string) => widthOf(line.trimEnd()) * points <= room
    const lines = text.split('\n').flatMap(line => wrapped(line, fitsIn))
    const fits = lines.length <= rows && lines.every(fitsIn)
    if (fits || size || points < smallest) return { lines, step, font: fontOf(points), fits }
  }
}

function wrapped(text: string, fitsIn: (line: string) => boolean): string[] {
  const lines = ['']
  for (const word of text.match(/\p{Script=Han}|[^\s\p{Script=Han}]+\s*|\s+/gu) ?? []) {
    const line = lines.at(-1) ?? ''
    if (line && !fitsIn(line + word)) lines.push(word)
    else lines[lines.length - 1] = line + word
  }
  return lines
}

/** What the reader tells of a field. */
interface Widget {
  id: string
  rect: number[]
  multiLine?: boolean
  defaultAppearanceData?: { fontSize: number }
}

/**
 * The reader makes long texts too large for their fields, unless it is told where their lines end. The answer names the
 * fields that have no room for their texts.
 */
export async function breakLines(pdf: PDFDocumentProxy, fields: FormField[]): Promise<string[]> {
  const full = new Set<string>()
  const places = fields.flatMap(({ kind, key, places }) => (kind === 'text' ? places.map(at => ({ key, ...at })) : []))
  for (const { id, key, page } of places) {
    const { value } = (pdf.annotationStorage.getRawValue(id) ?? {}) as { value?: string }
    if (!value) continue
    const widgets = (await (await pdf.getPage(page + 1)).getAnnotations()) as Widget[]
    const { rect = [], multiLine = false, defaultAppearanceData } = widgets.find(widget => widget.id === id) ?? {}
    const [left = 0, bottom = 0, right = 0, top = 0] = rect
    const size = defaultAppearanceData?.fontSize ?? 0
    const { lines, fits } = linesIn(value, { width: right - left, height: top - bottom, size, isLong: multiLine })
    if (!size) pdf.annotationStorage.setValue(id, { value, formattedValue: lines.join('\n') })
    if (!fits) full.add(key)
  }
  return [...full]
}
