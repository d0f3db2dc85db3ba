import type { PdfFigure } from '../../../shared/slides/jobs'
import { type Area, isTableRow, overlapOf, type PdfTextLine, spanAround } from './text-lines'

export interface Caption extends Area, Pick<PdfFigure, 'kind' | 'label'> {
  /** What the caption is known by: "Fig. 3" and "Fig 3" are one. */
  key: string
  text: string
  lines: PdfTextLine[]
}

const word = String.raw`(?:(?:Extended\s+Data|Supplementary)\s+)?(?:(?:Fig|Figure|FIG|FIGURE)\.?|Table|TABLE|图|表)`
const chinese = '[\\u3400-\\u9fff]'
/** "Fig. 3 shows …" begins a sentence, not a caption. */
const afterLabel = String.raw`\s*[|.:：、｜]|\s+[A-Z]|\s+${chinese}|(?<=[图表]\s*\d+)${chinese}`
const captionPattern = new RegExp(String.raw`^\s*(${word}\s*(?:S?\d+|[IVX]+))(?=${afterLabel})`)

/** Larger words are a heading. */
function labelOf(line: PdfTextLine, bodySize: number): string | undefined {
  const label = line.size <= 1.3 * bodySize ? captionPattern.exec(line.text)?.[1] : undefined
  return label?.replace(/\s+/g, ' ').replace(/(Fig|FIG) /, 'Fig. ')
}

export function findCaptions(lines: readonly PdfTextLine[], bodySize: number): Caption[] {
  return lines.flatMap((first, i) => {
    const label = labelOf(first, bodySize)
    if (!label) return []
    const own = linesOf(first, lines.slice(i + 1), bodySize)
    return {
      ...spanAround(own),
      y0: first.y0,
      y1: Math.max(...own.map(({ y1 }) => y1)),
      lines: own,
      label,
      kind: /Table|TABLE|表/.test(label) ? 'table' : 'figure',
      key: label.toLowerCase().replace(/[.\s]/g, ''),
      text: own
        .map(({ text }) => text)
        .join(' ')
        .replace(/\s+/g, ' ')
        .trim()
        .slice(0, 220),
    }
  })
}

function linesOf(first: PdfTextLine, later: readonly PdfTextLine[], bodySize: number): PdfTextLine[] {
  const own = [first]
  let last = first
  for (const line of later) {
    if (own.length === 13 || line.y0 - last.y1 > 0.7 * last.size) break
    if (overlapOf(line, spanAround(own)) < -4) continue // of the column beside it
    // Words of another size are what follows it closely: running text, or the head of its table.
    if (labelOf(line, bodySize) || (line.base > last.y1 && Math.abs(line.size - last.size) > 0.08 * last.size)) break
    const row = later.filter(other => Math.abs(other.base - line.base) <= 1 && overlapOf(other, spanAround(own)) > 0)
    if (line.base > last.y1 && isTableRow(...row)) break
    own.push(line)
    last = line
  }
  return own
}
