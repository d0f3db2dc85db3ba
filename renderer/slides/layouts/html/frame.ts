import type { Box } from '../../../../shared/slides/elements'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { atMost, firstEvent } from '../../../kit/waiting'
import { loadableIn } from '../../bridge'
import { deckNames } from '../../drawings/deck-names'
import { css, placedAt } from '../../markup'
import { marks } from './reading'

/** The page in a frame of a slide's size, out of sight. No script runs in it, and we may read it. */
export async function mountHtmlFrame(html: string, theme: DeckTheme, page: Box): Promise<HTMLIFrameElement> {
  const { style, body } = sanitizeSlideHtml(html)
  const sheets = [htmlSlideBaseStyle(theme, page), style].map(
    sheet => `<style>${sheet.replace(/<\/style/gi, '')}</style>`,
  )
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-same-origin')
  frame.style.cssText = css({ ...placedAt({ ...page, x: -30_000 }), border: 0, visibility: 'hidden' })
  // In the stage's language, which chooses among the fonts: words must wrap there as they do here.
  frame.srcdoc = `<!doctype html><html lang="${document.documentElement.lang}"><meta charset="utf-8">${loadableIn(sheets.join('') + body)}`
  const loaded = firstEvent(frame, ['load'])
  document.body.append(frame)
  await atMost(8000, loaded)
  return frame
}

function htmlSlideBaseStyle(theme: DeckTheme, { w, h }: Box): string {
  return `
    :root { ${deckNames(theme)} }
    html, body { margin: 0; padding: 0; width: ${w}px; height: ${h}px; overflow: hidden; background: transparent }
    *, ::before, ::after { box-sizing: border-box }
    body { position: relative; font: 16px/1.45 ${theme.body.css}; color: ${theme.text}; accent-color: var(--accent); -webkit-font-smoothing: antialiased; text-rendering: geometricPrecision }
    p, h1, h2, h3, h4, h5, h6, ul, ol, figure, blockquote, dl, dd { margin: 0 }
    ul, ol { padding-left: 1.3em }
    img, svg, video { max-width: none }
    sub, sup { line-height: 0 }
    button, input, select, textarea { font-family: inherit; font-size: inherit }
    :where(button, select, textarea, input:not([type=checkbox], [type=radio], [type=range], [type=color], [type=file])) {
      border: 1px solid #767676; border-radius: 3px }
    [${marks.noPseudo}]::before, [${marks.noPseudo}]::after { content: none !important }`
}

/** Elements that go, while what stood in them stays. */
const unwrapped = 'iframe, frame, frameset, object, embed, link, meta, base, audio, canvas, template, noscript'

const addressAttributes = ['src', 'href', 'xlink:href']
const foreignAddress = /^\s*(https?:|\/\/|javascript:)/i
const foreignUrl = /url\(\s*["']?\s*(?:https?:|\/\/)[^)]*\)/gi

/**
 * A model's page without what would run, or be fetched from elsewhere. The frame's sandbox and the window's content
 * policy forbid both as well; this keeps the page from waiting for them.
 */
function sanitizeSlideHtml(html: string): { style: string; body: string } {
  const page = new DOMParser().parseFromString(`<!doctype html>${html}`, 'text/html')
  const style = [...page.querySelectorAll('style')].map(sheet => sheet.textContent).join('\n')
  for (const element of page.querySelectorAll('style, script')) element.remove()
  for (const element of page.querySelectorAll(unwrapped)) element.replaceWith(...element.childNodes)
  for (const attribute of [...page.querySelectorAll('*')].flatMap(element => [...element.attributes])) {
    const { name, value } = attribute
    if (name.startsWith('on')) attribute.ownerElement?.removeAttributeNode(attribute)
    else if (name === 'style') attribute.value = value.replace(foreignUrl, 'none')
    else if (addressAttributes.includes(name) && foreignAddress.test(value)) attribute.value = ''
  }
  // The address of an imported font has semicolons of its own.
  const ownStyle = style.replace(/@import(?:"[^"]*"|'[^']*'|\([^)]*\)|[^;"'(])*;?/gi, '').replace(foreignUrl, 'none')
  return { style: ownStyle, body: page.body?.outerHTML ?? '' }
}
