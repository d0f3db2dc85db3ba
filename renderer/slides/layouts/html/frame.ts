import { slideSize } from '../../../../shared/slides/elements'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { atMost, firstEvent } from '../../../kit/waiting'
import { loadableIn } from '../../bridge'
import { css, placedAt } from '../../markup'
import { marks } from './reading'
import { sanitizeSlideHtml } from './sanitize'

/** The page in a frame of a slide's size, out of sight. No script runs in it, and we may read it. */
export async function mountHtmlFrame(html: string, theme: DeckTheme): Promise<HTMLIFrameElement> {
  const { style, body } = sanitizeSlideHtml(html)
  const sheets = [htmlSlideBaseStyle(theme), style].map(sheet => `<style>${sheet.replace(/<\/style/gi, '')}</style>`)
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-same-origin')
  frame.style.cssText = css({ ...placedAt({ x: -30_000, y: 0, ...slideSize }), border: 0, visibility: 'hidden' })
  // In the stage's language, which chooses among the fonts: words must wrap there as they do here.
  frame.srcdoc = `<!doctype html><html lang="${document.documentElement.lang}"><meta charset="utf-8">${loadableIn(sheets.join('') + body)}`
  const loaded = firstEvent(frame, ['load'])
  document.body.append(frame)
  await atMost(8000, loaded)
  return frame
}

function htmlSlideBaseStyle(theme: DeckTheme): string {
  return `
    html, body { margin: 0; padding: 0; width: 960px; height: 540px; overflow: hidden; background: transparent }
    *, ::before, ::after { box-sizing: border-box }
    body { position: relative; font: 16px/1.45 ${theme.body.css}; color: ${theme.text}; -webkit-font-smoothing: antialiased }
    p, h1, h2, h3, h4, h5, h6, ul, ol, figure, blockquote, dl, dd { margin: 0 }
    ul, ol { padding-left: 1.3em }
    img, svg, video { max-width: none }
    sub, sup { line-height: 0 }
    [${marks.noPseudo}]::before, [${marks.noPseudo}]::after { content: none !important }`
}
