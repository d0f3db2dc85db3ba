/*
 * Works out how far words and drawings shift once icons are gone, without changing the places
 * themselves. Icons over columns of words are tried first, then icons at the left of texts. The
 * moves found are dropped as a whole if they fail a last check against cards and other words.
 * Results refer to places by object identity and to drawings by their order, so callers must look
 * them up with the same objects and numbers.
 */
import type { Box } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import {
  areaOf,
  bottomOf,
  liesInside,
  limited,
  middleAcross,
  middleDown,
  middleOf,
  overlapOf,
  rightOf,
  spanOf,
} from '../../layouts/pieces/geometry'
import { type Correction, slip } from './correct-place'
import { drawingsAmong } from './marks-of-parts'

type Move = Pick<Correction, 'across' | 'down'>

/** A finished slide whose icons are gone. */
interface OldRow {
  looks: PlaceLook[]
  /** Those of each of its parts. */
  parts: PlaceLook[][]
  /** Where the icons stood. */
  gaps: Box[]
  /** What stays there beside the places, by its order. */
  drawn: ReadonlyMap<number, Box>
  page: Box
}

/** How places and drawings close the gaps. */
interface Closed {
  /**
   * A place that isn't in the map stays where it is.
   */
  words: ReadonlyMap<PlaceLook, Move>
  drawn: [number, Move][]
}

const asDrawn: Closed = { words: new Map(), drawn: [] }

/**
 * Words move to where icons stood before them, or up towards the middle of their card or page where these stood over them:
 * all parts alike, each with what is drawn for its words. Where one would leave its card or come upon other words, all stay.
 */
export function closingGaps(row: OldRow): Closed {
  // Several gaps may belong to one drawing. The set keeps each such whole once, as the icons are
  // counted against the texts later.
  const wholes = drawingsAmong(row.gaps)
  const icons = [...new Set(row.gaps.map(gap => wholes.get(gap) ?? gap))]
  const closed = underIcons(row, icons) ?? besideIcons(row, icons)
  const moved = new Set(closed.drawn.map(([order]) => order))
  // Drawings that stay and hold no icon's middle. Words that stand on one of these block all
  // moves; a card that held an icon doesn't, as its words may rise within it.
  const isCardWithoutIcon = ([order, box]: [number, Box]) =>
    !moved.has(order) && !icons.some(icon => liesInside(middleOf(icon), box, 0))
  const others = [...row.drawn].filter(isCardWithoutIcon)
  const isOut = [...closed.words.keys()].some(({ outer }) =>
    others.some(([, box]) => liesInside(middleOf(outer), box, 0)),
  )
  return isOut || comeTogether(row.looks, closed.words) ? asDrawn : closed
}

