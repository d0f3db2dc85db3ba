import { countingOf } from '../../../../../shared/slides/counting'
import type { Box } from '../../../../../shared/slides/elements'
import { isOfficeIcon } from '../../../../../shared/slides/old-pictures'
import { runsLeftwards } from '../../../../../shared/slides/paragraphs'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { DesignPlace, NamedDesign } from '../../../../../shared/slides/template-designs'
import { alongLine, byDates, withTheirStops } from './along-line'
import { drawnAtParts } from './drawn-at-parts'
import type { ReadSlide } from './house-pictures'
import { isOnMost, type Leaf } from './leaves'
import { isMiddleIn, showsCounts } from './old-icons'
import { onlyFor } from './only-for'
import { isOfOneSize, signsAmong } from './ornaments'
import { inRows, reachIntoEachOther, withTheirList } from './parts-in-rows'
import { pickedPart } from './picked-part'

/** With what belongs together on its slide, if that has several parts alike. */
export function inParts(design: NamedDesign, read: ReadSlide[], size: TemplateParts['size']): NamedDesign {
  const leaves = read.find(({ slide }) => slide.part === design.slide)?.leaves ?? []
  const elsewhere = read.flatMap(({ slide, leaves }) => (slide.part === design.slide ? [] : [leaves]))
  const all = design.places.flatMap(({ kind, order, housePicture, person }) => {
    const leaf = leaves[order]
    return kind === 'title' || housePicture || person || !leaf || isOnMost(leaf, elsewhere, size) ? [] : leaf
  })
  const drawn = all.filter(({ isPlaced }) => !isPlaced)
  // What fills the layout's own places says something beside the parts that were drawn.
  const held = design.isForm && drawn.length >= 4 ? drawn : all
  // On a finished deck, pictures of what it told make room for new ones.
  const mayStay = design.isForm || design.places[0]?.kind === 'title'
  const signs = mayStay ? signsAmong(held).filter(({ told }) => design.isForm || isOfficeIcon(told)) : []
  // One may lie behind a message beside the parts, which does without it, or have its caption on it.
  const wordsOn = (leaf: Leaf) =>
    leaf.kind === 'picture' ? held.filter(one => one !== leaf && isMiddleIn(one.box, leaf.box)) : []
  const underWords = design.isForm ? held.filter(leaf => wordsOn(leaf).length === 1) : []
  const said = held.filter(leaf => !signs.includes(leaf) && !underWords.includes(leaf))
  const marks = design.isForm ? leaves.filter(({ kind, isPlaced }) => /drawn|picture/.test(kind) && !isPlaced) : []
  // On a form over a usable layout, what only fills the layout's own places is no part, unless each has its icon.
  const isDrawn = said.length >= 4 && (!design.isForm || !!design.oldIcons || !said.every(({ isPlaced }) => isPlaced))
  const found = isDrawn ? partsAmong(said, marks, leaves, size) : undefined
  const inFile = (all: Leaf[][]) => all.map(part => part.map(leaf => leaves.indexOf(leaf)))
  const isLeftwards = runsLeftwards(said.map(({ words }) => words).join(' '))
  const scattered = found && byDates(found)
  const inTurn = found && (alongLine(found, leaves, isLeftwards) ?? scattered)
  const parts = found && inFile(inTurn ?? inRows(found, leaves))
  if (!parts || (signs.length > 0 && signs.length !== parts.length)) return design
  const [first = 0, ...others] = parts[0]?.map(order => leaves[order]?.size ?? 0) ?? []
  const counts = parts.map(([order = 0]) => order)
  const isCounted = !!countingOf(counts.map(order => leaves[order]?.words ?? ''))
  const end = Math.max(...parts.flat().map(order => bottomOf(leaves[order])))
  const beside = ({ order, isOfLayout, kind }: DesignPlace): Partial<DesignPlace> => {
    const { box: { y, h } = { y: 0, h: size.cy }, isFilled } = leaves[order] ?? {}
    if (isOfLayout || kind === 'picture' || parts.flat().includes(order) || y < end) return {}
    if (y + h / 2 > 0.9 * size.cy) return h > 0.15 * size.cy ? {} : { isFoot: true }
    return { ...(h <= 0.15 * size.cy && { isUnderParts: true }), ...(isFilled && { isForMessage: true }) }
  }
  const isBehind = (leaf: Leaf) => wordsOn(leaf).every(({ box }) => isMiddleIn(leaf.box, box))
  const lost = underWords.filter(isBehind).map(leaf => leaves.indexOf(leaf))
  const kept = design.places.filter(({ order }) => !lost.includes(order))
  const inOrder = inTurn ? partAfterPart(kept, parts.flat()) : partsTogether(inOrderOf(parts, kept), parts.flat())
  const places = withLast(signs, inOrder, leaves).map(place => ({
    ...place,
    ...(isCounted && counts.includes(place.order) && { letters: 2, isCount: true }),
    ...beside(place),
  }))
  const boxes = counts.flatMap(order => leaves[order]?.box ?? [])
  const isGrid = (['x', 'y'] as const).every(side =>
    boxes.every(box => boxes.some(other => other !== box && Math.abs(other[side] - box[side]) < 0.01 * size.cx)),
  )
  const stay = leaves.filter(({ kind, isPlaced, told }, order) => {
    const isOther = design.gone?.includes(order) || design.places.some(place => place.order === order)
    return kind === 'picture' && !isPlaced && told && !isOther
  })
  const things = thingsAt(boxes, stay)
  const leavesOf = (part: number[]) => part.flatMap(order => leaves[order] ?? [])
  return {
    ...design,
    ...(lost.length > 0 && { gone: [...(design.gone ?? []), ...lost] }),
    places,
    parts,
    ...(signs.length > 0 && { signs: signs.map(leaf => leaves.indexOf(leaf)) }),
    ...(things && { things }),
    ...(isGrid && { isGrid }),
    ...(showsCounts(leaves, size) && { isCounted: true }),
    ...onlyFor(
      parts.map(leavesOf),
      leaves.filter((_, order) => !design.gone?.includes(order)),
    ),
    ...drawnAtParts(parts.map(leavesOf), leaves, 0.03 * size.cx),
    ...pickedPart(parts.map(leavesOf), leaves, design.oldIcons ?? [], 0.01 * size.cx),
    ...(inTurn && (inTurn === scattered || followCurve(boxes, 0.02 * size.cy)) && { isLinked: true }),
    ...((inTurn || (found && reachIntoEachOther(found))) && { isFixed: true }),
    ...(first >= 1.5 * Math.max(...others) && { hasFigures: true }),
  }
}

