import type { Size } from '../../../shared/slides/elements'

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
export function svgDataUrl(text: string, fonts: string): string {
  const svg = repairSvg(text.slice(Math.max(0, text.search(svgStart))).trim())
  const style = `<style>svg{font-family:${fonts.replace(/[<>&]/g, '')}}</style>`
  const whole = svg.replace(/^<svg([^>]*?)(\/?)>/, (_, attributes: string, empty: string) => {
    const namespace = /\sxmlns\s*=/.test(attributes) ? '' : ' xmlns="http://www.w3.org/2000/svg"'
    // A picture is a page of its own, and the language chooses among the fonts.
    const language = /\slang\s*=/.test(attributes) ? '' : ` lang="${document.documentElement.lang}"`
    return `<svg${namespace}${language}${attributes}>${style}${empty && '</svg>'}`
  })
  return `data:image/svg+xml;charset=utf-8,${encodeURIComponent(whole.replace(/\p{Surrogate}/gu, ''))}`
}

/** Models write SVG as loosely as it may stand in HTML; a picture has to be XML. */
export function repairSvg(text: string): string {
  const asXml = new DOMParser().parseFromString(text, 'image/svg+xml')
  if (asXml.documentElement.nodeName === 'svg' && !asXml.querySelector('parsererror')) return text
  const svg = new DOMParser().parseFromString(text, 'text/html').querySelector('svg')
  return svg ? new XMLSerializer().serializeToString(svg) : text
}
