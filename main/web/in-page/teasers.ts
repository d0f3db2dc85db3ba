import { headings, leadsAway, lineOf, linkOfHeading } from './elements'

const longestTeaser = 700
/** In pixels of height. Pictures are not loaded here: one that is given no size is as high as a line of text. */
const largestPortrait = 150
/** A title is longer. */
const longestName = 20

/** Finds the little boxes that lead to other pages of the site. Together they may hold more text than the article. */
export class Teasers {
  private readonly known = new Map<Element, boolean>()

  has(element: Element): boolean {
    const known = this.known.get(element) ?? isTeaser(element)
    this.known.set(element, known)
    return known
  }

  areAround(element: Element | null): boolean {
    return element !== null && (this.has(element) || this.areAround(element.parentElement))
  }
}

function isTeaser(box: Element): boolean {
  if (!box.matches('div, li, article, section, figure, a')) return false
  const heading = box.querySelector(headings)
  const link = (heading && linkOfHeading(heading)) ?? linkOfPreview(box)
  return link?.host === location.host && lineOf(box).length <= longestTeaser
}

/** The link of a picture that shows where it leads. A small one beside a name shows who speaks. */
function linkOfPreview(box: Element): HTMLAnchorElement | null {
  const picture = box.querySelector('img')
  const link = picture?.closest('a')
  if (!picture || !link || !leadsAway(link) || /\.(jpe?g|png|webp|gif|svg)$/i.test(link.pathname)) return null
  const same = [...box.querySelectorAll('a')].filter(({ href }) => href === link.href)
  const isPortrait = picture.height <= largestPortrait && same.every(one => lineOf(one).length <= longestName)
  return isPortrait ? null : link
}
