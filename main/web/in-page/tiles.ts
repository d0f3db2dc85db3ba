import { headings, leadsAway, lineOf, linkOfHeading, patternOf } from './elements'

/** A teaser leads to another page of the site; a picture has a caption. */
type Tile = 'teaser' | 'picture'

const fewestTiles = 3
const longestTile = 700
/** Levels between a tile and its text. */
const deepestText = 5

/** Finds the repeated little boxes of galleries and lists of teasers. Together they may hold more text than the article. */
export class Tiles {
  /** By their parents, each of which is looked through once. */
  private readonly found = new Map<Element, Map<Element, Tile>>()

  kindOf(element: Element): Tile | undefined {
    const parent = element.parentElement
    if (!parent || parent.childElementCount < fewestTiles) return undefined
    const tiles = this.found.get(parent) ?? tilesIn(parent)
    this.found.set(parent, tiles)
    return tiles.get(element)
  }

  /** The kind of the tile that an element stands in. */
  around(element: Element | null, levels = deepestText): Tile | undefined {
    if (!element || levels < 0) return undefined
    return this.kindOf(element) ?? this.around(element.parentElement, levels - 1)
  }
}

function tilesIn(parent: Element): Map<Element, Tile> {
  const boxes = [...parent.children].flatMap(box => {
    const kind = box.matches('div, li, article, section, figure, a') && looksOf(box)
    return kind ? [[box, kind] as const] : []
  })
  const counts = new Map<string, number>()
  for (const [box] of boxes) counts.set(patternOf(box), (counts.get(patternOf(box)) ?? 0) + 1)
  return new Map(boxes.filter(([box]) => (counts.get(patternOf(box)) ?? 0) >= fewestTiles))
}

function looksOf(box: Element): Tile | null {
  if (!box.querySelector(`img, ${headings}`) || lineOf(box).length > longestTile) return null
  const heading = box.querySelector(headings)
  if (heading && linkOfHeading(heading)?.host === location.host) return 'teaser'
  const picture = box.querySelector('img')
  if (!picture) return null
  const link = picture.closest('a')
  const isEnlarged = /\.(jpe?g|png|webp|gif|svg)$/i.test(link?.pathname ?? '')
  return leadsAway(link) && link?.host === location.host && !isEnlarged ? 'teaser' : 'picture'
}
