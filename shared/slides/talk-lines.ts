// Some write who speaks, at what occasion and when in a box on their master, so that it stands on every slide.
import { elementPattern, escapeXml } from '../office/write-xml'
import { isFounding, isOfOneDay } from './old-talk'
import { fieldOf, linesOf, saidIn } from './title-block'

/** What the lines of an old talk become in the new one, by what they say. An empty one goes. */
export type TalkLines = Record<string, string>

const shapes = elementPattern('p:sp')
const paragraphs = elementPattern('a:p')
const runs = elementPattern('a:r|a:fld|a:br')
const texts = /(?<=<a:t>)[^<]*(?=<\/a:t>)/g

export const countsPages = (xml: string) => /<a:fld\b[^<>]*\stype="slidenum"/.test(xml)

/** Lines about one talk, of which each can give way to that of another. */
export function tellsOfTalk(shape: string, sheet: string): boolean {
  const said = linesOf(shape).join(' ')
  if (!said || /<p:ph\b/.test(shape) || countsPages(shape)) return false
  return (isOfOneDay(said) && !isFounding(said, sheet)) || !!fieldOf(shape, sheet)
}

/** The lines of such boxes on a master or a layout, each with the field that it fills. */
export const linesOfTalk = (xml: string) =>
  (xml.match(shapes) ?? [])
    .filter(shape => tellsOfTalk(shape, xml))
    .flatMap(shape => linesOf(shape).map(line => ({ line, field: fieldOf(shape, xml) })))

/** The words beside the numbers of pages, such as "Page". */
export const wordsBesideNumbers = (xml: string) =>
  (xml.match(paragraphs) ?? []).filter(countsPages).flatMap(one => wordBeside(one) || [])

const wordBeside = (paragraph: string) => saidIn(paragraph.replace(elementPattern('a:fld'), ''))

/** The same master, layout or slide with other words beside the numbers of pages. */
export function withPageWords(xml: string, words: TalkLines): string {
  return xml.replace(paragraphs, paragraph => {
    const old = countsPages(paragraph) ? wordBeside(paragraph) : ''
    const word = old && Object.hasOwn(words, old) ? words[old] : undefined
    return word === undefined
      ? paragraph
      : paragraph.replace(texts, text => text.replace(escapeXml(old), () => escapeXml(word)))
  })
}

/** The same master or layout with the lines of the new talk, in the look of the old ones. No other line of these stays. */
export function withTalkLines(xml: string, lines: TalkLines): string {
  const renewed = (paragraph: string) => {
    const old = saidIn(paragraph)
    let left = old && Object.hasOwn(lines, old) ? escapeXml(lines[old] ?? '') : ''
    if (!left) return ''
    return paragraph.replace(runs, run => {
      if (!run.includes('<a:t>')) return ''
      const words = left
      left = ''
      return words && run.replace(texts, () => words)
    })
  }
  return withPageWords(xml, lines).replace(shapes, shape => {
    if (!tellsOfTalk(shape, xml)) return shape
    const written = shape.replace(paragraphs, renewed)
    return written.search(paragraphs) < 0 ? shape.replace(runs, '') : written
  })
}
