/** What of a page is no text to read: its frame, its controls, and what stands beside the article. */

/** With everything inside them. */
export const hiddenElements = [
  'script, style, noscript, template, svg, canvas, iframe, object, embed, video, audio, map',
  'nav, footer, aside, button, input, select, textarea, dialog, menu',
  ...'navigation banner contentinfo complementary search dialog alertdialog menu menubar toolbar'
    .split(' ')
    .map(role => `[role=${role}]`),
  '[aria-hidden=true], [hidden]',
].join(', ')

const junkNames = new RegExp(
  `(^|[\\s_-])(${[
    'ads?|adv|advert|advertisement|banner|sponsor|sponsored|promo|outbrain|taboola',
    'cookies?|consent|gdpr|popup|modal|login|signup|newsletter|subscribe',
    'share|sharing|social|related|recommend|recommended|comments?|actions?|votes?',
    'breadcrumbs?|footer|sidebar|widget|toolbar|pagination|pager|menu|navbar|nav|masthead',
  ].join('|')})(?=$|[\\s_-])`,
  'i',
)

/** Told by its names. An article is never junk, whatever it is called. */
export function isJunk(element: Element): boolean {
  if (element.matches('article, main')) return false
  return junkNames.test(`${element.id} ${element.getAttribute('class') ?? ''}`)
}

/**
 * Text that fades in while one scrolls is transparent in its place in the flow, and belongs to the page. Transparent
 * things that float above it are menus and hints.
 */
export function isShown(element: Element): boolean {
  const { display, opacity, position } = getComputedStyle(element)
  if (display === 'contents') return true // no box of its own, which would count as not visible
  if (opacity === '0' && /absolute|fixed/.test(position)) return false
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
