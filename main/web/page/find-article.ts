import { hiddenElements, isJunk, shownText } from './elements'

const blocks =
  'p, div, section, article, table, ul, ol, pre, blockquote, h1, h2, h3, h4, h5, h6, li, dl, figure, header, footer, nav, aside, form'
/** Blocks with text written straight into them. */
const plainBlocks = `:is(div, section):not(:has(${blocks}))`
const paragraphs = `p, pre, li, td, blockquote, h2, h3, dd, ${plainBlocks}`

/** Below this nothing on the page is an article. */
const leastScore = 300

/** The elements that hold the page's article, in their order; the whole body where there is none. */
export function findArticle(body: HTMLElement): Element[] {
  const roots = rootsOf(body)
  const heading = headingBefore(roots[0] ?? body, body)
  return heading ? [heading, ...roots] : roots
}

function rootsOf(body: HTMLElement): Element[] {
  const scores = scoreBlocks(body)
  const ranked = [...scores]
    .sort(([, a], [, b]) => b - a)
    .map(([element]) => element)
    .filter(element => !isJunk(element))
  const [first] = ranked
  const top = (first && scores.get(first)) ?? 0
  if (!first || top <= leastScore) return [body.querySelector('article') ?? body.querySelector('main') ?? body]
  const isHeavy = (element: Element, share: number) => (scores.get(element) ?? 0) > top * share
  // A question and its answers, or an article in parts, are blocks of the same weight. They are read together.
  const equals = ranked
    .slice(1, 10)
    .filter(element => isHeavy(element, 0.5) && !element.contains(first) && !first.contains(element))
  const best = commonBlock(first, equals)
  const { parentElement } = best
  if (!parentElement || parentElement === document.documentElement) return [best]
  const belongs = (element: Element) => isHeavy(element, 0.2) || equals.some(equal => element.contains(equal))
  return [...parentElement.children].filter(element => element === best || (belongs(element) && !isJunk(element)))
}

/** Paragraphs speak for the blocks around them: long ones with sentences do, lists of links don't. */
function scoreBlocks(body: HTMLElement): Map<Element, number> {
  const scores = new Map<Element, number>()
  for (const paragraph of body.querySelectorAll(paragraphs)) {
    if (paragraph.closest(hiddenElements)) continue
    const text = shownText(paragraph)
    if (text.length < 25) continue
    const links = [...paragraph.querySelectorAll('a')].reduce((sum, link) => sum + shownText(link).length, 0)
    let score = Math.max(0, text.length - 1.5 * links) + 10 * (text.match(/[,.;，。、；]/g)?.length ?? 0)
    let block = paragraph.matches(plainBlocks) ? paragraph : paragraph.parentElement
    for (let level = 0; level < 3 && block && block !== document.documentElement; level++) {
      if (score > 0) scores.set(block, (scores.get(block) ?? 0) + score)
      score /= 2
      block = block.parentElement
    }
  }
  return scores
}

/** The closest block around an element that also holds most of its equals. */
function commonBlock(element: Element, equals: Element[]): Element {
  let block = equals.length > 0 ? element.parentElement : null
  for (let level = 0; level < 6 && block && block !== document.body && !isJunk(block); level++) {
    const held = equals.filter(equal => block?.contains(equal)).length
    if (held >= Math.ceil(equals.length * 0.6)) return block
    block = block.parentElement
  }
  return element
}

/** Many pages keep the headline outside the article's block. */
function headingBefore(root: Element, body: HTMLElement): Element | null {
  if (root === body || root.matches('h1') || root.querySelector('h1')) return null
  let element: Element | null = root
  for (let level = 0; level < 3 && element && element !== body; level++) {
    let sibling = element.previousElementSibling
    for (let step = 0; step < 3 && sibling; step++) {
      const heading = headingIn(sibling)
      if (heading) return heading
      sibling = sibling.previousElementSibling
    }
    element = element.parentElement
  }
  return null
}

function headingIn(sibling: Element): Element | null {
  if (sibling.matches('h1, h2, h3')) return sibling.closest(hiddenElements) ? null : sibling
  return !isJunk(sibling) && shownText(sibling).length < 300 ? sibling.querySelector('h1') : null
}
