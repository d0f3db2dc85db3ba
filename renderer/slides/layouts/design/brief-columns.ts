import type { ColumnContent, PlaceContent, PlacedLayout } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { LayoutContext } from '../context'
import { areaOf, bottomOf, overlapOf, rightOf, spanOf } from '../pieces/geometry'
import type { PlacedWords } from './placed-words'
import { areNearlyEmpty, isBody, isUnder } from './spread'

interface BriefColumns {
  /** What stands for them, and the room of them all. */
  placed: PlacedLayout
  room: PlaceLook
  /** The places that it takes. */
  looks: PlaceLook[]
}

/** What columns under headings take of their places at most where they would leave most of the slide empty. */
const few = 0.33

/** They stand together where a company's people gave them no look of their own. */
export function briefColumns(
  words: PlacedWords[],
  filled: { look: PlaceLook; content: PlaceContent }[],
  context: LayoutContext,
): BriefColumns | undefined {
  const lists = words.filter(own => isBody(own, context))
  if (lists.length > 3 || words.length < filled.length || !areNearlyEmpty(words, context, few)) return undefined
  if (lists.some(({ look }) => look.plate)) return undefined
  const contentOf = ({ look }: PlacedWords) => filled.find(one => one.look === look)?.content as ColumnContent
  const columns = lists.flatMap(list => {
    const heading = words.find(one => !lists.includes(one) && isUnder(one)(list))
    return heading ? [{ heading, list }] : []
  })
  if (columns.some(({ heading, list }) => isStyled(heading.look, list.look))) return undefined
  const looks = columns.flatMap(({ heading, list }) => [heading.look, list.look])
  const room = spanOf(looks.map(({ outer }) => outer))
  const [first] = looks
  if (!room || !first || columns.length < lists.length || isDrawnOn(room, context)) return undefined
  return {
    placed: {
      layout: 'comparison',
      columns: columns.map(({ heading, list }) => ({
        heading: contentOf(heading).text ?? '',
        points: pointsOf(contentOf(list)),
      })),
    },
    room: { ...first, outer: room, box: { ...first.box, ...room } },
    looks,
  }
}

/** Bold or larger letters are what every program gives to headings. Another colour or typeface was chosen. */
function isStyled({ levels: [head] }: PlaceLook, { levels: [text] }: PlaceLook): boolean {
  return !!head && !!text && (head.color !== text.color || head.face.latin !== text.face.latin)
}

/** The template has its own bars, cards or lines for them. */
function isDrawnOn(room: Box, { frame, page }: LayoutContext): boolean {
  const isGround = (one: Box) => areaOf(overlapOf(one, page)) > 0.8 * page.w * page.h
  const isIn = (x: number, y: number) => x >= room.x - 2 && x <= rightOf(room) + 2 && y > room.y && y < bottomOf(room)
  return !!frame?.under.some(one =>
    one.t === 'line'
      ? isIn(one.x1, one.y1) && isIn(one.x2, one.y2)
      : 'h' in one && !isGround(one) && areaOf(overlapOf(one, room)) > 0,
  )
}

/** Each with those that belong to it. */
function pointsOf({ bullets, text = '' }: ColumnContent): string[] {
  const points = bullets ?? text.split(/\r?\n/).filter(line => line.trim())
  return points.flatMap(point => (typeof point === 'string' ? point : [point.text, ...point.sub]))
}
