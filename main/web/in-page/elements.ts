/** What of a page is no text to read: its frame, its controls, and what stands beside the article. */

/** With everything inside them. */
export const hiddenElements = [
  'script, style, noscript, template, svg, canvas, iframe, object, embed, video, audio, map',
  'nav, footer, aside:not([role=note], [role^=doc-], .footnote-list), button, input, select, textarea, dialog, menu',
  ...'navigation banner contentinfo complementary search dialog alertdialog menu menubar toolbar'
    .split(' ')
    .map(role => `[role=${role}]`),
  '[aria-hidden=true], [hidden]',
].join(', ')

const junkNames = new RegExp(
  `(^|[\\s_-])(${[
    'ads?|adv|advert|advertisement|banner|sponsor|sponsored|promo|outbrain|taboola',
    'cookies?|consent|gdpr|popup|modal|login|signup|newsletter|subscribe',
    'share|sharing|social|related|recommend|recommended|comments?|actions?|votes?|author-(box|bio)',
    'breadcrumbs?|footer|sidebar|widget|toolbar|pagination|pager|menu|navbar|nav|masthead',
  ].join('|')})(?=$|[\\s_-])`,
  'i',
)

export const headings = 'h1, h2, h3, h4, h5, h6'

export function isSkipped(node: Node): boolean {
  if (!(node instanceof Element)) return !(node instanceof Text)
  return node.matches(hiddenElements) || isJunk(node) || !isShown(node)
}

/** Told by its names. An article is never junk, whatever it is called, and neither is a comment in a piece of code. */
export function isJunk(element: Element): boolean {
  const isNamed =
    junkNames.test(element.getAttribute('class') ?? '') ||
    (junkNames.test(element.id) && !isNamedAfterItsWords(element))
  return isNamed && !element.matches('article, main') && !getComputedStyle(element).fontFamily.includes('monospace')
}

/**
 * Manuals make ids from headings, so that links can lead there: a chapter on sharing is no row of buttons. But the
 * comments under a post are headed "Comments" too, so a short id counts only among others of its kind.
 */
function isNamedAfterItsWords(element: Element): boolean {
  if (element.matches(`${headings}, dt, a:not([href])`)) return true
  if (!hasIdFromHeading(element)) return false
  if (wordsIn(element.id).length > 2) return true
  const { parentElement: parent } = element
  const others = parent ? [parent, ...parent.children] : []
  return others.some(other => areAlike(other, element) && !junkNames.test(other.id) && hasIdFromHeading(other))
}

/** Some makers put a letter or a number before the words, or behind them. */
function hasIdFromHeading(element: Element): boolean {
  const words = wordsIn(element.id).filter(word => word.length > 1)
  const heading = element.querySelector(headings)?.textContent?.toLowerCase() ?? ''
  return words.length > 0 && words.every(word => heading.includes(word))
}

const wordsIn = (id: string) => id.toLowerCase().match(/\p{L}+/gu) ?? []

/** The same text for all elements of one kind. Further classes mostly tell the state of each. */
const patternOf = (element: Element) => `${element.localName}.${element.classList[0] ?? ''}`

export const areAlike = (one: Element, other: Element) => patternOf(one) === patternOf(other)

/**
 * Text that fades in while one scrolls is transparent in its place in the flow, and belongs to the page. Things that
 * float above it, transparent or folded away, are menus and hints.
 */
function isShown(element: Element): boolean {
  const { display, opacity, position } = getComputedStyle(element)
  if (display === 'contents') return true // no box of its own, which would count as not visible
  if (/absolute|fixed/.test(position) && (opacity === '0' || element.matches('details > *'))) return false
  return element.checkVisibility({ visibilityProperty: true })
}

/** As the user sees it, line by line. What is not drawn has none. */
export function drawnText(element: Element): string {
  if (!(element instanceof HTMLElement) || !element.checkVisibility()) return ''
  // biome-ignore lint/performance/useDomNodeTextContent: the other one also holds what nobody sees
  return element.innerText
}

export const shownText = (element: Element) => drawnText(element).trim()

export const lineOf = (element: Element) => shownText(element).replace(/\s+/g, ' ')

/** To another page, not to a place on this one. */
export function leadsAway(link: Element | null): boolean {
  if (!(link instanceof HTMLAnchorElement) || !link.href) return false
  return link.href.split('#', 1)[0] !== location.href.split('#', 1)[0]
}

/** The link that a heading stands in or consists of, when it leads to another page. */
export function linkOfHeading(heading: Element): HTMLAnchorElement | null {
  const link = heading.closest('a') ?? heading.querySelector('a')
  return link && leadsAway(link) && lineOf(link).length >= lineOf(heading).length * 0.8 ? link : null
}
