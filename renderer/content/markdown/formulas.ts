import type katex from 'katex'
import { LateLibrary } from '../../kit/late-library'
import { escapeHtml } from '../texts/escape-html'

export const typesetter = new LateLibrary<typeof katex>(async () => {
  const [{ default: library }] = await Promise.all([
    import('katex'),
    import('katex/contrib/mhchem'), // teaches it chemistry: \ce{H2O}
    import('katex/dist/katex.min.css'),
  ])
  return library
})

/**
 * Sets the formulas that stand as source in elements of class `math`. They come last, after the cleaning: what the
 * typesetter makes is safe, and too much to go through again with every word of a growing answer.
 */
export function typesetFormulas(root: ParentNode): void {
  const formulas = root.querySelectorAll<HTMLElement>('.math')
  if (formulas.length === 0) return
  if (typesetter.current) for (const element of formulas) setFormula(element)
  else {
    typesetter.ready.then(
      () => {
        for (const element of formulas) setFormula(element)
      },
      () => {}, // the source stays
    )
  }
}

function setFormula(element: HTMLElement): void {
  const tex = element.textContent ?? ''
  const display = element.matches('.math-block, .math-display')
  element.replaceChildren(formulaNodes(tex, display).cloneNode(true))
}

/** Formulas set lately, as nodes to be copied. An answer that grows asks for the same ones with every word. */
const formulas = new Map<string, DocumentFragment>()

function formulaNodes(tex: string, display: boolean): DocumentFragment {
  const key = (display ? 'D' : 'I') + tex
  const known = formulas.get(key)
  if (known) return known
  const template = document.createElement('template')
  template.innerHTML = renderMath(tex, display)
  if (formulas.size > 800) formulas.clear()
  formulas.set(key, template.content)
  return template.content
}

/** What models write, in a form that the typesetter takes as it was meant. */
function mendTex(tex: string): string {
  return (
    tex
      .replace(/(?<=[^\s\\])%|(?<!\\)%(?![^\n]*\n)/g, '\\%') // `50%` is no remark to the end of the line
      .replace(/\\text\{[^{}$]*\}/g, words => words.replace(/(?<!\\)_/g, '\\_'))
      .replace(/\\label\{[^{}]*\}/g, '')
      .replace(/\\(begin|end)\{multline(\*?)\}/g, '\\$1{gather$2}')
      .replace(/\\(begin|end)\{flalign(\*?)\}/g, '\\$1{align$2}')
      .replace(eqnarray, (_, star: string, rows: string) => {
        return `\\begin{align${star}}${rows.replace(/&((?:(?!\\\\)[^&])*)&/g, '&$1 ')}\\end{align${star}}`
      })
      // Numbers of their own would say (1) at every equation of the chat. Those that the model gives are kept.
      .replace(/\\(begin|end)\{(equation|align|gather|alignat)\}/g, '\\$1{$2*}')
  )
}

/** Has the sign between the two sides in a column of its own. */
const eqnarray = /\\begin\{eqnarray(\*?)\}([\s\S]*?)\\end\{eqnarray\1\}/g

/** A formula as HTML. A faulty one shows its source, in red where the fault is. */
export function renderMath(tex: string, display: boolean): string {
  try {
    return (
      typesetter.current?.renderToString(mendTex(tex), {
        displayMode: display,
        throwOnError: false,
        errorColor: 'var(--danger)',
        strict: 'ignore',
        trust: false,
        maxSize: 50, // em; a model could cover the window otherwise
      }) ?? escapeHtml(tex)
    )
  } catch {
    return `<code>${escapeHtml(tex)}</code>`
  }
}
