// Words that stand on many slides: the name of the house, what runs along their edges, and their numbers.
import { bareLetters } from '../../../../../shared/basics/values'
import { countedLine } from '../../../../../shared/slides/counted-line'
import type { Box } from '../../../../../shared/slides/elements'
import { namesHouse, namesSpeaker, namesUndertaking } from '../../../../../shared/slides/names'
import type { TemplateParts } from '../../../../../shared/slides/template'
import type { ReadSlide } from './house-pictures'
import type { Leaf } from './leaves'

/** Over the titles, most slides say the same: the chapters of the old talk, or its date. New slides have none of that. */
export function isRunningHead(
  { kind, isTitle, words, box }: Leaf,
  others: Leaf[][],
  { cy }: TemplateParts['size'],
): boolean {
  if (kind !== 'words' || isTitle || box.y + box.h / 2 > 0.12 * cy) return false
  const isSame = (other: Leaf) => other.words === words && other.box.x === box.x && other.box.y === box.y
  return others.filter(leaves => leaves.some(isSame)).length >= Math.max(3, others.length / 2)
}

/**
 * A tab at the page's edge names the part of the old talk that a slide belongs to: on others, the next one stands further
 * along that edge.
 */
export function isTabOfPart(
  { kind, isTitle, words, box }: Leaf,
  others: Leaf[][],
  page: TemplateParts['size'],
): boolean {
  const { cx, cy } = page
  if (kind !== 'words' || isTitle || box.w * box.h > 0.03 * cx * cy) return false
  const isAtEdge = (middle: number) => Math.min(middle, 1 - middle) < 0.08
  const [isAtSide, isAtHead] = [isAtEdge((box.x + box.w / 2) / cx), isAtEdge((box.y + box.h / 2) / cy)]
  const isNext = (other: Leaf) => {
    const [across, down] = [Math.abs(other.box.x - box.x), Math.abs(other.box.y - box.y)]
    const isAlike = Math.abs(other.box.w - box.w) < 1e4 && Math.abs(other.box.h - box.h) < 1e4
    const isAlong = (isAtSide && across < 1e4 && down > 0.8 * box.h) || (isAtHead && down < 1e4 && across > 0.8 * box.w)
    return !!other.words && other.words !== words && isAlike && isAlong
  }
  return others.filter(leaves => leaves.filter(isNext).length === 1).length >= 3
}

/** A little drawing shows how far the old talk had come: on other slides, the next of its shapes has the colour. */
export function isSignOfPart({ kind, groups }: Leaf, leaves: Leaf[], others: Leaf[][]): boolean {
  const [group] = groups
  if (kind !== 'drawn' || !group) return false
  const isSame = (one: Box) => (['x', 'y', 'w', 'h'] as const).every(side => Math.abs(one[side] - group[side]) < 1e4)
  const paintsIn = (all: Leaf[]) => all.filter(one => one.groups.some(isSame)).map(({ paint }) => paint)
  const own = paintsIn(leaves)
  const isOther = (paints: string[]) =>
    paints.join() !== own.join() && paints.toSorted().join() === own.toSorted().join()
  return own.length > 2 && others.filter(all => isOther(paintsIn(all))).length >= 2
}

/**
 * Typed by hand or not, it grows with the slides: as high as it stands, another has as many more as it comes later. Where
 * a picture fills one side of the page, it stands further in.
 */
export function isPageNumber({ words, box, isCounted }: Leaf, slide: number, read: ReadSlide[]): boolean {
  const isCount = (text: string) => /^\d{1,3}$/.test(text)
  const isNear = (other: Box) => Math.abs(other.w - box.w) < 4e4 && Math.abs(other.y - box.y) < 4e4
  // Some were typed over the one that counts by itself.
  const numberIn = (one: Leaf, i: number) => (one.isCounted ? i + 1 : isCount(one.words) ? Number(one.words) : NaN)
  const isLater = ({ leaves }: ReadSlide, i: number) =>
    i !== slide && leaves.some(one => isNear(one.box) && numberIn(one, i) - i === Number(words) - slide)
  return isCounted || (isCount(words) && read.filter(isLater).length >= 2)
}

/** In Chinese, too, where the number may be a word. */
const saidBeside = (words: string) =>
  countedLine(words.replace(/(?<=[\s|·•–—])[一二三四五六七八九十]{1,3}$/, '1'))?.said

/** Elsewhere, the same stands with another number. In the middle of a page, it may be a price. */
export function isCountedLine({ words, box }: Leaf, others: Leaf[][]): boolean {
  const said = saidBeside(words)
  const isAlike = (other: Leaf) => other.words !== words && saidBeside(other.words) === said && other.box.y === box.y
  return !!said && others.filter(leaves => leaves.some(isAlike)).length >= 2
}

export function isOftenAtFoot(leaf: Leaf, others: Leaf[][], { cy }: TemplateParts['size']): boolean {
  if (!leaf.words || leaf.box.y + leaf.box.h / 2 < 0.88 * cy) return false
  const isSame = ({ words, box }: Leaf) => words === leaf.words && Math.abs(box.y - leaf.box.y) < 1e5
  return others.filter(leaves => leaves.some(isSame)).length >= 2
}

export function isInMargin({ box }: Leaf, { cy }: TemplateParts['size']): boolean {
  const middle = (box.y + box.h / 2) / cy
  return middle < 0.12 || middle > 0.88
}

/** Of a house: what stands behind "@" or "www.". */
const address = /(?<=@|www\.)[\p{L}\p{N}.-]+/gu

/**
 * The company's name stands in one place in the margin of many slides, and stays wherever it is. Any other line that
 * returns may be about the old talk, or name who gave it.
 */
export function houseWords(slides: Leaf[][], size: TemplateParts['size']): Set<string> {
  const { cy } = size
  const counts = new Map<string, number>()
  for (const leaf of slides.flat()) {
    const { words, box } = leaf
    const place = JSON.stringify([words, Math.round(box.x / 1e5), Math.round(box.y / 1e5)])
    if (words && isInMargin(leaf, size)) counts.set(place, (counts.get(place) ?? 0) + 1)
  }
  const often = [...counts].flatMap(([place, count]): string[] => (count >= 3 ? [JSON.parse(place)[0]] : []))
  const title = slides[0]?.toSorted((one, other) => other.size - one.size).find(({ kind }) => kind === 'words')?.words
  const isOfTalk = (words: string) => !!title && (words.includes(title) || title.includes(words))
  const onCover = slides[0]?.flatMap(({ words, box }) => (box.y > 0.2 * cy && box.y < 0.85 * cy ? words : [])) ?? []
  // With more words than that, it may name the old talk, too.
  const addresses = slides.flat().flatMap(({ words }) => words.toLowerCase().match(address) ?? [])
  const isAddress = (words: string) => {
    const name = bareLetters(words)
    return name.length > 3 && addresses.some(one => one.replace(/[.-]/g, '').startsWith(name))
  }
  const isOfHouse = (words: string) =>
    (namesHouse(words) || isAddress(words)) && !namesUndertaking(words) && !namesSpeaker(words, onCover)
  return new Set(often.filter(words => isOfHouse(words) && !isOfTalk(words)))
}
