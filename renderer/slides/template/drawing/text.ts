import { lookUp } from '../../../../shared/basics/look-up'
import type { Align, VerticalAlign } from '../../../../shared/slides/deck'
import type { Box, Capitals, DrawElement, Size, TextElement, TextPara } from '../../../../shared/slides/elements'
import { sansFont } from '../../../../shared/slides/fonts'
import { twoDecimals } from '../../../../shared/slides/paths'
import { withFaces } from '../../deck/template-theme'
import { lowered, usualPitch } from '../../stage/lowered'
import { attribute, child, children, firstOf, flag, type Node, share, whole } from '../nodes'
import { colorChild, schemeColor } from './colors'
import { shadowOfBareShape, shadowOfLetters } from './paint'
import type { Placement } from './placement'
import { roomInShape } from './room-in-shape'
import type { PartContext } from './theme'
import { turnedWords, type Upright } from './turned-words'

// Each of these reads one thing from the settings of a run, a paragraph or a text body, or finds it unsaid there.

/** The font size in points of our page. */
export function sizeOf(run: Node, { k }: PartContext): number | undefined {
  const hundredths = whole(run, 'sz') ?? 0
  return hundredths > 0 ? twoDecimals(hundredths * 127 * k) : undefined
}

export function colorOf(run: Node, { pal }: PartContext): string | undefined {
  return colorChild(child(run, 'solidFill'), pal)?.c
}

/** Empty where it says that there is none. */
export function highlightOf(run: Node, { pal }: PartContext): string | undefined {
  const mark = colorChild(child(run, 'highlight'), pal)
  return mark?.a === 0 ? '' : mark?.c
}

/** Those of the theme by their names. */
export function faceOf(run: Node, script: 'latin' | 'ea' | 'cs', { theme }: PartContext): string | undefined {
  const typeface = attribute(child(run, script), 'typeface')
  return typeface?.startsWith('+') ? theme[typeface.startsWith('+mj') ? 'major' : 'minor'][script] : typeface
}

export function boldOf(run: Node): boolean | undefined {
  return flag(run, 'b')
}

export function capsOf(run: Node): Capitals | undefined {
  const given = attribute(run, 'cap')
  return given === undefined ? undefined : given === 'small' ? given : given === 'all'
}

/** The extra space between letters. */
export function letterOf(run: Node, { k }: PartContext): number | undefined {
  const hundredths = whole(run, 'spc')
  return hundredths === undefined ? undefined : twoDecimals(hundredths * 127 * k)
}

export function alignOf(paragraph: Node): Align | undefined {
  const given = attribute(paragraph, 'algn')
  return given === undefined ? undefined : (lookUp<Align>({ ctr: 'c', r: 'r' }, given) ?? 'l')
}

export function anchorOf(body: Node): VerticalAlign | undefined {
  const given = attribute(body, 'anchor')
  return given === undefined ? undefined : (lookUp<VerticalAlign>({ ctr: 'middle', b: 'bottom' }, given) ?? 'top')
}

/** The room for words in a shape's box. `bodies`: its own settings, then those it inherits. */
export function insideInsets(box: Box, bodies: Node[], { k }: PartContext, least: Size): Box {
  const inset = (name: string, usual: number) => (firstOf(bodies, body => whole(body, name)) ?? usual) * k
  const [left, top] = [inset('lIns', 91440), inset('tIns', 45720)]
  const [w, h] = [box.w - left - inset('rIns', 91440), box.h - top - inset('bIns', 45720)]
  // A number fills its small disc, and has its middle there.
  const [wider, taller] = [Math.max(0, least.w - w), Math.max(0, least.h - h)]
  return { x: box.x + left - wider / 2, y: box.y + top - taller / 2, w: w + wider, h: h + taller }
}

export function textOf(run: Element): string {
  return child(run, 't')?.textContent ?? ''
}

/** All that a text body says, with its free lines. */
export function linesIn(body: Node): string[] {
  return children(body, 'p').flatMap(paragraph => {
    const parts = children(paragraph, 'r', 'fld', 'br').map(part => (part.localName === 'br' ? '\n' : textOf(part)))
    return parts.join('').split('\n')
  })
}

/** How far the words of a shape are turned in it, and which of their letters aren't. */
const directions: Record<string, { turn: number; upright?: Upright }> = {
  horz: { turn: 0 },
  vert: { turn: 90 },
  vert270: { turn: 270 },
  eaVert: { turn: 90, upright: 'mixed' },
  mongolianVert: { turn: 90, upright: 'mixed' },
  wordArtVert: { turn: 90, upright: 'upright' },
  wordArtVertRtl: { turn: 90, upright: 'upright' },
}

