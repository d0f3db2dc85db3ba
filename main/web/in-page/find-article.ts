import { oneLine } from '../../../shared/basics/values'
import { areAlike, headings, isSkipped, leadsAway, lineOf, linkOfHeading } from './elements'
import { findHeart } from './heart'
import { Teasers } from './teasers'

/** Where a page's text stands. */
export interface Article {
  root: Element
  /** What is inside the root and no part of the text. */
  leavesOut(node: Node): boolean
}

/**
 * Pages cut their text into blocks in every way, and wrap each as they please. So the article grows from its heart, up
 * the page and down, for as long as what it gains in prose outweighs the lists of links that it has to take along.
 */
export function findArticle(body: HTMLElement): Article {
  const teasers = new Teasers()
  const heart = findHeart(body, teasers) ?? body.querySelector('article')
  if (!heart) return { root: body.querySelector('main') ?? body, leavesOut: isSkipped }
  const growth = new Growth(heart, teasers)
  const taken = new Set([...growth.towards('previousSibling'), ...growth.towards('nextSibling')])
  const path = growth.path
  const parents = new Set<Node | null>([...taken].map(node => node.parentNode))
  const root = path.findLast(element => parents.has(element)) ?? heart
  const onPath = new Set<Node | null>(path)
  return {
    root,
    leavesOut(node) {
      if (onPath.has(node)) return false // "has-sidebar" is a common name for what is around an article
      const isNeighbour = node.parentNode !== heart && onPath.has(node.parentNode)
      return isNeighbour ? !taken.has(node) : isSkipped(node)
    },
  }
}

// All weights are in letters of prose.
/** For a letter in a link or a teaser. */
const linkWeight = -0.5
/** Above the text, a line or two in a box of their own are mostly a credit, a date or a motto. Below, they may answer. */
const priceOfBox = 150
/** What a headline is worth, beside a share of the heart: tables of contents often stand between them. */
const headlineWeight = 600
/** Of the heart's weight: less than this is not worth looking beside its column. */
const heavyShare = 0.2

class Growth {
  /** From the heart outwards, as far as the article can reach. */
  readonly path: Element[] = []
  private readonly heavy: number

  constructor(
    private readonly heart: Element,
    private readonly teasers: Teasers,
  ) {
    this.heavy = Math.max(0, this.weigh(heart)) * heavyShare
    for (let element: Element | null = heart; element; element = element.parentElement) {
      this.path.push(element)
      if (element.matches('main, [role=main], body')) break
    }
  }

  /** The neighbours on one side that belong to the article, nearest first. */
  towards(side: 'previousSibling' | 'nextSibling'): Node[] {
    const passed: Node[] = []
    const isAbove = side === 'previousSibling'
    let wantsHeadline = isAbove && ![...this.heart.querySelectorAll('h1')].some(isInTitle)
    let [sum, best, count] = [0, 0, 0]
    for (const inner of this.path.slice(0, -1)) {
      for (let node = inner[side]; node; node = node[side]) {
        if (isSkipped(node) || !node.textContent?.trim()) {
          if (node instanceof Text) passed.push(node) // the blank between two words
          continue
        }
        const weight = this.weigh(node)
        if (weight < this.heavy && this.standsBeside(node, inner)) continue
        passed.push(node)
        if (wantsHeadline && holdsHeadline(node)) {
          wantsHeadline = false
          sum += Math.max(0, weight) + headlineWeight + this.heavy
        } else if (isFellowPart(node, inner, weight)) sum = best + Math.max(1, weight)
        else sum += weight - (isAbove && isBox(node) ? priceOfBox : 0)
        if (sum > best) [best, count] = [sum, passed.length]
      }
    }
    return passed.slice(0, count)
  }

  private weigh(node: Node, inLink = false): number {
    if (node instanceof Text) return oneLine(node.data).length * (inLink ? linkWeight : 1)
    if (!(node instanceof Element)) return 0
    const isLink = inLink || leadsAway(node) || this.teasers.has(node)
    let sum = 0
    for (const child of node.childNodes) if (!isSkipped(child)) sum += this.weigh(child, isLink)
    return sum
  }

  /** In another column of the page. The columns of a list are equally wide. */
  private standsBeside(node: Node, inner: Element): boolean {
    if (!isBox(node)) return false
    const [own, other] = [this.heart.getBoundingClientRect(), node.getBoundingClientRect()]
    if (other.width === 0 || other.width === inner.getBoundingClientRect().width) return false
    return other.right <= own.left || other.left >= own.right
  }
}

/** As against the paragraphs, lists and headings that a text is made of. */
function isBox(node: Node): node is Element {
  return node instanceof Element && node.matches('div, section, header, table, tr, td, center, form')
}

/**
 * One more post, entry or chapter: even one that has nothing but links, as "See also" has. Where only one of two headings
 * leads away, a teaser stands beside the text.
 */
function isFellowPart(node: Node, inner: Element, weight: number): boolean {
  if (!(node instanceof Element) || !areAlike(node, inner)) return false
  if (inner.className === '' && !inner.matches('section, article')) return false
  const [one, other] = [node, inner].map(part => part.querySelector(headings))
  return one && other ? !linkOfHeading(one) === !linkOfHeading(other) : weight > 0
}

/** Not the name of the site, which leads to its start. */
function holdsHeadline(node: Node): boolean {
  if (!(node instanceof Element)) return false
  return [node, ...node.querySelectorAll('h1, h2, h3')]
    .filter(heading => heading.matches('h1, h2, h3') && lineOf(heading) && !linkOfHeading(heading))
    .some(heading => heading.matches('h1') || isInTitle(heading))
}

function isInTitle(heading: Element): boolean {
  const [title = '', words = ''] = [document.title, lineOf(heading)].map(text => text.replace(/[^\p{L}\p{N}]/gu, ''))
  return words !== '' && title.includes(words)
}
