import type { EquationSymbol } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { fitFormula, squeeze } from '../pieces/fit'
import { bottomOf, columnsIn, tallest } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { layers, rect, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { spaced, textAt } from '../pieces/text'

const usualSize = 15

export const layoutEquation: Layout<'equation'> = (slide, context) => {
  const { theme } = context
  const [title, room] = underTitle(slide.title, 30, context)
  const formula = fitFormula(context, slide.equation, { w: room.w - 80, h: 150 }, { from: 30, to: 14, step: 2 })
  const panel = { ...room, h: formula.h + 44 }
  const caption = captionBlock(slide.caption, room.w, context)
  const [symbols, fits] = squeeze(
    { from: usualSize, to: usualSize },
    size => symbolList(slide.where?.slice(0, 8) ?? [], { ...room, y: bottomOf(panel) + 24 }, size, context),
    ({ bottom }) => bottom + caption.h <= bottomOf(room),
  )
  if (!fits || formula.w > room.w)
    context.warn('the equation and its symbols do not fit — fewer symbols, or split the slide')
  const els = layers(
    title,
    rect(panel, theme.surface, { radius: 12 }),
    { t: 'math', ...formula, x: room.x + (room.w - formula.w) / 2, y: room.y + 22, color: theme.text },
    symbols.els,
    caption.at(room.x, Math.min(symbols.bottom + 8, bottomOf(room) - 20)),
  )
  return { els }
}

function symbolList(entries: EquationSymbol[], room: Box, size: number, context: LayoutContext) {
  const { m, theme } = context
  const count = entries.length > 4 ? 2 : 1
  const rows = Math.ceil(entries.length / count)
  const { w, left } = columnsIn(room, count, 40)
  const measured = entries.map(({ symbol, meaning }) => ({
    symbol: fitFormula(context, symbol, { w: 110, h: Infinity }, { from: size + 3, to: 10 }),
    meaning: m.words(meaning, w - 120, { ...spaced(size, 1.45), stress: theme.accent }),
  }))
  const pitch = Math.max(size < usualSize ? 28 : 40, tallest(measured.map(({ meaning }) => meaning)) + 8)
  const els = measured.map(({ symbol, meaning }, i) => {
    const x = left(Math.floor(i / rows))
    const y = room.y + (i % rows) * pitch
    return withStep(
      i + 1,
      context,
      { t: 'math', ...symbol, x, y: y + (30 - symbol.h) / 2, w: Math.min(110, symbol.w), color: theme.accent },
      textAt('Meaning', { ...meaning, h: Math.max(26, meaning.h) }, x + 120, y + (30 - meaning.line) / 2, theme.text),
    )
  })
  return { els, bottom: room.y + rows * pitch }
}
