import type { TextElement, TextPara } from '../../../shared/slides/elements'
import { paragraphShape, runsText } from '../../../shared/slides/paragraphs'
import type { DeckTheme } from '../../../shared/slides/themes'
import type { TextMeasurer } from '../layouts/pieces/measurer'
import { mailAddress } from '../layouts/pieces/text'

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
  if (share < 1) Object.assign(text, { size: 0.98 * share * text.size, line: 0.98 * share * text.line })
  text.paras = joined.map(para => onOwnLine(para, text, m))
}

/** Much smaller letters than those beside them would look like an oversight. */
const leastShare = 0.75

/** Where it would begin on one line and end on the next. */
function onOwnLine(para: TextPara, text: TextElement, m: TextMeasurer): TextPara {
  const words = runsText(para.runs)
  const { index = 0, 0: found = '' } = mailAddress.exec(words) ?? {}
  const heightUpTo = (end: number) => m.text([{ ...para, runs: [{ text: words.slice(0, end) }] }], text.w, text).h
  const isBroken = words[index - 1] === ' ' && heightUpTo(index + 1) < heightUpTo(index + found.length)
  return isBroken ? brokenAt(index - 1, para) : para
}

function brokenAt(place: number, para: TextPara): TextPara {
  let start = 0
  const runs = para.runs.map(run => {
    const at = place - start
    start += run.text.length
    const isHere = at >= 0 && at < run.text.length
    return isHere ? { ...run, text: `${run.text.slice(0, at)}\n${run.text.slice(at + 1)}` } : run
  })
  return { ...para, runs }
}