/** On both sides of a straight line, they stand at two heights. */
function followCurve(parts: Box[], least: number): boolean {
  const heights = parts.filter(({ y }, i) => parts.findIndex(other => Math.abs(other.y - y) < least) === i)
  return heights.length > 2
}

/** The places of these pictures come after all others, with what they show. */
function withLast(signs: Leaf[], places: DesignPlace[], leaves: Leaf[]): DesignPlace[] {
  const last = signs.flatMap(sign => {
    const own = places.find(({ order }) => leaves[order] === sign)
    return own ? { ...own, isNeeded: undefined, prompt: sign.told } : []
  })
  return [...places.filter(({ order }) => !signs.some(sign => sign === leaves[order])), ...last]
}

/** What the pictures show, if each of the parts has one of its own. */
function thingsAt(parts: Box[], pictures: Leaf[]): string[] | undefined {
  const middleOf = ({ x, y, w, h }: Box) => [x + w / 2, y + h / 2] as const
  const distance = (one: Box, other: Box) => {
    const [[x, y], [otherX, otherY]] = [middleOf(one), middleOf(other)]
    return Math.hypot(x - otherX, y - otherY)
  }
  const nearest = parts.flatMap(part => {
    const [first] = pictures.toSorted((one, other) => distance(one.box, part) - distance(other.box, part))
    return first ?? []
  })
  const isEach = pictures.length === parts.length && new Set(nearest.map(({ told }) => told)).size === parts.length
  return isEach ? nearest.map(({ told }) => told) : undefined
}

/** Each part takes the places that another had before they were put in order. */
function inOrderOf(parts: number[][], places: DesignPlace[]): DesignPlace[] {
  const rest = parts[0]?.map((_, at) => parts.map(part => part[at]).values()) ?? []
  return places.map(place => {
    const at = Math.max(...parts.map(part => part.indexOf(place.order)))
    const next = rest[at]?.next().value
    return places.find(({ order }) => order === next) ?? place
  })
}

/** What stands between them comes after all. */
function partAfterPart(places: DesignPlace[], parts: number[]): DesignPlace[] {
  const first = places.findIndex(({ order }) => parts.includes(order))
  const others = places.slice(first).filter(({ order }) => !parts.includes(order))
  const inOrder = parts.flatMap(order => places.find(place => place.order === order) ?? [])
  return [...places.slice(0, first), ...inOrder, ...others]
}

/**
 * Where all headings come before their texts, what stands between them, as a stamp on the last part, comes after all: so
 * models are told, and fill them.
 */
