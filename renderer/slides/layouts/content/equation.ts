/*
 * Shows an equation in a panel, what its symbols mean below that, and a caption last. The formula
 * is sized first, because its height decides where the list begins and how much room is left for
 * it. The list is then measured at several sizes until one fits between panel and caption; a
 * warning is given if none does or the formula stays too wide.
 */
import type { EquationSymbol } from '../../../../shared/slides/deck'
import type { Box } from '../../../../shared/slides/elements'
import type { Layout, LayoutContext } from '../context'
import { fill, fitFormula } from '../pieces/fit'
import { bottomOf, columnsIn } from '../pieces/geometry'
import { captionBlock } from '../pieces/media'
import { inSteps, layers, rect } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { spaced, textAt } from '../pieces/text'

export const layoutEquation: Layout<'equation'> = (slide, context) => {
  const { theme } = context
  const [title, room] = underTitle(slide.title, 30, context)
  const formula = fitFormula(context, slide.equation, { w: room.w - 80, h: 150 }, { from: 30, to: 14, step: 2 })
  // The 44 is split evenly, 22 above the formula and 22 below.
  const panel = { ...room, h: formula.h + 44 }
  const caption = captionBlock(slide.caption, room.w, context)
  const y = bottomOf(panel) + 24
  const measure = (size: number) => symbolList(slide.where ?? [], { ...room, y }, size, context)
  const [symbols, fits] = fill(title, bottomOf(room) - caption.h - y, measure, context)
  if (!fits || formula.w > room.w)
    context.warn('the equation and its symbols do not fit — fewer symbols, or split the slide')
  const els = layers(
    title,
    rect(panel, theme.surface, { radius: 12 }),
    { t: 'math', ...formula, x: room.x + (room.w - formula.w) / 2, y: room.y + 22, color: theme.text },
    symbols.els,
    caption.at(room.x, Math.min(y + symbols.needed + 8, bottomOf(room) - 20)),
  )
  return { els }
}

/** What the symbols mean stands close beside them. */
function symbolList(entries: EquationSymbol[], room: Box, size: number, context: LayoutContext) {
  // More than four entries are split into two columns, the first filled before the second: five
  // stand as three and two.
  const { m, theme } = context
  const count = entries.length > 4 ? 2 : 1
  const perColumn = Math.ceil(entries.length / count)
  const { w, left } = columnsIn(room, count, 40)
  const symbols = entries.map(({ symbol }) =>
    fitFormula(context, symbol, { w: 110, h: Infinity }, { from: size + 3, to: 10 }),
  )
  // Meanings start at one x in their column, set by the widest symbol up to 110. With a widest of
  // 40 at size 20, they begin 70 from the left.
  const beside = Math.min(110, Math.max(0, ...symbols.map(symbol => symbol.w))) + 1.5 * size
  // The running bottom of each column. The callback below moves it on with every entry, so entries
  // must be visited in order, and the height needed can be read only afterwards.
  const ends = Array.from({ length: count }, () => room.y)
  const texts = entries.map(({ meaning }) =>
    m.words(meaning, w - beside, { ...spaced(size, 1.4), stress: theme.accent }),
  )
  const els = inSteps(texts, context, (words, i) => {
    const column = Math.floor(i / perColumn)
    const [x, y, symbol] = [left(column), ends[column] ?? room.y, symbols[i]]
    const line = Math.max(words.line, symbol?.h ?? 0)
    // The first line of a meaning is centred on its symbol, and further lines hang below. A symbol
    // 40 high beside two lines of 28 starts the words 6 down, so they end at 62, and the next
    // entry begins 10 later at size 20.
    ends[column] = y + Math.max(line, (line - words.line) / 2 + words.h) + 0.5 * size
    return [
      symbol && {
        t: 'math',
        ...symbol,
        x,
        y: y + (line - symbol.h) / 2,
        w: Math.min(110, symbol.w),
        color: theme.accent,
      },
      textAt('Meaning', words, x + beside, y + (line - words.line) / 2, theme.text),
    ]
  })
  return { els, texts, needed: Math.max(...ends) - room.y }
}
