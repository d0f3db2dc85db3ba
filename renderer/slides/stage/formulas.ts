import { messageOf } from '../../../shared/basics/values'
import { renderMath, typesetter } from '../../content/markdown/formulas'
import { atMost } from '../../kit/waiting'

/** A formula as HTML, once `warmMathFonts` has ended. One with a fault shows its source. */
export function renderFormula(tex: string, display = true): string {
  return renderMath(withoutDelimiters(tex), display)
}

/** What is wrong with a formula, if anything. */
export function formulaFault(tex: string): string | undefined {
  try {
    typesetter.current?.renderToString(withoutDelimiters(tex), { strict: 'ignore' })
  } catch (error) {
    return error instanceof Error && 'rawMessage' in error ? String(error.rawMessage) : messageOf(error)
  }
}

const delimited = /^\s*(?:\$\$([^$]+)\$\$|\$([^$]+)\$|\\\[(.+)\\\]|\\\((.+)\\\))\s*$/s

/** Models write a formula as it would stand among words. */
function withoutDelimiters(tex: string): string {
  return delimited.exec(tex)?.slice(1).find(Boolean) ?? tex
}

let warmed: Promise<void> | undefined

/** Formulas are measured without waiting: a face that came later would change their size. */
export function warmMathFonts(): Promise<void> {
  warmed ??= typesetter.ready.then(loadFaces, error => console.warn('formulas stay as their source:', error))
  return warmed
}

function loadFaces(): Promise<void> {
  const faces = [...document.fonts].filter(face => face.family.includes('KaTeX'))
  return atMost(5000, Promise.allSettled(faces.map(face => face.load())))
}