function partsTogether(places: DesignPlace[], parts: number[]): DesignPlace[] {
  const isPart = ({ order }: DesignPlace) => parts.includes(order)
  const [first, last] = [places.findIndex(isPart), places.findLastIndex(isPart)]
  const within = places.slice(first, last + 1)
  const inOrder = within.filter(isPart)
  if (inOrder.every(({ order }, i) => order === parts[i])) return places
  return [...places.slice(0, first), ...inOrder, ...within.filter(place => !isPart(place)), ...places.slice(last + 1)]
}

const bottomOf = (leaf: Leaf | undefined) => (leaf ? leaf.box.y + leaf.box.h : 0)

/**
 * What belongs together, where all that the slide says, but for one line, stands in several places alike. `beside`: what is
 * drawn there, which shows that single texts are parts.
 */
function partsAmong(
  held: Leaf[],
  beside: Leaf[],
  leaves: Leaf[],
  { cx, cy }: TemplateParts['size'],
): Leaf[][] | undefined {
  // What counts the parts may grow with them.
  const counts = held.filter(({ words }) => /^\d$/.test(words))
  const areCounts = counts.length > 1 && counts.every(({ words }, i) => Number(words) === i + 1)
  const isAlike = (one: Leaf) => (other: Leaf) =>
    (areCounts && counts.includes(one) && counts.includes(other)) ||
    (Math.abs(one.box.w - other.box.w) < 0.02 * cx &&
      Math.abs(one.box.h - other.box.h) < 0.03 * cy &&
      Math.abs(one.size - other.size) < 100)
  if (!held.every(({ kind }) => kind === 'words')) return undefined
  const kinds = withOddOnes(
    held.filter((one, i) => held.findIndex(isAlike(one)) === i).map(one => held.filter(isAlike(one))),
  ).map(kind => held.filter(one => kind.includes(one)))
  const placeOf = ([first]: Leaf[]) => (first ? held.indexOf(first) : -1)
  const rows = inEqualRows(
    kinds.filter(({ length }) => length > 1),
    0.03 * cy,
  ).toSorted((one, other) => placeOf(one) - placeOf(other))
  const [first = [], ...others] = rows
  const isEven =
    others.length > 0
      ? others.every(({ length }) => length === first.length)
      : first.length > 2 && first.every(({ lines }) => lines.includes('\n')) && haveMarks(first, beside, 0.03 * cx)
  if (!isEven || kinds.filter(({ length }) => length === 1).length > 2) return undefined
  const drawn = leaves.filter(({ kind, isPlaced }) => kind === 'drawn' && !isPlaced)
  const places = withTheirStops(rows) ?? withTheirList(rows, drawn, 0.03 * cx)
  if (rows.length > 1 && places.length < 2) return undefined
  return first.map((_, i) => places.flatMap(row => row[i] ?? []))
}

/** Each of several cards may have two texts of one kind below each other, as many as others have one. */
function inEqualRows(kinds: Leaf[][], near: number): Leaf[][] {
  const least = Math.min(...kinds.map(({ length }) => length))
  return kinds.flatMap(kind => {
    const rows: Leaf[][] = []
    for (const leaf of kind) {
      const own = rows.find(([first]) => Math.abs((first?.box.y ?? 0) - leaf.box.y) < near)
      if (own) own.push(leaf)
      else rows.push([leaf])
    }
    return rows.every(({ length }) => length === least) ? rows : [kind]
  })
}

/** One in a row may be wider or narrower than all others, as for a longer number. */
function withOddOnes(kinds: Leaf[][]): Leaf[][] {
  const isBeside = ({ box, size }: Leaf, other: Leaf) =>
    box.y === other.box.y && box.h === other.box.h && size === other.size
  const odd = kinds.flatMap(([one, ...more]) => {
    const row =
      one && more.length === 0 && kinds.find(kind => kind.length > 1 && kind.every(other => isBeside(other, one)))
    return row ? { one, row } : []
  })
  const addedTo = (kind: Leaf[]) => odd.flatMap(({ one, row }) => (row === kind ? one : []))
  // Where several are, their widths say something.
  if (kinds.some(kind => addedTo(kind).length > 1)) return kinds
  return kinds.filter(([one]) => odd.every(other => other.one !== one)).map(kind => [...kind, ...addedTo(kind)])
}

/** Each has a drawing or a picture of one size next to it. */
function haveMarks(texts: Leaf[], drawn: Leaf[], near: number): boolean {
  const isNextTo = ({ box: text }: Leaf, { x, y, w, h }: Box) =>
    Math.max(text.x - x - w, x - text.x - text.w, text.y - y - h, y - text.y - text.h) < near
  return drawn.some(mark => {
    // Some are drawn by hand.
    const alike = drawn.filter(one => isOfOneSize(mark, one, 0.15))
    return alike.length === texts.length && texts.every(text => alike.some(({ box }) => isNextTo(text, box)))
  })
}
