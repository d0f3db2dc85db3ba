import type { DeckSpec } from '../../../../shared/slides/deck'
import type { SlideElement, TextPara } from '../../../../shared/slides/elements'
import type { DesignFrame, PlaceLook } from '../../../../shared/slides/template-designs'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { withFaces } from '../../deck/template-theme'
import type { LayoutContext } from '../context'
import { type Layer, layers } from '../pieces/shapes'
import { spaced, textAt } from '../pieces/text'
import { numberAlong } from './number-along'
import { placeWords } from './placed-words'

/** The file has it with the place. */
export const plateOf = (look: PlaceLook | undefined) => look?.plate && { ...look.plate, tpl: true }

/** The footer and the number as the design has them. */
export function designFeet(
  { footer, title }: Pick<DeckSpec, 'footer' | 'title'>,
  number: number,
  design: DesignFrame,
  context: LayoutContext,
): SlideElement[] {
  // The first slide has the title already.
  const usual = number > 1 || design.footer?.namesTalk ? title : ''
  const words = footer ?? (design.footer?.sample || (context.frame?.foot?.words ?? usual))
  return layers(
    design.footer && wordsAtFoot('Footer', words, design.footer, context),
    design.number ? numberAtFoot(number, design.number, context) : numberOfLayout(number, context),
  )
}

/** Some layouts write it themselves, on every slide. */
function numberOfLayout(number: number, { frame, theme }: LayoutContext): Layer {
  return (
    frame?.num?.isFilled &&
    placeholderText(
      'Slide Number',
      [{ runs: countedRuns(number, frame.num) }],
      frame.num,
      { ...theme, muted: theme.text },
      Infinity,
    )
  )
}

export function wordsAtFoot(name: string, text: string, look: PlaceLook, context: LayoutContext): Layer {
  if (!text.trim()) return undefined
  const words = placeWords({ text }, look, context)
  return [plateOf(look), { ...words.at(words.step), name }]
}

/** With what the template writes around it: a 0 only before a single digit. */
export function countedRuns(number: number, { around = ['', ''] }: Pick<FrameBox, 'around'>): TextPara['runs'] {
  const [before, after] = around.map(text => (text && !(text === '0' && number > 9) ? [{ text }] : []))
  return [...(before ?? []), { text: String(number), isPageNumber: true }, ...(after ?? [])]
}

/** With what the template writes around it. */
export function numberAtFoot(number: number, usual: PlaceLook, context: LayoutContext): Layer {
  const look = numberAlong(usual, number, context)
  const sample = look.sample.includes('#') ? look.sample : '#'
  // A 0 stands only before a single digit.
  const text = number > 9 ? sample.replace('0#', '#') : sample
  const counted = placeWords({ text }, look, context).at(0)
  const runsOf = ({ runs }: TextPara) =>
    runs.flatMap(run =>
      run.text.split(/(#)/).flatMap(piece => {
        if (!piece) return []
        return piece === '#' ? { ...run, text: String(number), isPageNumber: true } : { ...run, text: piece }
      }),
    )
  const paras = counted.paras.map(para => ({ ...para, runs: runsOf(para) }))
  return [plateOf(look), { ...counted, name: 'Slide Number', paras }]
}

/** The alignment of `words` and the theme's colours and typeface hold where the template's box names none. */
export function placeholderText(name: string, words: TextPara[], box: FrameBox, theme: DeckTheme, most: number) {
  const { w, h, bold, face: { latin } = {}, anchor: valign = 'middle' } = box
  const face = latin && latin !== theme.body.latin ? withFaces(theme.body, { latin }) : undefined
  const style = { ...spaced(Math.min(box.size ?? 10, most), 1.3), face, bold, valign, nowrap: true, turn: box.turn }
  const paras = words.map(para => ({ ...para, align: box.align ?? para.align }))
  const text = textAt(name, { ...style, paras, w, h }, box.x, box.y, box.color ?? theme.muted)
  return text && box.isFilled ? { ...text, tpl: true } : text && [box.plate, text]
}
