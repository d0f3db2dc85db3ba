import { ellipsize } from '../../../../shared/basics/values'
import type { SlideElement, TextRun } from '../../../../shared/slides/elements'
import { runsText, stressRuns } from '../../../../shared/slides/paragraphs'
import { formulaFault } from '../../stage/formulas'

/** What a reader of the slide would see as the source of a formula, in words for the model. `words`: others on it. */
export function texFaults(els: SlideElement[], words: string[] = []): string[] {
  const faulty = els.flatMap(element => {
    const fault = element.t === 'math' && formulaFault(element.latex)
    return fault ? `the LaTeX of "${ellipsize(element.latex, 40)}" has a fault (${fault}) — fix it` : []
  })
  const texts = [...els.flatMap(runsIn).map(runsText), ...words]
  const [among] = texts.flatMap(text => texAmongWords.exec(text)?.[0] ?? [])
  if (!among) return faulty
  return [
    ...faulty,
    `"${ellipsize(among, 40)}" shows just like that, as LaTeX among words isn't set — write it in plain characters (x², α), or as an equation, or the slide as html with <span class="tex">`,
  ]
}

/** A formula among words, but not "$5 for a user_id and $6". */
const texAmongWords = /\$[^$\n]*[\\^_][^$\n]*\$(?!\d)|\\\([^\n]+?\\\)/

/** The texts of an element by paragraph or cell, without what is code. */
function runsIn(element: SlideElement): TextRun[][] {
  const all =
    element.t === 'text'
      ? element.paras.map(({ runs }) => runs)
      : element.t === 'table'
        ? element.rows.flatMap(({ cells }) => cells.map(cell => stressRuns(cell)))
        : []
  return all.map(runs => runs.filter(({ mono }) => !mono))
}
