import type { Align, BulletItem } from '../../../../shared/slides/deck'
import type { Size, SlideElement, TextElement, TextPara } from '../../../../shared/slides/elements'
import { stressRuns } from '../../../../shared/slides/paragraphs'
import { unspacedWords } from '../../../../shared/texts/unspaced-words'

export type TextStyle = Pick<
  TextElement,
  'size' | 'line' | 'font' | 'bold' | 'caps' | 'letter' | 'face' | 'valign' | 'nowrap'
>

/** Words that know their size and still lack a place and a colour. */
export interface TextBlock extends TextStyle, Size {
  paras: TextPara[]
}

export const heading = { font: 'head', bold: true } as const

/** A size with its lines `pitch` times as far apart. */
export function spaced(size: number, pitch: number): TextStyle {
  return { size, line: Math.round(size * pitch) }
}

/** Nothing for a block without words. */
export function textAt(name: string, block: TextBlock, x: number, y: number, color: string): TextElement | undefined {
  if (block.paras.length === 0) return undefined
  return { t: 'text', name, font: 'body', valign: 'top', ...block, x, y, color }
}

/** A model's text, with its stressed words in the colour `stress`. */
export function paragraph(text: string, stress?: string, more?: Omit<TextPara, 'runs'>): TextPara {
  return { runs: stressRuns(text.trim(), stress), ...more }
}

/** A paragraph in which stars are stars; none for a blank text. */
export function plain(text: string | undefined, align?: Align): TextPara[] {
  return text?.trim() ? [{ runs: [{ text: text.trim() }], align }] : []
}

/** Paragraphs with `gap` between them. */
export function apart(paras: TextPara[], gap: number): TextPara[] {
  return paras.map((para, i) => ({ ...para, before: i > 0 ? gap : 0 }))
}

/** The texts that say something. */
export function given(...texts: (string | undefined)[]): string[] {
  return texts.flatMap(text => text?.trim() || [])
}

export function bulletParas(items: BulletItem[], stress: string | undefined, gap = 12, build = false): TextPara[] {
  const points = items.map(item => (typeof item === 'string' ? { text: item, sub: [] } : item))
  const numbers = numbersOf(points.map(({ text }) => text))
  return points.flatMap(({ text, sub }, i) => {
    const point = { bullet: true, ...(build && { step: i + 1 }) }
    const place = { level: 0 as const, before: i > 0 ? gap : 0 }
    return [
      numbers
        ? paragraph(text.replace(ownNumber, ''), stress, { ...point, ...place, bullet: false, number: numbers[i] })
        : paragraph(text, stress, { ...point, ...place }),
      ...sub.map(words => paragraph(words, stress, { ...point, level: 1, before: Math.round(gap * 0.42) })),
    ]
  })
}

const ownNumber = /^\s*(\d{1,2})(?:[.)]\s+|[、．]\s*)/

/** Points that the model has numbered itself, one after the other. "5. Place" alone is no such list. */
function numbersOf(texts: string[]): number[] | undefined {
  const numbers = texts.map(text => Number(ownNumber.exec(text)?.[1]))
  const first = numbers[0] ?? Number.NaN
  return numbers.length > 1 && numbers.every((number, i) => number === first + i) ? numbers : undefined
}

/** The room that the number of a numbered point needs before its words. */
export function numberWidth(size: number): number {
  return Math.max(26, Math.round(1.6 * size))
}

const marks = '[\\u3000-\\u303f\\uff00-\\uffef]*'
const syllable = '\\u3040-\\u309f\\u3400-\\u9fff\\uf900-\\ufaff'
const pieces = new RegExp(`[${syllable}]${marks}|[\\u30a0-\\u30ff]{1,8}${marks}|[^ \n\\u30a0-\\u30ff${syllable}]+`, 'g')

/** The pieces between which a line may break: not at a no-break space, nor before Chinese or Japanese punctuation. */
export function wordsOfText(text: string): string[] {
  return (text.match(pieces) ?? []).flatMap(unspacedWords)
}

/** What stands under a title is smaller than its words. */
export function titleSize(title: SlideElement[]): number {
  return title.find(element => element.t === 'text')?.size ?? 26
}
