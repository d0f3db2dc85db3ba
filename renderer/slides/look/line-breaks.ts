// Words that no designer would leave at the end of a line, or alone on the last one.
import {
  markedWords,
  type TableElement,
  type TextElement,
  type TextPara,
  type TextRun,
} from '../../../shared/slides/elements'
import { titleTypes } from '../../../shared/slides/own-layouts'
import { paragraphShape, runsText, stressRuns, withFirmSpaces } from '../../../shared/slides/paragraphs'
import { columnLooks } from '../../../shared/slides/table-columns'
import { tableLine, tableRowLook } from '../../../shared/slides/tables'
import type { DeckTheme } from '../../../shared/slides/themes'
import { boxOf, liesInside, middleOf } from '../layouts/pieces/geometry'
import type { TextMeasurer } from '../layouts/pieces/measurer'
import { wordsOfText } from '../layouts/pieces/text'
import { describeElement } from '../layouts/pieces/warnings'
import { heldWords, startsIn } from './best-breaks'
import { cut, linesIn, type Place } from './east-asian-lines'
import { kindOf, type Looked, leastSize, ownTexts } from './looked'

/** Nobody breaks a word or a number by hand. All words of one kind on a slide keep one size. */
export function keepWordsWhole({ slide, theme, m, tell }: Looked): void {
  const shrunk = new Map<string, number>()
  const texts = ownTexts(slide).filter(({ inherits }) => !inherits)
  for (const text of texts) {
    for (const para of text.paras) {
      const { size, indent } = paragraphShape(para, text, theme)
      const pieces = text.nowrap
        ? [runsText(para.runs)]
        : wordsOfText(runsText(para.runs)).flatMap(word => word.split(afterHyphen))
      const look = { size, font: text.font, caps: text.caps, bold: text.bold || para.runs.some(({ bold }) => bold) }
      const longest = m.width(
        pieces.map(piece => ({ runs: [{ text: piece }] })),
        look,
      )
      // A title's typeface is the company's own, and may be replaced by a wider one.
      const scale = ((text.name === 'Title' ? 0.9 : 1) * (text.w - indent)) / longest
      if (scale < 0.995) shrunk.set(kindOf(text), Math.min(scale, shrunk.get(kindOf(text)) ?? 1))
    }
  }
  const tooLong = texts.filter(text => {
    const size = Math.floor(2 * text.size * (shrunk.get(kindOf(text)) ?? 1)) / 2
    const least = Math.max(size, Math.min(text.size, leastSize(text)))
    Object.assign(text, { size: least, line: Math.round((text.line * least) / text.size) })
    return size < least
  })
  const [first] = tooLong
  if (first?.name === 'Footer') tell('the footer is too long for its place — give a shorter one as "footer"')
  else if (first) tell(`"${describeElement(first)}" has a word that is too long for its place — shorten it`)
}

type Words = Pick<Looked, 'slide' | 'theme' | 'm'>

/** No line ends in the wrong place where a better one takes no more of them. Those of headings are about as long as each other. */
export function breakWell({ slide, theme, m }: Words): void {
  const marked = slide.els.filter(({ name }) => name === markedWords).map(mark => middleOf(boxOf(mark)))
  for (const text of ownTexts(slide)) {
    // On another line, they would leave what marks them.
    if (marked.some(mark => liesInside(mark, text, 0))) continue
    const isHeading = headings.includes(text.name ?? '') || titleTypes.includes(text.fills?.type ?? '')
    text.paras = wellBroken(text, { theme, m }, isHeading)
  }
  slide.els = slide.els.map(element => (element.t === 'table' && !element.tpl ? withCells(element, theme, m) : element))
}

