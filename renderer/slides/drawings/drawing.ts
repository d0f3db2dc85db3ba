import type { DrawElement, Size } from '../../../shared/slides/elements'
import type { DeckTheme } from '../../../shared/slides/themes'
import { loadableIn } from '../bridge'
import { isAsWide } from '../layouts/pieces/geometry'
import { css, filling, tag } from '../markup'
import { deckNames } from './deck-names'
import { svgDataUrl, svgSize, withEndedSteps } from './svg'

/** What a model drew, in a box of `w` × `h`: SVG as a picture, HTML in a frame that runs no scripts. */
export function drawingHtml({ kind, code, w, h }: Pick<DrawElement, 'kind' | 'code'> & Size, theme: DeckTheme): string {
  if (kind === 'html') {
    const style = css({ display: 'block', width: w, height: h, border: 0 })
    // Without our origin another process would draw it, at a third of the sharpness.
    return tag('iframe', { sandbox: 'allow-same-origin', srcdoc: framedPage(code, usualRules(theme), theme), style })
  }
  const own = svgSize(code)
  const style = css({ ...filling, 'object-fit': own && isAsWide(own, { w, h }) ? 'cover' : 'contain' })
  return code.trim() && tag('img', { src: svgDataUrl(code, theme), style })
}

const usualRules = ({ text, body }: DeckTheme) => `
  html, body { width: 100%; height: 100% }
  html { font-family: ${body.css}; color: ${text} }`

/** A model's page for a frame, in the stage's language, which chooses among the fonts. */
export function framedPage(html: string, rules: string, theme: DeckTheme): string {
  // Our style comes first, so that the page's own wins.
  const style = `
    :root { ${deckNames(theme)}; -webkit-font-smoothing: antialiased; text-rendering: geometricPrecision }
    html, body { margin: 0; overflow: hidden }
    *, ::before, ::after { box-sizing: border-box; transition: none !important }${rules}`
  // A second `<html>` or `<body>` further on gives its attributes to the first.
  const start = `<!doctype html><html lang="${document.documentElement.lang}"><meta charset="utf-8">`
  return loadableIn(`${start}<style>${style}</style>${withEndedSteps(html)}`)
}

/** What fades or moves in is there, and what would move for ever is as it is without that. */
export function endAnimations(page: Document): void {
  for (const animation of page.getAnimations()) {
    const isEndless = !Number.isFinite(animation.effect?.getComputedTiming().endTime)
    if (isEndless) animation.cancel()
    else animation.finish()
  }
}
