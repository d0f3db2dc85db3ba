import type { ColumnContent, PlaceContent } from '../../../shared/slides/deck'
import type { DesignPlace } from '../../../shared/slides/template-designs'

export const isEmpty = (content: PlaceContent) => Object.keys(content).length === 0
export const isPicture = (content: PlaceContent) =>
  !('layout' in content) && !!(content.image || content.video || content.svg || content.mermaid || content.html)
const isWords = (content: PlaceContent): content is ColumnContent =>
  !('layout' in content) && !!(content.text || content.bullets)

/** One content for each place. Where there are fewer, they keep their order and leave out the places that suit them least. */
export function inFittingPlaces(contents: PlaceContent[], places: DesignPlace[]): PlaceContent[] {
  const isGood = (content: PlaceContent, place?: DesignPlace) =>
    isEmpty(content) || (!!place && suitability(content, place) >= 2)
  const suitsAsWritten = contents.every((content, i) => isGood(content, places[i]))
  if (contents.length >= places.length || suitsAsWritten) return swapped(contents, places)
  const isDrawn = (content: PlaceContent) => !isEmpty(content) && !isWords(content)
  const [drawn, words] = [contents.filter(isDrawn), contents.filter(content => !isDrawn(content))]
  const [asWritten, ...others] = [contents, [...drawn, ...words], [...words, ...drawn]].map(order =>
    spread(order, places),
  )
  const best = others.find(({ score }) => score > (asWritten?.score ?? 0) + 0.5) ?? asWritten
  return swapped(best?.sorted ?? contents, places)
}

/** The pictures at a slide's parts have their places after all words. Some write each with its part. */
export function withPicturesInPlace(contents: PlaceContent[], places: DesignPlace[]): PlaceContent[] {
  const [words, others] = [contents.filter(isWords), contents.filter(content => !isWords(content))]
  if (words.length !== places.filter(({ kind }) => kind !== 'picture').length) return contents
  const sorted = places.map(({ kind }) => (kind === 'picture' ? others : words).shift() ?? {})
  return [...sorted, ...others]
}

/** As if the place had been made for it. */
export const suitsWell = (content: PlaceContent, place: DesignPlace) => suitability(content, place) >= 2.9

/** How well it stands there, from 0. */
export function suitability(content: PlaceContent, { kind, letters }: DesignPlace): number {
  if (isEmpty(content)) return 1
  if (!suits(content, { kind })) return 0
  if (!isWords(content)) return kind === 'content' ? 3 : 4
  const length = lengthOf(content)
  // Few letters in much room are better than many in little.
  const room = length > letters ? letters / length : 1
  const isList = (content.bullets?.length ?? 0) > 1
  if (kind === 'figure') return isFigure(content) ? 4 : room
  return 1 + 2 * room + (isList && letters < 60 ? -1.5 : 0) + (isList || length > 60 ? Math.min(1, letters / 400) : 0)
}

/** "48.200", "2,1 %", "01" */
function isFigure({ text = '' }: ColumnContent): boolean {
  const digits = text.match(/\d/g)?.length ?? 0
  return text.length <= 12 && digits > 0 && digits >= (text.match(/\p{L}/gu)?.length ?? 0)
}

export const lengthOf = ({ text = '', bullets = [] }: ColumnContent) =>
  text.length +
  bullets.reduce((sum, one) => sum + (typeof one === 'string' ? one : one.text + one.sub.join('')).length, 0)

/** The best of all ways to leave places empty. */
function spread(contents: PlaceContent[], places: DesignPlace[]): { sorted: PlaceContent[]; score: number } {
  // best[i][j]: the first i contents are in the first j places.
  const best = contents.map(() => places.map(() => Number.NEGATIVE_INFINITY))
  const scoreAt = (i: number, j: number): number => (i < 0 ? 0 : (best[i]?.[j] ?? Number.NEGATIVE_INFINITY))
  for (const [i, content] of contents.entries()) {
    for (const [j, place] of places.entries()) {
      const row = best[i]
      if (row && j >= i)
        row[j] = Math.max(scoreAt(i, j - 1), scoreAt(i - 1, j - 1) + suitability(content, place) + 0.001 * -j)
    }
  }
  const sorted: PlaceContent[] = places.map(() => ({}))
  let i = contents.length - 1
  for (let j = places.length - 1; j >= 0 && i >= 0; j--) {
    if (j > i && scoreAt(i, j - 1) >= scoreAt(i, j)) continue
    sorted[j] = contents[i] ?? {}
    i--
  }
  return { sorted, score: scoreAt(contents.length - 1, places.length - 1) }
}

function suits(content: PlaceContent, { kind }: Pick<DesignPlace, 'kind'>): boolean {
  if (isEmpty(content)) return true
  if (kind === 'picture') return isPicture(content)
  if (kind === 'chart' || kind === 'table') return !isWords(content)
  return kind === 'content' || kind === 'room' || isWords(content)
}

/** A chart and the words beside it may have been written the wrong way round. */
function swapped(contents: PlaceContent[], places: DesignPlace[]): PlaceContent[] {
  const sorted = places.map((_, i) => contents[i] ?? {})
  for (const [i, place] of places.entries()) {
    const own = sorted[i] ?? {}
    if (suits(own, place)) continue
    const other = places.findIndex((one, j) => suits(own, one) && suits(sorted[j] ?? {}, place))
    if (other < 0) continue
    sorted[i] = sorted[other] ?? {}
    sorted[other] = own
  }
  return sorted
}