/** With no-break spaces and hyphens where words belong together. */
export function wellBroken(text: TextElement, words: Omit<Words, 'slide'>, isHeading: boolean): TextPara[] {
  if (text.nowrap || text.downwards) return text.paras
  const numbered = withWhole(number, text, words.m)
  const heightOf = (paras: TextPara[]) => words.m.text(paras, text.w, text).h
  // One more line could run out of its card.
  const most = Math.max(heightOf(text.paras), text.h) + 1
  const whole = [withWhole(prefix, { ...text, paras: numbered }, words.m), numbered].find(one => heightOf(one) <= most)
  const broken = (whole ?? (isHeading ? numbered : text.paras)).map(para => {
    const held = heldSpaces(para, text, words, { isHeading, isRemark: text.name === 'Takeaway', hasFirmHyphens: true })
    let at = 0
    const runs = para.runs.map(run => {
      const start = at
      at += run.text.length
      const firm = (sign: string, i: number) => (!held.has(start + i) ? sign : sign === '-' ? '\u2011' : '\u00a0')
      return { ...run, text: run.text.replace(/[ -]/g, firm).replace(beforeHeld, '\u2011') }
    })
    return { ...para, runs: runs.flatMap(run => withWholeSpaces(run, para, text, words.m)) }
  })
  // Where lines now end elsewhere, others of these words may be broken.
  const again = withWhole(prefix, { ...text, paras: broken }, words.m)
  return heightOf(again) <= most ? again : broken
}

/** In some typefaces, no-break spaces are far narrower than others, and glue words together: these are made as wide. */
function withWholeSpaces(run: TextRun, para: TextPara, text: TextElement, m: TextMeasurer): TextRun[] {
  if (!run.text.includes('\u00a0') || !run.text.trim()) return [run]
  const missing = narrowerBy(m, text, space => ({ ...para, runs: [{ ...run, text: `n${space}n` }] }))
  if (missing < 0.03 * text.size) return [run]
  const letter = (run.letter ?? text.letter ?? 0) + missing
  return run.text.split(/(\u00a0)/).flatMap(piece => {
    if (!piece) return []
    return { ...run, text: piece, ...(piece === '\u00a0' && { letter }) }
  })
}

/** By how much a no-break space is narrower than another. */
function narrowerBy(m: TextMeasurer, style: Place, between: (space: string) => TextPara): number {
  const [usual = 0, held = 0] = [' ', '\u00a0'].map(space => m.width([between(space)], style))
  return usual - held
}

/** "7-day" that is held to "target" would else be broken itself. */
const beforeHeld = /(?<=\p{Nd})-(?=\p{L}+\u00a0)/gu

function withCells(table: TableElement, theme: DeckTheme, m: TextMeasurer): TableElement {
  const looks = columnLooks(table)
  const settled = (cell: string, column: number, bold: boolean) => {
    const { left = 0, right = 0 } = looks[column] ?? {}
    const place = { size: table.size, line: tableLine(table, theme), bold, w: (table.cols[column] ?? 0) - left - right }
    const whole = withFirmSpaces(unbroken(prefix, unbroken(ending, cell)))
    const runs = stressRuns(whole)
    const isGlued = narrowerBy(m, place, space => ({ runs: [{ text: `n${space}n` }] })) > 0.03 * table.size
    const held = isGlued ? new Set<number>() : heldSpaces({ runs }, place, { theme, m })
    const spaces = Array.from(runsText(runs).matchAll(/ /g), ({ index }) => held.has(index))
    // Marks of stressed words have no spaces.
    return whole.replace(/ /g, space => (spaces.shift() ? '\u00a0' : space))
  }
  const rows = table.rows.map((row, index) => {
    const { cells } = tableRowLook(table, index, theme)
    return { ...row, cells: row.cells.map((cell, i) => settled(cell, i, !!cells[i]?.bold)) }
  })
  return { ...table, rows }
}

