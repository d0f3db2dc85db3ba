import { lookUp } from '../../../../shared/basics/look-up'
import { mixColor } from '../../../../shared/slides/colors'
import type { Align } from '../../../../shared/slides/deck'
import type { Box, DrawElement, TextElement, TextPara, TextRun } from '../../../../shared/slides/elements'
import { sansFont } from '../../../../shared/slides/fonts'
import { twoDecimals } from '../../../../shared/slides/paths'
import { withFaces } from '../../deck/template-theme'
import { lowered, usualPitch } from '../../stage/lowered'
import { attribute, child, children, firstOf, flag, type Node, share, whole } from '../nodes'
import { colorChild } from './colors'
import { shadowOfBareShape, shadowOfLetters } from './paint'
import type { Placement } from './placement'
import { roomInShape } from './shape-paths'
import {
  alignOf,
  anchorOf,
  boldOf,
  capsOf,
  colorOf,
  faceOf,
  goesWithNumber,
  insideInsets,
  letterOf,
  pageColors,
  sizeOf,
  textOf,
} from './text'
import type { PartContext } from './theme'
import { turnedWords, type Upright } from './turned-words'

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
  const outer = roomInShape(place, child(shape, 'spPr'))
  const settings = child(shape, 'txBody', 'bodyPr')
  const { turn, upright } = lookUp(directions, attribute(settings, 'vert') ?? 'horz') ?? { turn: 0 }
  const [w, h] = turn ? [outer.h, outer.w] : [outer.w, outer.h]
  const box = { x: outer.x + (outer.w - w) / 2, y: outer.y + (outer.h - h) / 2, w, h }
  const lines = linesIn(shape, context)
  const [first] = lines
  if (!first) return undefined
  const { runs, looks, size, line } = first
  const [latin, ea] = (['latin', 'ea'] as const).map(script => firstOf(looks, look => faceOf(look, script, context)))
  const face = withFaces(sansFont, { latin, ea })
  const inside = insideInsets(box, [settings], context, { w: 4, h: 4 })
  const isLevel = rot + turn === 0
  const isUnwrapped = isLevel && attribute(settings, 'wrap') === 'none'
  const text: TextElement = {
    t: 'text',
    ...(isUnwrapped ? roomyLines(inside, first.align) : inside),
    y: inside.y + (isLevel ? lowered({ size, line }, face.css) : 0),
    paras: lines.map((one, i) => paragraphAfter(i > 0 ? first : undefined, one)),
    size,
    line,
    face: latin || ea ? face : undefined,
    caps: firstOf(looks, capsOf),
    letter: runs[0]?.letter,
    color: lines.flatMap(({ runs }) => runs).find(({ color }) => color)?.color ?? pageColors(context).text ?? '#000000',
    font: 'body',
    bold: runs[0]?.bold,
    valign: anchorOf(settings) ?? 'top',
    name: 'Template Text',
    casts: shadowOfLetters(looks, context) ?? shadowOfBareShape(shape, context),
    ...(isUnwrapped && { nowrap: true }),
  }
  return isLevel ? text : turnedWords(text, rot + turn, context, upright)
}

interface Line {
  runs: TextRun[]
  /** Of its first run, the nearest first. */
  looks: Node[]
  align: Align
  before: number
  size: number
  line: number
}

function linesIn(shape: Element, context: PartContext): Line[] {
  const level = child(shape, 'txBody', 'lstStyle', 'lvl1pPr')
  const [own, master] = [child(level, 'defRPr'), child(context.textStyles, 'otherStyle', 'lvl1pPr', 'defRPr')]
  const inheritedColor =
    colorOf(own, context) ?? colorChild(child(shape, 'style', 'fontRef'), context.pal)?.c ?? colorOf(master, context)
  const looksOf = (run: Node) => [child(run, 'rPr'), own, master]
  const sizeIn = (run: Node) =>
    firstOf(looksOf(run), look => sizeOf(look, context)) ?? twoDecimals(18 * 12700 * context.k)
  const runOf = (run: Element): TextRun => {
    const look = child(run, 'rPr')
    return {
      text: textOf(run),
      bold: firstOf([look, own], boldOf),
      italic: firstOf([look, own], one => flag(one, 'i')),
      color: onPage(look, context) ?? inheritedColor,
      letter: firstOf(looksOf(run), one => letterOf(one, context)),
      size: sizeIn(run),
    }
  }
  let after = 0
  return children(child(shape, 'txBody'), 'p').flatMap(paragraph => {
    const settings = [child(paragraph, 'pPr'), level]
    const pointsOf = (gap: string) => firstOf(settings, one => whole(child(one, gap, 'spcPts'), 'val')) ?? 0
    const align = firstOf(settings, alignOf) ?? 'l'
    const points = after + pointsOf('spcBef')
    after = pointsOf('spcAft')
    const pitch = firstOf(settings, one => share(child(one, 'lnSpc', 'spcPct'), 'val') || undefined) ?? 1
    return writtenLines(paragraph).map((runs, i): Line => {
      const size = sizeIn(runs[0])
      const before = i === 0 ? points * 127 * context.k : 0
      return { runs: runs.map(runOf), looks: looksOf(runs[0]), align, before, size, line: size * usualPitch * pitch }
    })
  })
}

/** Faint letters, in the colour that they have on the page. */
function onPage(look: Node, context: PartContext): string | undefined {
  const { c: color, a: opacity = 1 } = colorChild(child(look, 'solidFill'), context.pal) ?? {}
  const { background } = pageColors(context)
  return color && background && opacity < 1 ? mixColor(color, background, opacity) : color
}

/** It says what it has otherwise than the first one, whose look all have. */
function paragraphAfter(first: Line | undefined, { runs, align, before, size, line }: Line): TextPara {
  const [usual] = first?.runs ?? runs
  return {
    runs: runs.map(({ size: own, letter, ...run }) => ({
      ...run,
      ...(usual?.bold && { bold: !!run.bold }),
      ...(own !== size && { size: own }),
      ...(letter !== usual?.letter && { letter: letter ?? 0 }),
    })),
    align,
    ...(first && before > 0 && { before }),
    ...(first && size !== first.size && { inherited: { size, line, align, indent: 0, mark: null } }),
  }
}

/** Words that don't wrap may be wider than their box, on the side to which they run. */
function roomyLines(box: Box, align: Align = 'l'): Box {
  const more = 0.1 * box.w
  return { ...box, x: box.x - { l: 0, c: more, r: 2 * more }[align], w: box.w + 2 * more }
}

/** The runs between its line breaks, without the slide's number and the dashes or the like that are written with it. */
function writtenLines(paragraph: Element): Element[][] {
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

const isNumber = (run: Element) => attribute(run, 'type') === 'slidenum'