function underIcons({ looks, parts, drawn, page }: OldRow, icons: Box[]): Closed | undefined {
  const columns = parts.flatMap(part => {
    // The top is that of the box and not of the outer one, so the distance to the icon is measured
    // from there.
    const words = spanOf(part.map(({ box, outer }) => ({ ...outer, y: box.y, h: bottomOf(outer) - box.y })))
    const icon = words && icons.find(one => isOver(one, words))
    return icon ? [{ icon, words }] : []
  })
  const rises = columns.map(({ icon, words }) => words.y - icon.y)
  const least = Math.min(...rises)
  // One shift has to suit all columns, so each part needs its icon, and the distances from icon
  // top to words may differ by 8 at most.
  if (columns.length < 2 || columns.length < parts.length || Math.max(...rises) > least + slip) return undefined
  // What starts clearly below the icon's top and ends with the words goes along, such as a line
  // between them. A card that starts above the icon stays.
  const isAmong = (box: Box) =>
    columns.some(
      ({ icon, words }) =>
        box.y > icon.y + 0.25 * icon.h &&
        bottomOf(box) < bottomOf(words) + slip &&
        box.x < rightOf(words) &&
        // A number may stand before them.
        rightOf(box) > words.x - 2 * slip,
    )
  // The smallest drawing around both icon and words is their card. Without one, the room goes from
  // the icon's top to nine tenths of the page's height.
  const roomOf = ({ icon, words }: (typeof columns)[number]) =>
    [...drawn.values()]
      .filter(box => liesInside(middleOf(icon), box, 0) && liesInside(middleOf(words), box, 0))
      .toSorted((one, other) => areaOf(one) - areaOf(other))[0] ?? { ...icon, h: 0.9 * page.h - icon.y }
  const toMiddle = columns.map(column => middleDown(column.words) - middleDown(roomOf(column)))
  // The column that needs least decides for all, which keeps them level. Words from 280 to 480 in
  // a card from 160 to 500 lie 50 below its middle; with the icon's top at 200 the limit is half
  // of 80, so they rise by 40.
  const move = { down: -limited(Math.min(...toMiddle), 0, least / 2) }
  return {
    words: new Map(looks.flatMap(look => (isAmong(look.outer) ? [[look, move]] : []))),
    drawn: [...drawn].flatMap(([order, box]) => (isAmong(box) ? [[order, move]] : [])),
  }
}

const isOver = (icon: Box, words: Box) =>
  words.y - bottomOf(icon) > -4 &&
  words.y - bottomOf(icon) < 2 * icon.h &&
  middleAcross(icon) > words.x &&
  middleAcross(icon) < rightOf(words)

function besideIcons({ looks }: OldRow, icons: Box[]): Closed {
  const texts = looks.filter(({ kind, box }) => kind === 'text' && !box.turn)
  const found = icons.map(icon => texts.find(text => isRightBefore(icon, text, looks)))
  const moves = found.flatMap((text, i) => (text && icons[i] ? { from: text.box.x, to: icons[i].x } : []))
  // If one icon has no text right after it, none of the texts move.
  if (moves.length < icons.length) return asDrawn
  const words = texts.flatMap((text): [PlaceLook, Move][] => {
    // Other texts that begin at the same edge go along: with an icon at 80 and its text at 140,
    // one at 143 also moves by -60.
    const move = moves.find(({ from }) => Math.abs(from - text.box.x) < slip)
    return move ? [[text, { across: move.to - move.from }]] : []
  })
  return { words: new Map(words), drawn: [] }
}

/**
 * Only words aligned left begin at their left edge, so only these can take the icon's place.
 * Anything standing between the two at the same height rules the text out.
 */
function isRightBefore(icon: Box, { box, levels }: PlaceLook, looks: PlaceLook[]): boolean {
  const apart = box.x - rightOf(icon)
  const isBetween = ({ outer }: PlaceLook) =>
    outer.x > icon.x && rightOf(outer) < box.x + 4 && outer.y < bottomOf(box) && box.y < bottomOf(outer)
  const isBeside = apart > -4 && apart < 2 * icon.w && icon.y < bottomOf(box) && box.y < bottomOf(icon)
  return (levels[0]?.align ?? box.align ?? 'l') === 'l' && isBeside && !looks.some(isBetween)
}

/** More than they already did. */
function comeTogether(looks: PlaceLook[], moves: Closed['words']): boolean {
  const moved = looks.map(look => {
    const { across = 0, down = 0 } = moves.get(look) ?? {}
    return { ...look.outer, x: look.outer.x + across, y: look.outer.y + down }
  })
  const shared = (one: Box | undefined, other: Box | undefined) => (one && other ? areaOf(overlapOf(one, other)) : 0)
  // The inner index counts from the place after the outer one, hence the offset. Overlaps from
  // before are allowed as long as they don't grow by more than 1, which leaves room for rounding.
  return looks.some((one, i) =>
    looks.slice(i + 1).some((other, j) => shared(moved[i], moved[i + 1 + j]) > shared(one.outer, other.outer) + 1),
  )
}
