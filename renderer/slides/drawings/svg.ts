import type { Size } from '../../../shared/slides/elements'
import type { FontTriple } from '../../../shared/slides/fonts'
import type { DeckTheme } from '../../../shared/slides/themes'
import { resolveCssFont } from '../layouts/values/css-font'
import { deckNames } from './deck-names'

const svgStart = /<svg[\s>]/i

/** The size of a drawing by its view box, else by its width and height. */
export function svgSize(svg: string): Size | null {
  const opening = /<svg\s[^>]*>/i.exec(svg)?.[0] ?? '' // markers and symbols further on have view boxes too
  const attribute = (name: string) => new RegExp(`\\s${name}\\s*=\\s*["']?([^"'>]*)`, 'i').exec(opening)?.[1] ?? ''
  const sized = (w = 0, h = 0) => (w > 0 && h > 0 ? { w, h } : null)
  const [, , w, h] = attribute('viewBox')
    .trim()
    .split(/[\s,]+/)
    .map(Number)
  return sized(w, h) ?? sized(Number.parseFloat(attribute('width')), Number.parseFloat(attribute('height')))
}

/** A model's SVG as the source of a picture, in which it can neither run scripts nor fetch anything. */
export function svgDataUrl(text: string, theme: DeckTheme): string {
  const svg = withStandIns(repairSvg(withEndedSteps(text.slice(Math.max(0, text.search(svgStart))).trim())), theme)
  // Nobody can end the animations of a picture, so they end as they begin.
  const ended = '*{animation-delay:0s!important;animation-duration:0s!important}'
  const style = `<style>svg{${deckNames(theme)};font-family:var(--body-font)}${ended}</style>`
  const whole = svg.replace(/^<svg([^>]*?)(\/?)>/, (_, attributes: string, empty: string) => {
    const namespace = /\sxmlns\s*=/.test(attributes) ? '' : ' xmlns="http://www.w3.org/2000/svg"'
    // A picture is a page of its own, and the language chooses among the fonts.
    const language = /\slang\s*=/.test(attributes) ? '' : ` lang="${document.documentElement.lang}"`
    return `<svg${namespace}${language}${attributes}>${style}${empty && '</svg>'}`
  })
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(whole.replace(/\p{Surrogate}/gu, ''))}`
}

/** What SVG's own elements fade or move in is there at once, and what they would move for ever is as it is without that. */
export function withEndedSteps(markup: string): string {
  return markup.replace(/<(?:animate\w*|set)\b[^>]*/gi, step => {
    const isEndless = /\srepeat(?:Count|Dur)\s*=\s*["']indefinite/i.test(step)
    const begun = step
      .replace(/\sbegin\s*=\s*("[^"]*"|'[^']*')/i, '')
      .replace(/(\sdur\s*=\s*["'])[\d.:]+\w*/i, '$1.001s')
    return isEndless ? begun.replace(/^<\w+/, '$& begin="indefinite"') : begun
  })
}

/** Where this computer lacks a typeface that the drawing names, one like it takes its place. */
function withStandIns(svg: string, theme: DeckTheme): string {
  if (!svg.includes('font-family')) return svg
  const drawing = new DOMParser().parseFromString(svg, 'image/svg+xml').documentElement
  const cache = new Map<string, FontTriple>()
  const facesFor = (families: string) =>
    /\(|^\s*inherit/.test(families) ? families : resolveCssFont(families, theme.body, cache).css
  const inRules = (rules: string) =>
    rules.replace(/(font-family\s*:)([^;}]+)/g, (_, name: string, families: string) => name + facesFor(families))
  // By habit, many name one for the whole drawing, which has that of its slide unless it is one of the deck's.
  const whole = drawing.getAttribute('font-family') ?? ''
  const isOfDeck = [theme.head, theme.body].some(({ latin }) => whole.replace(/^\W+/, '').startsWith(latin))
  if (isOfDeck) drawing.setAttribute('style', `font-family:${whole};${drawing.getAttribute('style') ?? ''}`)
  for (const one of drawing.querySelectorAll('[font-family]'))
    one.setAttribute('font-family', facesFor(one.getAttribute('font-family') ?? ''))
  const styled = [...drawing.querySelectorAll('[style]'), ...(drawing.hasAttribute('style') ? [drawing] : [])]
  for (const one of styled) one.setAttribute('style', inRules(one.getAttribute('style') ?? ''))
  for (const one of drawing.querySelectorAll('style')) one.textContent = inRules(one.textContent)
  return new XMLSerializer().serializeToString(drawing)
}

/** Models write SVG as loosely as it may stand in HTML; a picture has to be XML. */
function repairSvg(text: string): string {
  const asXml = new DOMParser().parseFromString(text, 'image/svg+xml')
  if (asXml.documentElement.nodeName === 'svg' && !asXml.querySelector('parsererror')) return text
  const svg = new DOMParser().parseFromString(text, 'text/html').querySelector('svg')
  return svg ? new XMLSerializer().serializeToString(svg) : text
}