/** Where the spaces are that hold words together, and the hyphens. */
function heldSpaces(
  para: TextPara,
  text: Place,
  { theme, m }: Omit<Words, 'slide'>,
  { isHeading = false, isRemark = false, hasFirmHyphens = false } = {},
): Set<number> {
  const words = runsText(para.runs)
  const { indent, align } = paragraphShape(para, text, theme)
  // Another program may break what is just one line here.
  const isLine = linesIn(para, { ...text, w: 0.85 * (text.w - indent) + indent }, theme, m) < 2
  if (isLine || words.includes('\n') || hasNoSpaces.test(words)) return new Set()
  const starts = [0, ...[...words.matchAll(wordEnd)].map(({ index, 0: end }) => index + end.length)]
  const widthOf = (runs: TextRun[]) => m.width([{ ...para, runs }], text) - indent
  const space = widthOf([{ text: 'n n' }]) - widthOf([{ text: 'nn' }])
  const pieces = starts.map((start, i) => cut(para.runs, start, words.slice(0, starts[i + 1]).trimEnd().length))
  // Lines that stand closer than their letters are high are no measure.
  const heightOf = (runs: TextRun[]) => m.text([{ ...para, runs, before: 0 }], text.w, text).h
  const lines = Math.round(heightOf(para.runs) / heightOf([{ text: 'x' }]))
  const measured = {
    words: pieces.map(runsText),
    widths: pieces.map(widthOf),
    spaces: starts.map(start => (words[start - 1] === ' ' ? space : 0)),
    // A few words beside a chart are seen as a shape, as a title is. More are read as any text.
    isEven: (isHeading && !(isRemark && lines > 3)) || align === 'c',
    hasFirmHyphens,
  }
  // Words that just don't fit on a line may do so when they are measured one by one.
  const room = [1, 0.97, 1.03]
    .map(share => share * (text.w - indent))
    .find(room => startsIn({ ...measured, room }).length + 1 === lines)
  if (!room) return new Set()
  // So are those under a figure or in a box.
  const isFirm = lines < 4 ? measured.isEven : isHeading && !isRemark
  const held = heldWords({ ...measured, room, isFirm, isHeading: isHeading && !isRemark })
  return new Set([...held].map(i => (starts[i] ?? 0) - 1))
}

const headings = ['Title', 'Quote', 'Statement', 'Takeaway']

/** Spaces, and hyphens within words. */
const wordEnd = /(?<=\S) +(?=\S)|(?<=\p{L}-)(?=\p{L})/gu

/** Chinese, Japanese, Thai, Lao, Burmese and Khmer are broken elsewhere too. */
const hasNoSpaces = /[\u3040-\u30ff\p{Script=Han}\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff]/u

const unbroken = (hyphened: RegExp, words: string) =>
  words.replace(hyphened, word =>
    word.replace(firstOrInNumber, held => held.replace('-', '\u2011').replace(' ', '\u00a0')),
  )

const firstOrInNumber = /^[^- ]*[- ]|(?<=[\p{Nd})])[- ](?=\p{Nd})/gu

/** Its paragraphs, with hyphens that don't break where such words would be broken. */
function withWhole(hyphened: RegExp, text: TextElement, m: TextMeasurer): TextPara[] {
  return text.paras.map(para => {
    const words = runsText(para.runs)
    const heightUpTo = (end: number) => m.text([{ ...para, runs: [{ text: words.slice(0, end) }] }], text.w, text).h
    // What is held to its end may pull that to the next line.
    const endFrom = (index: number) => index + words.slice(index).search(/\s|$/)
    const isBroken = [...words.matchAll(hyphened)].some(
      ({ index, 0: word }) =>
        heightUpTo(index + word.search(/[- ]/) + 1) < heightUpTo(endFrom(index)) &&
        m.width([{ runs: [{ text: word }] }], text) < 0.94 * text.w,
    )
    return isBroken ? { ...para, runs: para.runs.map(run => ({ ...run, text: unbroken(hyphened, run.text) })) } : para
  })
}

/** As in "e-mail", "4-page" and "sign-up": no such word is broken beside the few letters. */
const prefix = /(?<!\S)(?:[\p{L}\p{Nd}]{1,3}-\p{L}\S*|\p{L}{1,8}-\p{L}{1,3}(?!\p{L}))/gu

/** As in "2022-ben", "82%-os" and "5-й". */
const ending = /(?<![\p{L}\p{Nd}-])\p{Nd}[\p{Nd}.,%]*-\p{Ll}{1,5}(?!\p{L})/gu

/** The same, and "419-555-0148", "0341 555-0127" and "2027-03-12". */
const number = new RegExp(
  `${ending.source}|(?<![\\p{L}\\p{Nd}-])(?:\\(?\\p{Nd}{2,4}\\)? (?=\\p{Nd}{3}-\\p{Nd}{4}))?\\p{Nd}+(?:-\\p{Nd}+)+(?![\\p{L}\\p{Nd}])`,
  'gu',
)

const afterHyphen = /(?<=\p{L}[-–/])(?=\p{L})/u
