import { translate } from '../../../shared/texts/translate'
import { ipcClient } from '../../state'
import { escapeHtml } from '../texts/escape-html'
import type { Artifact } from './artifact'
import diagramStyle from './diagram-page.css?raw'
import diagramScript from './diagram-page.js?raw'
import { pressWord } from './keep-focus'
import pageFocus from './page-focus.js?raw'
import pageStorage from './page-storage.js?raw'
import { withQuotedLabels, withWholeNames } from './quoted-labels'

/** The artifact as a page of its own. */
export function artifactPageHtml({ kind, code }: Pick<Artifact, 'kind' | 'code'>, dark: boolean): string {
  if (kind === 'mermaid') return diagramPage(code, dark)
  if (kind === 'svg') {
    const style = `html,body{height:100%;margin:0}body{display:grid;place-items:center;background:${dark ? '#1f1e1d' : '#faf9f5'}}svg{max-width:100%;max-height:100%;height:auto}`
    return page(`<style>${style}</style>`, code)
  }
  // Opened from a file, a page has to name its letters at its very beginning.
  const start = `<meta charset="utf-8"><script>${pageStorage}</script>`
  if (!/<html[\s>]/i.test(code)) return page(start, code)
  return code.replace(/<head[\s>]/i.test(code) ? /<head(?:\s[^>]*)?>/i : /<html(?:\s[^>]*)?>/i, tag => tag + start)
}

/** The page as it is shown beside the chat. Our script comes before anything that the page may run. */
export function guardedPage(html: string): string {
  // Strict, or functions of the page could learn which of ours called them, and call that one.
  const ours = pageFocus.replace('%word%', pressWord).replace('%window%', location.origin)
  const script = `<script>'use strict'\n${ours}</script>`
  const type = /<!doctype/i.test(html) ? '<!doctype html>' : ''
  return html.replace(/^\s*(?:<!doctype[^>]*>)?/i, given => (given.trim() || type) + script)
}

function page(head: string, body: string): string {
  const meta = '<meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1">'
  return `<!doctype html><html><head>${meta}${head}</head><body>${body}</body></html>`
}

function diagramPage(written: string, dark: boolean): string {
  const code = withWholeNames(written)
  const secondTry = withQuotedLabels(code)
  const settings = JSON.stringify({ dark, secondTry, syntaxError: translate('图表语法有误：') }).replaceAll(
    '<',
    '\\u003c',
  )
  const button = (id: string, text: string, tip: string) =>
    `<button id="${id}" title="${escapeHtml(translate(tip))}">${text}</button>`
  const bar = button('out', '−', '缩小') + button('fit', '100%', '适应窗口') + button('in', '+', '放大')
  const renderer = ipcClient.loadable('zivel-preview://assets/mermaid.min.js')
  return page(
    `<style>${diagramStyle}</style>`,
    `<div id="wrap" class="${dark ? 'dark' : ''}"><div id="stage"><pre class="mermaid">${escapeHtml(code)}</pre></div></div>
<div id="bar">${bar}</div>
<script src="${escapeHtml(renderer)}"></script>
<script>const settings = ${settings}</script>
<script>${diagramScript}</script>`,
  )
}
