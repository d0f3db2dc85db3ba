import type { EquationSymbol } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { fitFormula, shrinkToFloor, squeeze } from '../pieces/fit'
import { bottomOf, columnsIn, limited } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { layers, rect, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { spaced, textAt } from '../pieces/text'
import { usualSize } from './open-columns'

const leastSize = 15

export const layoutEquation: Layout<'equation'> = (slide, context) => {
  const { theme, frame } = context
  const [title, room] = underTitle(slide.title, 30, context)
  // In a company's template, a formula is one of its texts, and no poster.
  const usual = frame ? limited(usualSize(context), leastSize, 20) : leastSize
  const [from, inset] = frame ? [1.2 * usual, 14] : [30, 22]
  const formula = fitFormula(context, slide.equation, { w: room.w - 80, h: 150 }, { from, to: 14, step: 2 })
  const panel = { ...room, h: formula.h + 2 * inset }
  const caption = captionBlock(slide.caption, room.w, context)
  const entries = slide.where ?? []
  const listIn = (columns: number) => (size: number) =>
    symbolList(entries, columns, { ...room, y: bottomOf(panel) + 24 }, size, context)
  const isIn = ({ bottom }: { bottom: number }) => bottom + caption.h <= bottomOf(room)
  const [list, isList] = shrinkToFloor({ from: usual, to: leastSize }, listIn(1), isIn)
  const [symbols, fits] =
    isList && (frame || entries.length < 5)
      ? [list, true]
      : squeeze({ from: usual, to: leastSize }, listIn(entries.length > 4 ? 2 : 1), isIn)
  if (!fits || formula.w > room.w)
    context.warn('the equation and its symbols do not fit — fewer symbols, or split the slide')
  const els = layers(
    title,
    rect(panel, theme.surface, { radius: 12 }),
    { t: 'math', ...formula, x: room.x + (room.w - formula.w) / 2, y: room.y + inset, color: theme.text },
    symbols.els,
    caption.at(room.x, Math.min(symbols.bottom + 8, bottomOf(room) - 20)),
  )
  return { els }
}

/** What the symbols mean stands close beside them. */
function symbolList(entries: EquationSymbol[], columns: number, room: Box, size: number, context: LayoutContext) {
  const { m, theme } = context
  const perColumn = Math.ceil(entries.length / columns)
  const { w, left } = columnsIn(room, columns, 40)
  const symbols = entries.map(({ symbol }) =>
    fitFormula(context, symbol, { w: 110, h: Infinity }, { from: size + 3, to: 10 }),
  )
  const beside = Math.min(110, Math.max(0, ...symbols.map(symbol => symbol.w))) + 1.5 * size
  const ends = Array.from({ length: columns }, () => room.y)
  const els = entries.map(({ meaning }, i) => {
    const column = Math.floor(i / perColumn)
    const [x, y, symbol] = [left(column), ends[column] ?? room.y, symbols[i]]
    const words = m.words(meaning, w - beside, { ...spaced(size, 1.4), stress: theme.accent })
    const line = Math.max(words.line, symbol?.h ?? 0)
    ends[column] = y + Math.max(line, (line - words.line) / 2 + words.h) + 0.5 * size
    return withStep(
      i + 1,
      context,
      symbol && {
        t: 'math',
        ...symbol,
        x,
        y: y + (line - symbol.h) / 2,
        w: Math.min(110, symbol.w),
        color: theme.accent,
      },
      textAt('Meaning', words, x + beside, y + (line - words.line) / 2, theme.text),
    )
  })
  return { els, bottom: Math.max(...ends) }
}
