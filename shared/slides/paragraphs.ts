import { isSignFont } from '../office/bullet-glyph'
import type { MarkFont, ParagraphMark, ParagraphShape, TextPara, TextRun } from './elements'
import { hasChinese, plainFaceName, standIns } from './fonts'
import type { DeckTheme } from './themes'

/** Single stars stand around words, and not in a product or after a value that has a footnote. Those of a path stay. */
const marked =
  /((?<!\/)\*\*[^*]+\*\*|(?<![\w*/])\*(?=[^\s*])[^*\n]*[^\s*]\*(?![\w*])|(?<![\w*/])\*[^\s*]\*(?![\w*])|`[^`]+`)/

/**
 * Cuts a model's text into runs: `**words**` are bold, in `stressColor` if there is one, `*words*` are in italics, and
 * `` `words` `` are code. `<br>`, as Markdown has it in cells, breaks the line.
 */
export function stressRuns(text: string, stressColor?: string, base: Omit<TextRun, 'text'> = {}): TextRun[] {
  const runs = text.split(marked).flatMap((piece, i): TextRun[] => {
    if (piece.startsWith('`') && i % 2 === 1) return [{ ...base, text: piece.slice(1, -1), mono: true }]
    const words = withFirmSpaces(piece.replace(/ *<br *\/?> */gi, '\n'))
    if (i % 2 === 0) return words ? [{ ...base, text: words }] : []
    if (!piece.startsWith('**')) return [{ ...base, text: words.slice(1, -1), ...slanted(words) }]
    return [{ ...base, text: words.slice(2, -2), bold: true, ...(stressColor && { color: stressColor }) }]
  })
  return runs.length > 0 ? runs : [{ ...base, text: '' }]
}

/** `**words**` over several lines are so on each of them, as each becomes a paragraph of its own. */
export function stressedByLine(text: string): string {
  const byLine = (words: string) => words.replace(/[^\r\n]*[^\s][^\r\n]*/g, line => `**${line.trim()}**`)
  return text.replace(/(?<!\/)\*\*([^*]+)\*\*/g, (all, words: string) => (/[\r\n]/.test(words) ? byLine(words) : all))
}

/**
 * No line ends within "140 000", "€ 50" or "7 h 45", between a number and the unit or other short word after it, nor
 * before the colon of "Coût :" or the stroke of "day / night".
 */
function withFirmSpaces(words: string): string {
  const grouped = /(?<![\p{Nd}.,])\p{Nd}{1,3}(?: \p{Nd}{3})+(?!\p{Nd})/gu
  const besideUnit = /(?<=\p{Nd}) (?=[\p{L}\p{Sc}%‰°]{1,3}[²³]?(?![\p{L}\p{N}]))|(?<=\p{Sc}) (?=\p{Nd})/gu
  return words
    .replace(grouped, number => number.replaceAll(' ', '\u00a0'))
    .replace(besideUnit, '\u00a0')
    .replace(beforeMinutes, '\u00a0')
    .replace(besideFrenchSign, '\u00a0')
    .replace(/(?<=\S) (?=\/ )/g, '\u00a0')
}

const beforeMinutes = /(?<=\p{Nd}[ \u00a0\u202f]?h) (?=[0-5]\p{Nd}(?!\p{Nd}))/gu

const besideFrenchSign = / (?=[:;!?»]+(?![^\s.,)]))|(?<=«) /gu

/** Chinese, Arabic and Hebrew have no italics. */
function slanted(words: string): Omit<TextRun, 'text'> {
  return hasChinese(words) || runsLeftwards(words) ? { bold: true } : { italic: true }
}

export function runsText(runs: readonly TextRun[]): string {
  return runs.map(run => run.text).join('')
}

/** Arabic, Hebrew and their like, also with some foreign names among the words. */
export function runsLeftwards(text: string): boolean {
  const words = text.match(/\p{L}+/gu) ?? []
  const leftwards = words.filter(word => /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/.test(word))
  return leftwards.length > 0 && leftwards.length >= words.length / 2
}

export function paragraphShape(para: TextPara, text: { size: number; line: number }, theme: DeckTheme): ParagraphShape {
  const sub = para.level === 1
  const smaller = (length: number) => (sub ? Math.round(length * 0.86 * 2) / 2 : length)
  const numbered = para.number !== undefined
  const size = smaller(text.size)
  const markRoom = Math.max(15, Math.round((sub ? 0.75 : para.mark ? 1 : 0.62) * size))
  const bulletIndent = (sub ? 21 : para.mark ? 0 : 5) + markRoom
  const indent = para.indent ?? (numbered ? 26 : para.bullet ? bulletIndent : 0)
  const rtl = runsLeftwards(runsText(para.runs))
  const align = rtl && para.align !== 'c' && !para.isAtLeft ? 'r' : (para.align ?? 'l')
  const shape = { size, line: smaller(text.line), rtl, align, indent }
  if (!numbered && !para.bullet) return { ...shape, mark: null }
  const at = para.markAt ?? indent - (numbered ? 24 : markRoom)
  const color = para.markColor ?? (numbered || sub ? theme.muted : theme.accent)
  return { ...shape, mark: { ...markOf(para, theme), at, color } }
}

function markOf({ number, mark, level, markAt }: TextPara, theme: DeckTheme): Omit<ParagraphMark, 'at' | 'color'> {
  if (number !== undefined)
    // One that has its own place also has the room to be as large as the words.
    return {
      text: `${number}.`,
      font: { name: theme.body.latin, css: theme.body.css },
      scale: markAt === undefined ? 0.9 : 1,
    }
  if (mark) return { text: mark, font: markFont(mark, theme), scale: 0.9 }
  return { text: level === 1 ? '–' : '•', font: plainMarkFont, scale: 1 }
}

const plainMarkFont = { name: 'Arial', css: "Arial, 'Liberation Sans', 'Helvetica Neue', sans-serif" }
const symbolFont = {
  name: 'Segoe UI Symbol',
  css: "'Segoe UI Symbol', 'Noto Sans Symbols 2', 'Noto Sans Symbols2', 'DejaVu Sans', sans-serif",
}

/** Marks that every Chinese face has, a whole character wide. */
const eastAsianMark = /^[○●◎◇◆□■△▲▽▼※★☆√×→←↑↓§№〇]$/
const symbolMark = /[\u2190-\u2bff\u{1f300}-\u{1faff}]/u

/** A face that holds a bullet mark of the model's choice. */
function markFont(mark: string, theme: DeckTheme): MarkFont {
  if (eastAsianMark.test(mark)) return { name: theme.body.ea, css: theme.body.css }
  return symbolMark.test(mark) ? symbolFont : plainMarkFont
}

/** The font of a mark that a template has in this typeface. */
export function namedMarkFont(typeface = ''): MarkFont {
  const own = typeface && !isSignFont(typeface) ? [`'${plainFaceName(typeface)}'`, ...standIns(typeface)] : []
  return { name: typeface || 'Arial', css: [...own, plainMarkFont.css].join(', ') }
}

/** The room that such a mark needs before its words. */
export function markWidth(mark: string, size: number): number {
  const share = eastAsianMark.test(mark) ? 0.9 : symbolMark.test(mark) ? 0.8 : 0.6
  return Math.round(size * (0.9 * share + 0.45)) + 2
}
