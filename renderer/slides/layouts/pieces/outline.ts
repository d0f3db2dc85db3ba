import type { SlideElement, TextElement, TextPlace } from '../../../../shared/slides/elements'
import { titleTypes } from '../../../../shared/slides/own-layouts'
import { runsText } from '../../../../shared/slides/paragraphs'

/** Names of elements that may be a slide's title, the likeliest first. */
const titles = ['Title', 'Statement', 'Quote']
const bodies = ['Content', 'Column', 'Notes', 'References']
/** Many of them stand on a slide, among other things. */
const smallBodies = ['Points', 'Item']

/** Has a slide's title, subtitle and body fill the places of its layout: all other words are in no outline. */
export function inOutline(els: SlideElement[], places: TextPlace[]): SlideElement[] {
  const texts = els.filter(element => element.t === 'text').filter(text => !text.tpl && saysSomething(text))
  const named = (...names: string[]) => texts.filter(({ name = '' }) => names.includes(name))
  const [title = largest(texts)] = titles.flatMap(name => named(name))
  const [subtitle] = named('Subtitle')
  const points = named(...bodies, ...smallBodies).filter(text => text !== title)

  const ofType = (types: (string | undefined)[]) => places.filter(({ type }) => types.includes(type))
  const contents = ofType(['body', 'obj', undefined])
  const filled = new Map<SlideElement, TextPlace | undefined>()
  if (subtitle) filled.set(subtitle, ofType(['subTitle'])[0] ?? contents[0])
  if (title) filled.set(title, ofType(titleTypes)[0] ?? { type: 'title' })
  const isLikeLayout = points.length <= contents.length && !points.some(({ name = '' }) => smallBodies.includes(name))
  const chosen = isLikeLayout ? contents : []
  // A slide may have places that its layout lacks.
  for (const [i, text] of points.entries()) filled.set(text, chosen[i] ?? { type: 'body', idx: String(firstFree + i) })
  return els.map(element => (filled.get(element) ? { ...element, fills: filled.get(element) } : element))
}

/** Far above those that layouts use. */
const firstFree = 9000

const saysSomething = ({ paras }: TextElement) => paras.some(({ runs }) => /[\p{L}\p{N}]/u.test(runsText(runs)))

/** On a page that the model has drawn itself, the heading is what stands out, unless that is a number. */
function largest(texts: TextElement[]): TextElement | undefined {
  const hasWords = ({ paras }: TextElement) => paras.some(({ runs }) => /\p{L}{2}/u.test(runsText(runs)))
  const likely = texts.filter(text => text.size >= 18 && text.paras.length <= 2 && hasWords(text))
  return likely.sort((one, other) => other.size - one.size || one.y - other.y)[0]
}
