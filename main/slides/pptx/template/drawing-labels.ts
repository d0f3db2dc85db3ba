import { elementPattern, elementsIn } from '../../../../shared/office/write-xml'
import { tagsOf } from './presentation'

const leastShapes = 8
const leastLabels = 4
const longestLabel = 30

const shape = elementPattern('p:sp')
const said = elementPattern('a:r|a:fld|a:br')
const wordsIn = (xml: string) => [...xml.matchAll(/<a:t>([^<]*)/g)].map(([, text]) => text).join('')

/**
 * What a company drew for its cover, such as a screen of its program, stays there for any talk. Its many small labels are
 * no lines of the cover, and would tell of the old talk, unless the house shows the same drawing on another slide as well.
 */
export function withoutLabels(cover: string, others: string[] = []): string {
  if (tagsOf(cover, 'p:ph').some(place => /\stype="title"/.test(place)) && !/\stype="subTitle"/.test(cover))
    return cover
  return cover.replace(/(?<=<p:spTree\b[^<>]*>).*(?=<\/p:spTree>)/s, shapes =>
    elementsIn(shapes)
      .map(one => (isLabelled(one) && !others.some(showsAs(one)) ? one.replace(said, '') : one))
      .join(''),
  )
}

function isLabelled(group: string): boolean {
  if (!group.startsWith('<p:grpSp>') || /<p:ph\b/.test(group)) return false
  const shapes = group.match(shape) ?? []
  const labels = shapes.map(wordsIn).filter(words => words.trim())
  return (
    shapes.length >= leastShapes && labels.length >= leastLabels && labels.every(words => words.length <= longestLabel)
  )
}

const showsAs = (group: string) => (slide: string) =>
  (group.match(/<a:t>[^<]*<\/a:t>/g) ?? []).every(words => slide.includes(words))
