import { translate } from '../../../shared/texts/translate'
import { escapeHtml } from '../texts/escape-html'
import { highlightCode, highlighter } from './highlight'
import { codeLanguageLabel } from './languages'

/** A code block inside a list or a quotation, where only markup can stand. */
export function nestedCodeBlockHtml(code: string, languageWord: string): string {
  const label = escapeHtml(codeLanguageLabel(languageWord))
  const button = `<button class="code-btn" type="button" data-copy><span>${translate('复制')}</span></button>`
  const body = `<pre tabindex="0"><code class="hljs" data-lang="${escapeHtml(languageWord)}">${highlightCode(code, languageWord)}</code></pre>`
  return `<div class="code-block nested"><div class="code-head"><span class="code-lang">${label}</span>${button}</div>${body}</div>`
}

/** Colours what was written before the highlighter had come. */
export function colourLater(root: ParentNode): void {
  if (highlighter.current) return
  const blocks = root.querySelectorAll<HTMLElement>('code[data-lang]')
  if (blocks.length === 0) return
  highlighter.ready.then(
    () => {
      for (const code of blocks) code.innerHTML = highlightCode(code.textContent ?? '', code.dataset.lang ?? '')
    },
    () => {}, // stays plain
  )
}
