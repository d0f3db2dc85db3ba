import { textOf } from '../drawing/text'
import { attribute, child, children, type Node } from '../nodes'
import { drawing } from './painted-letters'

/** How letters look, as far as their own settings say: the same for all that look alike. */
export function lookOfLetters(run: Node): string {
  const own = child(run, 'rPr')
  const color = children(child(own, 'solidFill'))[0]
  const marks = ['sz', 'b', 'i', 'cap'].map(name => attribute(own, name))
  return [...marks, attribute(color, 'val'), attribute(child(own, 'latin'), 'typeface')].join()
}

/**
 * Many people break a paragraph below a heading or a name, as its text then stands right under it. Where such lines look
 * unlike, each is read as a paragraph of its own.
 */
export function partUnlikeLines(shape: Node): void {
  for (const paragraph of children(child(shape, 'txBody'), 'p')) {
    const lines = linesOf(paragraph)
    const looks = lines.map(line => lookOfLetters(longestOf(line)))
    if (lines.every(line => longestOf(line)) && new Set(looks).size > 1)
      paragraph.replaceWith(...lines.map((line, i) => asParagraph(line, paragraph, i, lines.length - 1)))
  }
}

/** The same of a shape that others read as well. */
export function withUnlikeLinesApart(shape: Element): Element {
  if (!children(child(shape, 'txBody'), 'p').some(paragraph => child(paragraph, 'br'))) return shape
  const copy = shape.cloneNode(true) as Element
  partUnlikeLines(copy)
  return copy
}

function linesOf(paragraph: Element): Element[][] {
  const lines: Element[][] = [[]]
  for (const one of children(paragraph, 'r', 'fld', 'br')) {
    if (one.localName === 'br') lines.push([])
    else lines.at(-1)?.push(one)
  }
  return lines
}

function longestOf(line: Element[]): Element | undefined {
  const [longest] = line.toSorted((one, other) => textOf(other).trim().length - textOf(one).trim().length)
  return longest && textOf(longest).trim() ? longest : undefined
}

/** Nothing is free between these. */
function asParagraph(line: Element[], of: Element, i: number, last: number): Element {
  const make = (name: string) => of.ownerDocument.createElementNS(drawing, `a:${name}`)
  const paragraph = make('p')
  const settings = (child(of, 'pPr')?.cloneNode(true) ?? make('pPr')) as Element
  for (const name of [...(i > 0 ? ['spcBef'] : []), ...(i < last ? ['spcAft'] : [])]) {
    for (const old of children(settings, name)) old.remove()
    const [space, none] = [make(name), make('spcPts')]
    none.setAttribute('val', '0')
    space.append(none)
    // Office reads them in this order only.
    const above = children(settings, 'lnSpc', 'spcBef').at(-1)
    if (above) above.after(space)
    else settings.prepend(space)
  }
  paragraph.append(settings, ...line)
  return paragraph
}
