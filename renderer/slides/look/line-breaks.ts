// Words that no designer would leave at the end of a line, or alone on the last one.
import type { TextElement, TextRun } from '../../../shared/slides/elements'
import { titleTypes } from '../../../shared/slides/own-layouts'
import { paragraphShape, runsText } from '../../../shared/slides/paragraphs'
import { reserve } from '../layouts/pieces/fit'
import { sum } from '../layouts/pieces/geometry'
import { wordsOfText } from '../layouts/pieces/text'
import { describeElement } from '../layouts/pieces/warnings'
import { linesIn } from './east-asian-lines'
import { evenest } from './even-lines'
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

/** Headings and quotes have even lines, or at least no word alone on the last one. */
export function breakHeadings(looked: Words): void {
  const { slide, m } = looked
  for (const text of ownTexts(slide)) {
    const { name = '', fills, inherits } = text
    const isHeading = headings.includes(name) || titleTypes.includes(fills?.type ?? '')
    if (!isHeading && !shortTexts.includes(name) && !inherits) continue
    if ((isHeading || text.paras[0]?.align === 'c') && evenLines(text, looked)) continue
    const [para, ...more] = text.paras
    const words = para && more.length === 0 ? runsText(para.runs).trimEnd() : ''
    const spaces = [...words.matchAll(/ /g)].map(({ index }) => index)
    // Two or three of the shortest are no better than one.
    const gap = (isHeading && spaces.find(at => words.length - at <= 7)) || spaces.at(-1)
    if (!para || gap === undefined) continue
    // In a narrow place a long word fills a line by itself, unless it says what a number counts.
    const lastWord = m.width([{ runs: [{ text: words.slice(gap + 1) }] }], text)
    if (!isHeading && lastWord > 0.55 * text.w && !/\d$/.test(words.slice(0, gap))) continue
    // Most Vietnamese words have two syllables and a space between them.
    const from = vietnamese.test(words) ? (spaces.at(-2) ?? gap) : gap
    const gaps = spaces.filter(at => at >= Math.min(from, gap))
    const together = words.slice(words.lastIndexOf(' ', Math.min(from, gap) - 1) + 1)
    // What is too long for a line would be broken within a word.
    if (m.width([{ runs: [{ text: together }] }], text) > reserve * text.w) continue
    let at = 0
    const runs = para.runs.map(run => {
      const start = at
      at += run.text.length
      return {
        before: { ...run, text: run.text.slice(0, Math.max(0, gap - start)) },
        joined: { ...run, text: run.text.replace(/ /g, (space, i) => (gaps.includes(start + i) ? '\u00a0' : space)) },
      }
    })
    const joined = runs.map(run => run.joined)
    // Another program may break a little earlier or later.
    const heights = (runs: TextRun[]) =>
      [1.05, 1, 0.95].map(share => m.text([{ ...para, runs }], share * text.w, text).h)
    const usual = heights(para.runs)
    const isAlone = heights(runs.map(run => run.before)).some((h, i) => h < (usual[i] ?? 0))
    if (isAlone && heights(joined).every((h, i) => h <= (usual[i] ?? 0))) text.paras = [{ ...para, runs: joined }]
  }
}

const headings = ['Title', 'Quote', 'Statement', 'Takeaway']
const shortTexts = ['Card Title', 'Card Text', 'Label', 'Text', 'Note']

const vietnamese = /[ạảấầẩẫậắằẳẵặẹẻẽếềểễệỉịọỏốồổỗộớờởỡợụủứừửữựỳỵỷỹ]/i

/** Slavic and Romance languages have words of one letter, which never end a line. Nor does a number without its unit. */
export function keepShortWords({ slide, m }: Words): void {
  for (const text of ownTexts(slide)) {
    const paras = text.paras.map(para => {
      const runs = para.runs.map(run => ({ ...run, text: run.text.replace(shortWord, '\u00a0') }))
      const heightOf = (runs: TextRun[]) => m.text([{ ...para, runs }], text.w, text).h
      const isChanged = runsText(runs) !== runsText(para.runs)
      return isChanged && heightOf(runs) <= heightOf(para.runs) ? { ...para, runs } : para
    })
    text.paras = paras
  }
}

