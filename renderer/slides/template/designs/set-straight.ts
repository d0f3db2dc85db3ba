import { colorDistance } from '../../../../shared/slides/colors'
import { type Box, type SlideElement, usualPage } from '../../../../shared/slides/elements'
import type { NamedDesign, PlaceLook } from '../../../../shared/slides/template-designs'
import {
  areaOf,
  bottomOf,
  boxOf,
  grown,
  medianOf,
  middleAcross,
  overlapOf,
  rightOf,
} from '../../layouts/pieces/geometry'
import type { Ground } from '../../look/ground'
import { closingGaps } from './closing-gaps'
import { type Correction, type Corrections, slip } from './correct-place'

/** Words at the edge of the page seem cut off. */
const leastMargin = 16

/** How a finished slide was drawn. */
interface OldSlide {
  places: PlaceLook[]
  /** Where icons stood that are gone. */
  gaps: Box[]
  behind?: SlideElement[]
  /** What stays there beside the places, by its order. */
  drawn?: ReadonlyMap<number, Box>
}

/**
 * Boxes that were set by hand are a little off, which nobody saw with the old words: heads beside the middle of what
 * stands under them, neighbours at two heights, a title at the very edge of the page. `ofTitle`: what is known of that
 * already.
 */
export function corrections(
  { places, parts = [] }: NamedDesign,
  { places: looks, gaps, behind = [], drawn = new Map() }: OldSlide,
  ofTitle?: Correction,
  ground?: Ground,
): Corrections {
  const title = looks.find(({ kind }) => kind === 'title')
  const texts = looks.filter(({ kind, box }) => ['title', 'text'].includes(kind) && !box.turn)
  const inPart = (part: number[]) => looks.filter((_, i) => part.includes(places[i]?.order ?? -1))
  const shown = parts.map(inPart).filter(({ length }) => length > 0)
  const closed = closingGaps({ looks, parts: shown, gaps, drawn, page: ground?.page ?? usualPage })
  const lines = behind.flatMap(uprightLine)
  const found = looks.flatMap((look, i): [number, Correction][] => {
    const order = places[i]?.order
    const isFigure = look.kind === 'figure' && !look.box.turn
    const closing = closed.words.get(look)
    if (order === undefined) return []
    if (!isFigure && !texts.includes(look)) return closing ? [[order, closing]] : []
    if (ofTitle && look.kind === 'title') return look === title ? [[order, ofTitle]] : []
    const own = isFigure
      ? besideWords(look, texts)
      : { ...(look !== title && underHead(look, texts)), ...inRow(look, texts), ...fromEdge(look) }
    const isOverText = 'align' in own || 'across' in own
    if (ground && !isOverText && (look.kind === 'title' || isLabel(look)))
      Object.assign(own, overFreeGround(look, looks, lines, ground))
    if (look.kind === 'title') Object.assign(own, overNext(look, texts))
    const { across = 0, down = 0 } = closing ?? {}
    if (across) own.across = (own.across ?? 0) + across
    if (down) own.down = (own.down ?? 0) + down
    return Object.keys(own).length > 0 ? [[order, own]] : []
  })
  return new Map([...found, ...closed.drawn])
}

/** A word or two over the text of a part. */
const isLabel = (look: PlaceLook) =>
  look.kind === 'text' && !look.box.turn && alignOf(look) === 'l' && look.box.h < 2 * (look.levels[0]?.size ?? 18)

/**
 * A title's place may be no wider than its old words, and so that of a label: before new ones take a second line or get
 * smaller, they go on where nothing is.
 */
