// Programs break Chinese and Japanese after any character, and Thai also between parts of one word. A heading reads better
// with its breaks between words, and no text should end in a line of one or two characters.
import type { TextElement, TextPara, TextRun } from '../../../shared/slides/elements'
import { paragraphShape, runsText } from '../../../shared/slides/paragraphs'
import type { DeckTheme } from '../../../shared/slides/themes'
import { sum } from '../layouts/pieces/geometry'
import type { TextMeasurer } from '../layouts/pieces/measurer'
import { type TextStyle, withAirBetweenScripts } from '../layouts/pieces/text'
import { evenest } from './even-lines'

const headings = ['Title', 'Subtitle', 'Quote', 'Statement', 'Takeaway', 'Card Title', 'Column Title', 'Item']

/** These keep the size that others beside them have. */
const shortTexts = ['Card Text', 'Text', 'Step', 'Label', 'Note']

export function breakBetweenWords(text: TextElement, theme: DeckTheme, m: TextMeasurer): void {
  const isBroken = text.paras.some(({ runs }) => runsText(runs).includes('\n'))
  if (text.nowrap || (text.turn && !text.downwards) || isBroken) return
  const isLarge = text.inherits && text.size >= 28
  const isHeading = (isLarge || headings.includes(text.name ?? '')) && text.paras.length === 1
  const sizes =
    isHeading && !text.inherits ? [1, 0.95, 0.9, 0.85].map(share => Math.round(2 * share * text.size) / 2) : [text.size]
  // Smaller words are better than a line of one short word among long ones, but one is better than a word cut in two.
  for (const least of [0.4, 0]) {
    for (const size of sizes) {
      const look = { ...text, size, line: Math.round((text.line * size) / text.size) }
      const paras = text.paras.map(para => {
        if (isHeading) return evenLines(para, look, theme, m, least)
        const isShort = shortTexts.includes(text.name ?? '') && runsText(para.runs).length <= 36
        return (isShort && evenLines(para, look, theme, m, 0.4)) || withoutRest(para, look, theme, m)
      })
      if (paras.includes(undefined)) continue
      Object.assign(text, { size, line: look.line, paras })
      return
    }
  }
}

/**
 * A heading in as few lines as it needs, each about as long; nothing where it would take more than it has room for, or
 * where a line is shorter than that share of the longest.
 */
function evenLines(
  para: TextPara,
  text: TextElement,
  theme: DeckTheme,
  m: TextMeasurer,
  least: number,
): TextPara | undefined {
  const words = runsText(para.runs)
  const count = linesIn(para, text, theme, m)
  const isThai = thai.test(words)
  if (!(isEastAsian(words) || isThai) || count < 2) return para
  const phrases = isThai ? words.split(/(?<=\s)(?=\S)/) : phrasesOf(words)
  const widths = phrases.map(phrase => m.width([{ runs: [{ text: withAirBetweenScripts(phrase) }] }], text))
  const { indent } = paragraphShape(para, text, theme)
  const most = Math.max(count, Math.min(count + 1, Math.floor(text.h / text.line)))
  for (const lines of new Set([count, most])) {
    const starts = evenest(widths, lines, 0.96 * (text.w - indent), i => badAfter(phrases[i - 1] ?? ''))
    const lengths = [0, ...(starts ?? [])].map((start, i) => sum(widths.slice(start, starts?.[i])))
    if (starts && Math.min(...lengths) >= least * Math.max(...lengths))
      return broken(
        para,
        starts.map(start => phrases.slice(0, start).join('').length),
      )
  }
}

/** One or two characters that are alone on the last line take the words before them along. */
function withoutRest(para: TextPara, text: TextElement, theme: DeckTheme, m: TextMeasurer): TextPara {
  const words = runsText(para.runs).trimEnd()
  if (!isEastAsian(words)) return para
  // Another program may break a little earlier or later.
  const counts = (shown: TextPara) =>
    [1, 1.03, 0.97].map(share => linesIn(shown, { ...text, w: share * text.w }, theme, m))
  const [usual, shorter] = [counts(para), counts({ ...para, runs: cut(para.runs, 0, words.length - 2) })]
  if (usual[0] === 1 || usual.every((count, i) => count === shorter[i])) return para
  const phrases = phrasesOf(words)
  const lengths = phrases.map((_, i) => phrases.slice(i).join('').length)
  const rest =
    lengths.findLast(length => length >= 4 && length < 0.7 * words.length) ?? lengths.findLast(length => length > 1)
  const joined = rest && rest < 0.7 * words.length ? broken(para, [words.length - rest]) : para
  // A card has no room for a line more.
  return counts(joined).every((count, i) => count <= Math.max(usual[0] ?? 0, usual[i] ?? 0)) ? joined : para
}

export type Place = TextStyle & { w: number }

export function linesIn(para: TextPara, text: Place, theme: DeckTheme, m: TextMeasurer): number {
  return Math.round(m.text([{ ...para, before: 0 }], text.w, text).h / paragraphShape(para, text, theme).line)
}

