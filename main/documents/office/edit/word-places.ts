/*
 * Keeps the colour behind a blank while it is still to be filled in, and takes it away afterwards.
 * withPlaces notes the blank's text in a temporary place attribute on the highlight or shading; an
 * edit may then copy that look to new words. withFilledPlaces compares the noted text with what
 * stands there now and drops the attribute in either case, so it has to run before the part is
 * saved.
 */
import { textLines, textOf } from '../../../../shared/office/text-lines'
import { escapeXml } from '../../../../shared/office/write-xml'
import { decodeEntities } from '../../../../shared/office/xml'
import { type Change, changed } from './text-pieces'

/** To fill in, such as "[DATE]" or "____". */
const places = /(?:[\p{Ps}«<]+[^\p{Ps}\p{Pe}«»<>]+[\p{Pe}»>]+|_[\s_/.-]*_)\s*/gu

/** While a file is changed, the colour behind such a place knows it. New words take it from there. */
export function withPlaces(xml: string): string {
  const changes = textLines(xml, 'w').flatMap(({ pieces }) => {
    const found = Array.from(textOf(pieces).matchAll(places), ({ index, 0: place }) => {
      return { index, end: index + place.length, place }
    })
    let [at, next] = [0, 0]
    return pieces.flatMap(({ text, start }): Change[] => {
      const from = at
      at += text.length
      while ((found[next]?.end ?? at + 1) <= from) next++
      const one = found[next]
      // Only a piece that lies wholly within a blank is marked. "[DATE]" split into "[DA" and
      // "TE]" has both marked, but a run "by [DATE]" is not.
      if (!one || one.index > from || one.end < at || !xml.endsWith('</w:rPr>', start)) return []
      const look = xml.lastIndexOf('<w:rPr>', start)
      const known = ` place="${escapeXml(one.place.trim())}"`
      const markup = xml.slice(look, start).replace(/(?<=<w:(?:highlight|shd) [^<>]*)(?=\/>)/g, known)
      return [{ start: look, end: start, markup }]
    })
  })
  return changed(xml, changes)
}

/** What has filled one has no colour. */
export function withFilledPlaces(xml: string): string {
  const lines = textLines(xml, 'w').flatMap(({ pieces }) => textOf(pieces).match(places) ?? [])
  const left = new Set(lines.map(place => place.trim()))
  return xml.replace(
    /(<w:(?:highlight|shd) [^<>]*) place="([^"]*)"\/>/g,
    (_, mark: string, known: string, at: number) => {
      const run = xml.slice(at, xml.indexOf('</w:r>', at))
      const text = decodeEntities(run.replace(/<[^<>]*>/g, '')).trim()
      const place = decodeEntities(known)
      // "[DATE]" turned into "[DAY]" is still a blank and keeps its colour; "1 May" loses it. A
      // piece of a blank that is still there keeps it, too, as does deleted text.
      const isOpen = (text[0] === place[0] && left.has(text)) || (left.has(place) && place.includes(text))
      return isOpen || run.includes('<w:delText') ? `${mark}/>` : ''
    },
  )
}