/** The words in a decoration. */
export function shapeTextElement(
  shape: Element,
  { rot, ...place }: Placement,
  context: PartContext,
): TextElement | DrawElement | undefined {
  const outer = roomInShape(place, child(shape, 'spPr', 'prstGeom'))
  const body = child(shape, 'txBody')
  const [settings, level] = [child(body, 'bodyPr'), child(body, 'lstStyle', 'lvl1pPr')]
  const { turn, upright } = lookUp(directions, attribute(settings, 'vert') ?? 'horz') ?? { turn: 0 }
  const [w, h] = turn ? [outer.h, outer.w] : [outer.w, outer.h]
  const box = { x: outer.x + (outer.w - w) / 2, y: outer.y + (outer.h - h) / 2, w, h }
  const [own, master] = [child(level, 'defRPr'), child(context.textStyles, 'otherStyle', 'lvl1pPr', 'defRPr')]
  const inheritedColor =
    colorOf(own, context) ?? colorChild(child(shape, 'style', 'fontRef'), context.pal)?.c ?? colorOf(master, context)
  const runOf = (run: Element) => {
    const look = child(run, 'rPr')
    const [bold, italic] = [firstOf([look, own], boldOf), firstOf([look, own], one => flag(one, 'i'))]
    return { text: textOf(run), bold, italic, color: colorOf(look, context) ?? inheritedColor }
  }
  const lines = children(body, 'p').flatMap(paragraph => {
    const settings = [child(paragraph, 'pPr'), level]
    const align = firstOf(settings, alignOf) ?? 'l'
    const points = firstOf(settings, one => whole(child(one, 'spcBef', 'spcPts'), 'val')) ?? 0
    return linesOf(paragraph).map((runs, i) => ({ runs, align, before: i === 0 ? points * 127 * context.k : 0 }))
  })
  const first = lines[0]?.runs[0]
  if (!first) return undefined
  const paras = lines.map(({ runs, align, before }, i): TextPara => {
    return { runs: runs.map(runOf), align, ...(i > 0 && before > 0 && { before }) }
  })
  const looks = [child(first, 'rPr'), own, master]
  const size = firstOf(looks, look => sizeOf(look, context)) ?? twoDecimals(18 * 12700 * context.k)
  const paragraph = children(body, 'p').find(one => one.contains(first))
  const pitch = firstOf(
    [child(paragraph, 'pPr'), level],
    one => share(child(one, 'lnSpc', 'spcPct'), 'val') || undefined,
  )
  const line = size * usualPitch * (pitch ?? 1)
  const [latin, ea] = (['latin', 'ea'] as const).map(script => firstOf(looks, look => faceOf(look, script, context)))
  const face = withFaces(sansFont, { latin, ea })
  const inside = insideInsets(box, [settings], context, { w: 4, h: 4 })
  const isLevel = rot + turn === 0
  const isUnwrapped = isLevel && attribute(settings, 'wrap') === 'none'
  const text: TextElement = {
    t: 'text',
    ...(isUnwrapped ? roomyLines(inside, paras[0]?.align) : inside),
    y: inside.y + (isLevel ? lowered({ size, line }, face.css) : 0),
    paras,
    size,
    line,
    face: latin || ea ? face : undefined,
    caps: firstOf(looks, capsOf),
    letter: firstOf(looks, look => letterOf(look, context)),
    color: paras.flatMap(({ runs }) => runs).find(({ color }) => color)?.color ?? pageColors(context).text ?? '#000000',
    font: 'body',
    bold: runOf(first).bold,
    valign: anchorOf(settings) ?? 'top',
    name: 'Template Text',
    casts: shadowOfLetters(looks, context) ?? shadowOfBareShape(shape, context),
    ...(isUnwrapped && { nowrap: true }),
  }
  return isLevel ? text : turnedWords(text, rot + turn, context, upright)
}

/** Words that don't wrap may be wider than their box, on the side to which they run. */
function roomyLines(box: Box, align: Align = 'l'): Box {
  const more = 0.1 * box.w
  return { ...box, x: box.x - { l: 0, c: more, r: 2 * more }[align], w: box.w + 2 * more }
}

/** The runs between its line breaks, without the slide's number and the dashes or the like that are written with it. */
function linesOf(paragraph: Element): Element[][] {
  const lines: Element[][] = [[]]
  for (const piece of children(paragraph, 'r', 'fld', 'br')) {
    if (piece.localName === 'br') lines.push([])
    else if (textOf(piece) || isNumber(piece)) lines.at(-1)?.push(piece)
  }
  return lines.flatMap(line => {
    const runs = line.filter(run => !isNumber(run))
    const isOfNumber = runs.length < line.length && goesWithNumber(runs.map(textOf).join(''))
    return runs.length === 0 || isOfNumber ? [] : [runs]
  })
}

/** "Page ", "- -" */
export const goesWithNumber = (text: string) => /^\P{Nd}{0,8}$/u.test(text)

const isNumber = (run: Element) => attribute(run, 'type') === 'slidenum'

/** What the master takes for its page and its words. */
export function pageColors({ pal }: PartContext): { background?: string; text?: string } {
  const palette = { ...pal, map: { bg1: 'lt1', tx1: 'dk1', ...pal.map } }
  return { background: schemeColor(palette, 'bg1'), text: schemeColor(palette, 'tx1') }
}