/** What follows one. In English, only "a" is short. */
const shortWord = /(?<=(?:^|[\s(„«"])[^\P{Ll}a]) (?=\S)|(?<=\d) (?=(?:[%‰°]|\p{Sc}|\p{L}{1,2}[²³]?)(?![\p{L}\d]))/gu

/** No heading and no cell has a word broken beside the few letters before or after its hyphen, as in "e-mail" and "sign-up". */
export function keepPrefixes({ slide, m }: Looked): void {
  const whole = (words: string) => words.replace(prefix, word => word.replace('-', '\u2011'))
  slide.els = slide.els.map(element =>
    element.t === 'table' && !element.tpl
      ? { ...element, rows: element.rows.map(row => ({ ...row, cells: row.cells.map(whole) })) }
      : element,
  )
  for (const text of ownTexts(slide).filter(({ name = '' }) => headings.includes(name)))
    text.paras = text.paras.map(para => {
      const words = runsText(para.runs)
      const heightUpTo = (end: number) => m.text([{ ...para, runs: [{ text: words.slice(0, end) }] }], text.w, text).h
      // What is held to its end may pull that to the next line.
      const endFrom = (index: number) => index + words.slice(index).search(/ |$/)
      const isBroken = [...words.matchAll(prefix)].some(
        ({ index, 0: word }) => heightUpTo(index + word.indexOf('-') + 1) < heightUpTo(endFrom(index)),
      )
      const runs = para.runs.map(run => ({ ...run, text: whole(run.text) }))
      return isBroken ? { ...para, runs } : para
    })
}

/**
 * The lines of a heading or a quote are about as long as each other, and end where one would pause, if they can. Answers
 * whether they do now.
 */
function evenLines(text: TextElement, { theme, m }: Words): boolean {
  const [para, ...more] = text.paras
  const words = para && more.length === 0 ? (runsText(para.runs).match(/[^ ]+ */g) ?? []) : []
  const count = para ? linesIn(para, text, theme, m) : 0
  if (!para || count < 2 || words.length < 4 || words.some(word => word.includes('\n'))) return false
  const widths = words.map(word => m.width([{ runs: [{ text: word.replace(' ', '\u00a0') }] }], text))
  const widthOf = (from: number, to: number) => sum(widths.slice(from, to))
  const starts = evenest(widths, count, reserve * text.w, i => badBetween(words[i - 1] ?? '', words[i] ?? '')) ?? []
  // What begins a line is held together up to the word that is too much for the line before, also in another program.
  const held = starts.map((start, i) => {
    const room = 1.08 * text.w - widthOf(starts[i - 1] ?? 0, start)
    const over = words.findIndex((_, j) => j >= start && widthOf(start, j + 1) > room)
    return { start, end: Math.min(over < 0 ? words.length : over + 1, starts[i + 1] ?? words.length) }
  })
  // What is too long for a line would be broken within a word.
  if (held.length === 0 || held.some(({ start, end }) => widthOf(start, end) > 0.8 * text.w)) return false
  const ends = words.map((_, i) => words.slice(0, i + 1).join('').length - 1)
  const spaces = new Set(held.flatMap(({ start, end }) => ends.slice(start, end - 1)))
  // Korean is broken anywhere, whatever holds its words together.
  const breaks = new Set(/\p{Script=Hangul}/u.test(words.join('')) ? held.map(({ start }) => ends[start - 1]) : [])
  const signAt = (at: number) => (breaks.has(at) ? '\n' : spaces.has(at) ? '\u00a0' : ' ')
  let at = 0
  const runs = para.runs.map(run => {
    const start = at
    at += run.text.length
    return { ...run, text: run.text.replace(/ /g, (_, i) => signAt(start + i)) }
  })
  if (linesIn({ ...para, runs }, text, theme, m) !== count) return false
  text.paras = [{ ...para, runs }]
  return true
}

/** How bad a line's end is: good at a pause, bad after a short word, as "for" and "the" belong to what follows them. */
function badBetween(words: string, next: string): number {
  if (/^[\p{Sc}%‰](?!\p{Nd})/u.test(next)) return 1
  const last = words.trim().split('\u00a0').at(-1) ?? ''
  return /[,;:.!?–—،؛۔؟।]$/.test(last) ? -0.2 : last.length <= 3 ? 0.08 : 0
}

const prefix = /(?<!\S)(?:\p{L}{1,3}-\p{L}\S*|\p{L}{1,8}-\p{L}{1,3}(?!\p{L}))/gu

const afterHyphen = /(?<=\p{L}[-–/])(?=\p{L})/u
