import { child, children } from '../nodes'

export const drawing = 'http://schemas.openxmlformats.org/drawingml/2006/main'

/** Gives letters a colour by its own value, or by the theme's name for it. */
export function paintLetters(look: Element, kind: 'srgbClr' | 'schemeClr', value: string): void {
  for (const old of children(look, 'noFill', 'solidFill', 'gradFill', 'blipFill', 'pattFill', 'grpFill')) old.remove()
  const make = (name: string) => look.ownerDocument.createElementNS(drawing, `a:${name}`)
  const [fill, color] = [make('solidFill'), make(kind)]
  color.setAttribute('val', value)
  fill.append(color)
  const outline = child(look, 'ln')
  if (outline) outline.after(fill)
  else look.prepend(fill)
}