function overFreeGround(title: PlaceLook, all: PlaceLook[], lines: Box[], ground: Ground): Correction {
  const { box, outer, kind } = title
  const [align, main, step] = [alignOf(title), ground.main(box), 8]
  if (align === 'r' || title.highlight) return {}
  // On a photograph of the sky, more sky will do.
  const evenness = ground.evenness(box)
  const [least, slack] = evenness < 0.97 ? [evenness - 0.02, 50] : [0.99, 20]
  const color = title.levels[0]?.color ?? '#000000'
  const places = all.filter(other => other !== title).map(other => grown(other.outer, 16, kind === 'title' ? 16 : 0))
  const others = [...places, ...lines.map(line => grown(line, 8, 0))]
  const isFree = (x: number) => {
    const strip = { x, y: outer.y, w: 3 * step, h: outer.h }
    return (
      x > 24 &&
      x + strip.w < ground.page.w - 24 &&
      colorDistance(ground.main(strip), main) < slack &&
      ground.evenness(strip) >= least &&
      ground.readable(color, strip, 1.8) > 0.95 &&
      others.every(other => areaOf(overlapOf(other, strip)) === 0)
    )
  }
  let more = 0
  while (more < 0.5 * outer.w && isFree(rightOf(outer) + more) && (align === 'l' || isFree(outer.x - more - 3 * step)))
    more += step
  if (more < 2 * step) return {}
  return align === 'l' ? { wider: more } : { wider: 2 * more, across: -more }
}

/** Between two columns there may be a hairline, which is too thin to be seen in the ground. */
function uprightLine(one: SlideElement): Box[] {
  const box = boxOf(one)
  return box.w < 4 && box.h > 24 ? [box] : []
}

/** The place of a title may reach into that of the words below, where its one old line never came. */
function overNext({ box, outer, levels }: PlaceLook, texts: PlaceLook[]): Correction {
  const size = levels[0]?.size ?? 0
  const below = texts.filter(
    other => other.outer.y > outer.y + 1.2 * size && overlapOf({ ...other.outer, y: outer.y }, outer).w > 0,
  )
  const over = bottomOf(outer) + 0.2 * size - Math.min(...below.map(other => other.box.y))
  return box.anchor === 'top' && over > 0 ? { taller: -over } : {}
}

/** A large number keeps off the words beside it. */
function besideWords(figure: PlaceLook, texts: PlaceLook[]): Correction {
  const { outer } = figure
  // Where words don't wrap, they may go on to the page's edge, and only their own box can be made narrower.
  const box = { ...figure.box, w: Math.min(figure.box.w, rightOf(outer) - figure.box.x) }
  const next = texts.filter(
    other => other.box.x > middleAcross(box) && other.box.y < bottomOf(box) && box.y < bottomOf(other.box),
  )
  const over = rightOf(box) + 12 - Math.min(...next.map(other => other.box.x))
  return over > 0 && alignOf(figure) === 'l' ? { wider: -over } : {}
}

const alignOf = ({ levels, box }: PlaceLook) => levels[0]?.align ?? box.align ?? 'l'

/** A head stands as the words under it do. */
function underHead(head: PlaceLook, texts: PlaceLook[]): Correction {
  const below = texts.find(({ kind, box, outer }) => {
    const gap = box.y - bottomOf(head.box)
    const isNext = outer.y > head.outer.y && gap > -0.5 * head.box.h && gap < 36 && box.h >= head.box.h
    return kind === 'text' && isNext && Math.abs(middleAcross(box) - middleAcross(head.box)) < 0.08 * box.w
  })
  if (!below || alignOf(below) !== 'c') return {}
  const across = middleAcross(below.box) - middleAcross(head.box)
  return { ...(alignOf(head) !== 'c' && { align: 'c' as const }), ...(Math.abs(across) > 0.5 && { across }) }
}

/** Those beside each other stand where most of them do. */
function inRow(look: PlaceLook, texts: PlaceLook[]): Correction {
  const row = texts.filter(
    ({ kind, outer, levels }) =>
      kind === look.kind &&
      levels[0]?.size === look.levels[0]?.size &&
      Math.abs(outer.y - look.outer.y) < slip &&
      Math.abs(outer.h - look.outer.h) < 2,
  )
  const down = medianOf(row.map(({ outer }) => outer.y)) - look.outer.y
  return Math.abs(down) > 0.5 ? { down } : {}
}

function fromEdge(look: PlaceLook): Correction {
  const isAtEdge = look.box.x >= 0 && look.box.x < leastMargin && alignOf(look) === 'l'
  return isAtEdge ? { inset: leastMargin - look.box.x } : {}
}
