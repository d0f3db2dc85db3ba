import { renderMath, typesetter } from '../../content/markdown/formulas'
import { atMost } from '../../kit/waiting'

/** A formula as HTML, once `warmMathFonts` has ended. One with a fault shows its source. */
export function renderFormula(tex: string, display = true): string {
  return renderMath(tex, display)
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