function broken(para: TextPara, places: number[]): TextPara {
  const edges = [0, ...places, runsText(para.runs).length]
  const lines = places.concat(Infinity).map((end, i) => cut(para.runs, edges[i] ?? 0, end))
  return { ...para, runs: lines.flatMap((runs, i) => (i > 0 ? startingLine(runs) : runs)) }
}

function startingLine([first, ...runs]: TextRun[]): TextRun[] {
  return first ? [{ ...first, text: `\n${first.text}` }, ...runs] : []
}

/** What the runs say from one character to another. */
export function cut(runs: TextRun[], from: number, to: number): TextRun[] {
  return runs.flatMap((run, i) => {
    const at = sum(runs.slice(0, i).map(({ text }) => text.length))
    const text = run.text.slice(Math.max(0, from - at), Math.max(0, to - at))
    return text ? { ...run, text } : []
  })
}

/** These languages have spaces only between phrases: Thai, Lao, Burmese and Khmer. */
const thai = /[\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff]/

const kana = /[\u3040-\u30ff]/

function isEastAsian(text: string): boolean {
  const letters = text.match(/\p{L}/gu) ?? []
  return letters.filter(letter => /[\u3040-\u30ff\p{Script=Han}]/u.test(letter)).length > letters.length / 2
}

/** Words with what belongs to them: the signs around them, and in Japanese the endings and particles after them. */
function phrasesOf(text: string): string[] {
  const isJapanese = kana.test(text)
  const segmenter = new Intl.Segmenter(isJapanese ? 'ja' : 'zh', { granularity: 'word' })
  const segments = Array.from(segmenter.segment(text), ({ segment }) => segment)
  const phrases: string[] = []
  for (const segment of isJapanese ? segments : inPairs(segments)) {
    const last = phrases.at(-1)
    const isOpening = /^[\p{Ps}\p{Pi}]/u.test(segment)
    const belongs =
      last === undefined ||
      /[\p{Ps}\p{Pi}]$/u.test(last) ||
      number.test(last) ||
      (!/[\p{L}\p{N}]/u.test(segment) && !isOpening) ||
      (isJapanese ? isTail(segment, last) && !isOpening : isSuffix(segment) && !pause.test(last))
    if (belongs && last !== undefined) phrases[phrases.length - 1] = last + segment
    else phrases.push(segment)
  }
  return phrases
}

/** Names and technical words are cut into single characters, though most of them have two or four. */
function inPairs(segments: string[]): string[] {
  // "三十二个" is whole, and begins no name.
  const endsCount = (i: number) => counted.test(segments.slice(Math.max(0, i - 1), i + 1).join(''))
  const isLoose = (word: string, i: number) =>
    isSuffix(word) && !/[的了着们]/.test(word) && !number.test(word) && !endsCount(i)
  return segments.flatMap((word, i) => {
    if (!isLoose(word, i)) return word
    const from = segments.findLastIndex((other, j) => j < i && !isLoose(other, j)) + 1
    const to = segments.findIndex((other, j) => j > i && !isLoose(other, j))
    const count = (to < 0 ? segments.length : to) - from
    // Of an odd number, the first ends the word before them.
    const isAfterWord = /[\p{L}\p{N}]$/u.test(segments[from - 1] ?? '') && !endsCount(from - 1)
    const place = i - from - (isAfterWord ? count % 2 : 0)
    if (place % 2 === 1) return []
    return place < 0 || i + 1 === from + count ? word : word + segments[i + 1]
  })
}

const number = /[\p{Nd}一二三四五六七八九十百千万]$/u

const counted = /[\p{Nd}一二三四五六七八九十百千万]\p{Script=Han}$/u

const pause = /[、，。；：！？]$/

/** How bad it is to end a line so: 0.1 is as bad as lines a quarter longer and shorter than others. */
function badAfter(phrase: string): number {
  if (pause.test(phrase)) return -0.15
  // A third character may also begin the next word: 利用率, but 备用发电机.
  return leadsOn.test(phrase) || /^\p{Script=Han}{3}$/u.test(phrase) ? 0.1 : 0
}

/** A single character mostly ends a Chinese word or belongs to a name, if it isn't one of those that lead on to the next. */
const isSuffix = (word: string) => /^\p{Script=Han}$/u.test(word) && !leadsOn.test(word)

const leadsOn = /^[和与及或在对从向由把被将让给为以是有不也都就还已再又最更很比每各本该这那]$/

/** Short words in hiragana go with what they follow; other words do so after anything but such an ending or a sign. */
function isTail(word: string, before: string): boolean {
  if (/^[\u3041-\u309f]{1,3}$/.test(word) && !/^[おご]$/.test(word)) return !/\p{P}$/u.test(before)
  return /^[おご]$/.test(before) || !/[\u3041-\u309f\p{P}\s]$/u.test(before)
}
