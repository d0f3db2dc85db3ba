import type { DrawElement, Size } from '../../../shared/slides/elements'
import type { DeckTheme } from '../../../shared/slides/themes'
import { loadableIn } from '../bridge'
import { isAsWide } from '../layouts/pieces/geometry'
import { css, filling, tag } from '../markup'
import { deckNames } from './deck-names'
import { svgDataUrl, svgSize } from './svg'

/** What a model drew, in a box of `w` × `h`: SVG as a picture, HTML in a frame that runs no scripts. */
export function drawingHtml({ kind, code, w, h }: Pick<DrawElement, 'kind' | 'code'> & Size, theme: DeckTheme): string {
  if (kind === 'html') {
    const style = css({ display: 'block', width: w, height: h, border: 0 })
    // Without our origin another process would draw it, at a third of the sharpness.
    return tag('iframe', { sandbox: 'allow-same-origin', srcdoc: loadableIn(htmlFrameDocument(code, theme)), style })
  }
  const own = svgSize(code)
  const style = css({ ...filling, 'object-fit': own && isAsWide(own, { w, h }) ? 'cover' : 'contain' })
  return code.trim() && tag('img', { src: svgDataUrl(code, theme), style })
}

/** Our style comes first, so that the page's own wins. */
function htmlFrameDocument(html: string, theme: DeckTheme): string {
  const page = css({
    margin: 0,
    width: '100%',
    height: '100%',
    overflow: 'hidden',
  })
  const words = css({
    'font-family': theme.body.css,
    color: theme.text,
    '-webkit-font-smoothing': 'antialiased',
    'text-rendering': 'geometricPrecision',
  })
  const base = `<style>html,body{${page}}html{${words}}:root{${deckNames(theme)}}*,::before,::after{box-sizing:border-box}</style>`
  // A second `<html>` or `<body>` further on gives its attributes to the first.
  return `<!doctype html><html lang="${document.documentElement.lang}"><meta charset="utf-8">${base}${html}`
}
