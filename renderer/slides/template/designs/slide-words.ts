import type { TextElement, TextRun } from '../../../../shared/slides/elements'
import { child, children, type Node } from '../nodes'

const drawing = 'http://schemas.openxmlformats.org/drawingml/2006/main'

/** The first of a shape's paragraphs that says something. */
export function spokenIn(shape: Element): { paragraph: Node; run: Node } {
  const paragraphs = children(child(shape, 'txBody'), 'p')
  const paragraph = paragraphs.find(one => child(one, 'r')) ?? paragraphs[0]
  return { paragraph, run: child(paragraph, 'r') }
}

/** How a shape's words look, written as the levels of a layout are. */
export function asLevel(shape: Element): Node {
  const { paragraph, run } = spokenIn(shape)
  const settings = child(paragraph, 'pPr')
  const level = (settings?.cloneNode(true) ?? shape.ownerDocument.createElementNS(drawing, 'a:pPr')) as Element
  const look = shape.ownerDocument.createElementNS(drawing, 'a:defRPr')
  const own = child(run, 'rPr')
  for (const { name, value } of own?.attributes ?? []) look.setAttribute(name, value)
  look.append(...children(own).map(one => one.cloneNode(true)))
  for (const old of children(level, 'defRPr')) old.remove()
  level.append(look)
  return level
}

/** Puts new words in place of all that a shape says, in the look of the first of them. */
export function withWords(shape: Element, text: TextElement): void {
  const body = child(shape, 'txBody')
  if (!body) return
  const { paragraph, run } = spokenIn(shape)
  const make = (name: string) => shape.ownerDocument.createElementNS(drawing, `a:${name}`)
  const lookOf = ({ bold, italic }: TextRun) => {
    const look = (child(run, 'rPr')?.cloneNode(true) ?? make('rPr')) as Element
    for (const link of children(look, 'hlinkClick', 'hlinkMouseOver', 'extLst')) link.remove()
    // Old words may have been faint on purpose. New ones are to be read, as their picture shows them.
    for (const alpha of children(children(child(look, 'solidFill'))[0], 'alpha')) alpha.remove()
    if (bold && !text.bold) look.setAttribute('b', '1')
    if (italic) look.setAttribute('i', '1')
    return look
  }
  const paragraphs = text.paras.map(({ runs }) => {
    const written = make('p')
    const settings = child(paragraph, 'pPr')
    if (settings) written.append(settings.cloneNode(true))
    for (const one of runs) {
      for (const [i, line] of one.text.split('\n').entries()) {
        if (i > 0) written.append(make('br'))
        const [piece, words] = [make('r'), make('t')]
        words.textContent = line
        piece.append(lookOf(one), words)
        written.append(piece)
      }
    }
    return written
  })
  for (const old of children(body, 'p')) old.remove()
  body.append(...paragraphs)
  const { scale = 1, closer = 0 } = text.inherits ?? {}
  const settings = child(body, 'bodyPr')
  if (!settings || (scale === 1 && closer === 0)) return
  const smaller = make('normAutofit')
  if (scale < 1) smaller.setAttribute('fontScale', String(Math.round(scale * 100_000)))
  if (closer > 0) smaller.setAttribute('lnSpcReduction', String(Math.round(closer * 100_000)))
  for (const old of children(settings, 'noAutofit', 'normAutofit', 'spAutoFit')) old.remove()
  // It stands after a warp, and before all that is three-dimensional.
  const warp = child(settings, 'prstTxWarp')
  if (warp) warp.after(smaller)
  else settings.prepend(smaller)
}
