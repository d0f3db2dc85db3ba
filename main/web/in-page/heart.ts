import { hiddenElements, isJunk, shownText } from './elements'
import type { Teasers } from './teasers'

const blocks =
  'p, div, section, article, table, ul, ol, pre, blockquote, h1, h2, h3, h4, h5, h6, li, dl, figure, header, footer, nav, aside, form'
/** Blocks with text written straight into them. */
const plainBlocks = `:is(div, section):not(:has(${blocks}))`
const paragraphs = `p, pre, li, td, blockquote, h2, h3, dd, ${plainBlocks}`

/** Below this nothing on the page is an article. */
const leastScore = 300
/** Not nothing: a front page has only teasers. */
const shareOfTeasers = 0.15

/** The block with the most prose in it: the article, or its largest piece. */
export function findHeart(body: HTMLElement, teasers: Teasers): Element | null {
  const ranked = [...scoreBlocks(body, teasers)].sort(([, a], [, b]) => b - a)
  const [heart = null, score = 0] = ranked.find(([element]) => !isJunk(element)) ?? []
  return score > leastScore ? heart : null
}

/** Paragraphs speak for the blocks around them: long ones with sentences do, lists of links don't. */
function scoreBlocks(body: HTMLElement, teasers: Teasers): Map<Element, number> {
  const scores = new Map<Element, number>()
  for (const paragraph of body.querySelectorAll(paragraphs)) {
    if (paragraph.closest(hiddenElements)) continue
    const text = shownText(paragraph)
    if (text.length < 25) continue
    const links = [...paragraph.querySelectorAll('a')].reduce((sum, link) => sum + shownText(link).length, 0)
    let score = Math.max(0, text.length - 1.5 * links) + 10 * (text.match(/[,.;，。、；]/g)?.length ?? 0)
    if (teasers.areAround(paragraph)) score *= shareOfTeasers
    let block = paragraph.matches(plainBlocks) ? paragraph : paragraph.parentElement
    for (let level = 0; level < 3 && block && block !== document.documentElement; level++) {
      if (score > 0) scores.set(block, (scores.get(block) ?? 0) + score)
      score /= 2
      block = block.parentElement
    }
  }
  return scores
}
