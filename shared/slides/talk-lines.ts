// Some write who speaks, at what occasion and when in a box on their master, so that it stands on every slide.
import { elementPattern, escapeXml } from '../office/write-xml'
import { decodeEntities } from '../office/xml'
import { isOfOneDay } from './old-talk'

/** What the lines of an old talk become in the new one, by what they say. An empty one goes. */
export type TalkLines = Record<string, string>

const shapes = elementPattern('p:sp')
const paragraphs = elementPattern('a:p')
const runs = elementPattern('a:r|a:fld|a:br')
const texts = /(?<=<a:t>)[^<]*(?=<\/a:t>)/g

const countsPages = (xml: string) => /<a:fld\b[^<>]*\stype="slidenum"/.test(xml)

const saidIn = (xml: string) =>
  decodeEntities(xml.match(texts)?.join('') ?? '')
    .replace(/\s+/g, ' ')
    .trim()

const linesOf = (shape: string) => [...shape.matchAll(paragraphs)].flatMap(([one]) => saidIn(one) || [])

/** Several lines about one talk, of which each can give way to that of another. */
export const tellsOfTalk = (shape: string) =>
  !/<p:ph\b/.test(shape) && !countsPages(shape) && isOfOneDay(linesOf(shape).join(' ')) && linesOf(shape).length > 1

/** The lines of such boxes on a master or a layout. */
export const linesOfTalk = (xml: string) => (xml.match(shapes) ?? []).filter(tellsOfTalk).flatMap(linesOf)

/** The words beside the numbers of pages, such as "Page". */
export const wordsBesideNumbers = (xml: string) =>
  (xml.match(paragraphs) ?? []).filter(countsPages).flatMap(one => wordBeside(one) || [])

const wordBeside = (paragraph: string) => saidIn(paragraph.replace(elementPattern('a:fld'), ''))

/** The same master, layout or slide with the lines of the new talk, in the look of the old ones. */
export function withTalkLines(xml: string, lines: TalkLines): string {
  const renewed = (paragraph: string) => {
    const isCounted = countsPages(paragraph)
    const old = isCounted ? wordBeside(paragraph) : saidIn(paragraph)
    const line = Object.hasOwn(lines, old) ? lines[old] : undefined
    if (line === undefined) return paragraph
    if (isCounted) return paragraph.replace(texts, text => text.replace(escapeXml(old), escapeXml(line)))
    if (!line) return ''
    let left = escapeXml(line)
    return paragraph.replace(runs, run => {
      const words = left
      left = ''
      return words && run.replace(texts, words)
    })
  }
  if (Object.keys(lines).length === 0) return xml
  return xml.replace(shapes, shape => {
    if (!countsPages(shape) && !tellsOfTalk(shape)) return shape
    const written = shape.replace(paragraphs, renewed)
    return written.search(paragraphs) < 0 ? shape.replace(runs, '') : written
  })
}
