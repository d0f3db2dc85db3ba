import type { TextElement, TextPara } from '../../../shared/slides/elements'
import { paragraphShape, runsText } from '../../../shared/slides/paragraphs'
import type { DeckTheme } from '../../../shared/slides/themes'
import type { TextMeasurer } from '../layouts/pieces/measurer'
import { dottedRows, mailAddress } from '../layouts/pieces/text'

/** Where things with dots between them take several lines, each stays whole, and no line ends with a dot. */
export function breakAtDots(text: TextElement, theme: DeckTheme, m: TextMeasurer): void {
  if (text.nowrap || text.downwards) return
  const paras = text.paras.map(para => {
    const w = text.w - paragraphShape(para, text, theme).indent
    const bold = para.runs.some(run => run.bold)
    return inRows(para, row => m.width([{ runs: [{ text: row, bold }] }], text) <= w)
  })
  const heightOf = (paras: TextPara[]) => m.text(paras, text.w, text).h
  if (paras.some((para, i) => para !== text.paras[i]) && heightOf(paras) <= Math.max(text.h, heightOf(text.paras)) + 1)
    text.paras = paras
}

/** With breaks in place of some of its dots. */
export function inRows(para: TextPara, isFitting: (row: string) => boolean): TextPara {
  const words = runsText(para.runs)
  const lines = words.split('\n')
  if (lines.every(isFitting)) return para
  let end = 0
  const rows = lines.flatMap(line => dottedRows(line, isFitting))
  const gaps = rows.map(row => {
    const gap = { from: end, to: words.indexOf(row, end) }
    end = gap.to + row.length
    return gap
  })
  return gaps.slice(1).reduceRight((broken, { from, to }) => brokenAt(from, to, broken), para)
}

/** A mail address has rather a line of its own, or smaller letters, than that it is broken. */
export function keepAddressesWhole(text: TextElement, theme: DeckTheme, m: TextMeasurer): void {
  if (text.nowrap || text.downwards || !text.paras.some(({ runs }) => runsText(runs).includes('@'))) return
  const joined: TextPara[] = []
  for (const para of text.paras) {
    const last = joined.at(-1)
    // Right after the @, a model breaks one by hand that is long.
    const isRest = !!last && /[^\s@]@$/.test(runsText(last.runs)) && /^[^\s@]+\.\p{L}/u.test(runsText(para.runs))
    if (isRest) joined.splice(-1, 1, { ...last, runs: [...last.runs, ...para.runs] })
    else joined.push(para)
  }
  const shares = joined.flatMap(para => {
    const [found] = mailAddress.exec(runsText(para.runs)) ?? []
    if (!found) return []
    const { indent } = paragraphShape(para, text, theme)
    const bold = para.runs.some(run => run.bold)
    return (text.w - indent) / m.width([{ runs: [{ text: found, bold }] }], text)
  })
  const share = Math.min(...shares)
  if (share < 1 && (text.inherits || share < leastShare)) return
  text.paras = joined
  if (share < 1) {
    Object.assign(text, { size: 0.98 * share * text.size, line: 0.98 * share * text.line })
    breakAtDots(text, theme, m)
  }
  text.paras = text.paras.map(para => onOwnLine(para, text, m))
}

/** Much smaller letters than those beside them would look like an oversight. */
const leastShare = 0.75

/** Where it would begin on one line and end on the next. */
function onOwnLine(para: TextPara, text: TextElement, m: TextMeasurer): TextPara {
  const words = runsText(para.runs)
  const { index = 0, 0: found = '' } = mailAddress.exec(words) ?? {}
  const heightUpTo = (end: number) => m.text([{ ...para, runs: [{ text: words.slice(0, end) }] }], text.w, text).h
  const isBroken = words[index - 1] === ' ' && heightUpTo(index + 1) < heightUpTo(index + found.length)
  return isBroken ? brokenAt(index - 1, index, para) : para
}

/** With a line's end in place of what stands there. */
function brokenAt(from: number, to: number, para: TextPara): TextPara {
  let start = 0
  const runs = para.runs.map(run => {
    const [first, last] = [from - start, to - start].map(at => Math.min(Math.max(0, at), run.text.length))
    const isHere = from >= start && from < start + run.text.length
    start += run.text.length
    return { ...run, text: `${run.text.slice(0, first)}${isHere ? '\n' : ''}${run.text.slice(last)}` }
  })
  return { ...para, runs }
}
