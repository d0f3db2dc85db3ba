// Digits, apostrophes and quotation marks, as those for whom the deck is made write them.
import type { ChartSpec } from '../../../shared/slides/deck'
import type { LaidSlide, SlideElement, TextPara, TextRun } from '../../../shared/slides/elements'
import type { LayoutContext } from './context'
import { withDigits } from './values/numerals'
import { curledMarks, quotationMarks } from './values/quotation-marks'

type Signs = Pick<LayoutContext, 'languages'>

/** `zero`: the deck's own, where that isn't the usual one. */
export function withOwnSigns(slide: LaidSlide, { zero, ...signs }: Signs & { zero?: string }): LaidSlide {
  const words = (text: string) => curledRuns([{ text }], signs)[0]?.text ?? text
  const els = slide.els.map(element => {
    const counted = zero ? countedWith(zero, element) : element
    // Words in the shapes of a finished slide have theirs already.
    if (element.tpl) return counted
    if (counted.t === 'text') return { ...counted, paras: curledParas(counted.paras, signs) }
    if (counted.t === 'chart') return { ...counted, chart: withWords(counted.chart, words) }
    if (counted.t !== 'table') return counted
    return { ...counted, rows: counted.rows.map(row => ({ ...row, cells: row.cells.map(words) })) }
  })
  return { ...slide, els, ...(slide.notes && { notes: slide.notes.split('\n').map(words).join('\n') }) }
}

export function curledParas(paras: TextPara[], signs: Signs): TextPara[] {
  return paras.map(para => ({ ...para, runs: curledRuns(para.runs, signs) }))
}

function curledRuns(runs: TextRun[], { languages }: Signs): TextRun[] {
  const text = runs.map(run => (run.mono ? hidden(run.text) : run.text)).join('')
  const curled = curledMarks(text.replace(/`[^`]+`/g, hidden), quotationMarks(languages.main))
  let start = 0
  return runs.map(run => {
    const from = start
    start += run.text.length
    return { ...run, text: run.text.replace(/['"]/g, (sign, at) => curled.get(from + at) ?? sign) }
  })
}

/** Code is none of a typesetter's business. */
const hidden = (code: string) => code.replace(/./gs, '_')

/** Numbers that the program has counted look as those do that the deck itself writes. */
function countedWith(zero: string, element: SlideElement): SlideElement {
  if (element.t === 'chart') return { ...element, zero }
  if (element.t !== 'text' || element.tpl || !['Number', 'Tag', 'Watermark'].includes(element.name ?? ''))
    return element
  const runs = (para: TextPara) => para.runs.map(run => ({ ...run, text: withDigits(run.text, zero) }))
  return { ...element, paras: element.paras.map(para => ({ ...para, runs: runs(para) })) }
}

/** What is picked out is found by its name. */
function withWords(chart: ChartSpec, words: (text: string) => string): ChartSpec {
  const { labels, series, axis, highlight } = chart
  return {
    ...chart,
    labels: labels.map(words),
    series: series.map(one => ({ ...one, name: words(one.name) })),
    ...(axis && { axis: words(axis) }),
    ...(highlight && { highlight: words(highlight) }),
  }
}
