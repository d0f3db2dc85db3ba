import type { Box } from '../../../../shared/slides/elements'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { atMost, firstEvent } from '../../../kit/waiting'
import { framedPage } from '../../drawings/drawing'
import { css, placedAt } from '../../markup'
import { marks } from './reading'

/** The page in a frame of a slide's size, out of sight. No script runs in it, and we may read it. */
export async function mountHtmlFrame(html: string, theme: DeckTheme, page: Box): Promise<HTMLIFrameElement> {
  const frame = document.createElement('iframe')
  frame.setAttribute('sandbox', 'allow-same-origin')
  frame.style.cssText = css({ ...placedAt({ ...page, x: -30_000 }), border: 0, visibility: 'hidden' })
  frame.srcdoc = framedPage(sanitized(html), rulesOfSlide(theme, page), theme)
  const loaded = firstEvent(frame, ['load'])
  document.body.append(frame)
  await atMost(8000, loaded)
  return frame
}

function rulesOfSlide({ text, body }: DeckTheme, { w, h }: Box): string {
  return `
    html, body { width: ${w}px; height: ${h}px }
    body { position: relative; font: 16px/1.45 ${body.css}; color: ${text}; accent-color: var(--accent) }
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
function sanitized(html: string): string {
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
  return `<style>${ownStyle.replace(/<\/style/gi, '')}</style>${page.body.outerHTML}`
}
