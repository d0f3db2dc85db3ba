/*
 * Picks out the lines low on each page that countedLine can read, and hands back the box of the
 * first one if enough slides share its wording and no number comes twice among them.
 */
import { countedLine } from '../../../../../shared/slides/counted-line'
import type { FrameBox } from '../../../../../shared/slides/template-frames'
import type { ExampleSlide } from '../example-slide'

/** Where most slides have their number and what the talk is about in one line, typed by hand. */
export function countedFoot(slides: ExampleSlide[]): FrameBox | undefined {
  const lines = slides.flatMap(({ pieces, layout }) =>
    pieces.flatMap(({ words: [word, ...others], whole }) => {
      const { number, gap = '', said, isLast } = countedLine(word?.text ?? '') ?? {}
      const isAtFoot = !!word && !word.ph && word.box.y > 0.85 * layout.context.page.h
      const text = whole?.els.find(one => one.t === 'text')
      if (!number || !isAtFoot || others.length > 0 || !text) return []
      const runs = text.paras.flatMap(para => para.runs).filter(run => run.text.trim())
      // The first run with any text gives counted its weight and colour, the last one those of the
      // box.
      const [first, last] = [runs[0], runs.at(-1)]
      const { bold = false, color = text.color } = last ?? {}
      const counted = { gap, bold: first?.bold ?? false, color: first?.color ?? text.color }
      return { number, said, box: { ...word.box, bold, color, counted: { ...counted, ...(isLast && { isLast }) } } }
    }),
  )
  const [line] = lines
  const alike = lines.filter(({ said }) => said === line?.said)
  const isCounting = new Set(alike.map(({ number }) => number)).size === alike.length
  // Of 4 slides 3 must agree, of 10 slides 5.
  return isCounting && alike.length >= 3 && alike.length >= slides.length / 2 ? line?.box : undefined
}
