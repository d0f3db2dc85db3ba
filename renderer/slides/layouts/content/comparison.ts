import type { SlideOf } from '../../../../shared/slides/deck'
import type { Box, SlideElement, TextPara } from '../../../../shared/slides/elements'
import type { SideFrames } from '../../../../shared/slides/house/box-looks'
import type { BulletMark, SideHeads } from '../../../../shared/slides/house/form-looks'
import type { DeckTheme } from '../../../../shared/slides/themes'
import type { Layout, LayoutContext } from '../context'
import { fill, houseShare } from '../pieces/fit'
import { boxHeight, columnsIn, contentTop, isUpright, limited, tallest } from '../pieces/geometry'
import { forColumn, forSides, forWorse, headingBar, outlineBelow, panelAt, panelWords } from '../pieces/panels'
import { bar, layers, withStep } from '../pieces/shapes'
import { underTitle } from '../pieces/slide-title'
import { bulletParas, paragraph, spaced, subheadAt, subheadColor, subheadStyle, textAt } from '../pieces/text'
import { barOf, frameColor, headingOf, headsInBoxes, withEdgeOfBetter } from './better-sides'
import { largestWords, pointsApart, usualSize } from './open-columns'

export const layoutComparison: Layout<'comparison'> = (slide, context) => {
  const [title, room] = underTitle(slide.title, 26, context)
  const { h, isOpen, fits, at } = headedColumns(slide.columns, room, title, context)
  if (!fits) context.warn('too much text in the columns')
  // Words on the page itself begin where all others of the house do, however few they are.
  const top =
    context.frame && isOpen && !isUpright(room) ? room.y : contentTop(room, h, context, isOpen ? 0.2 : undefined)
  return { els: layers(title, at(top)) }
}

export interface HeadedColumns {
  h: number
  /** They stand on the page itself. */
  isOpen: boolean
  fits: boolean
  /** Of their points. */
  size: number
  /** The middle of each that is in the first row. */
  middles: number[]
  /** On a slide that builds, the first appears on click `step`. */
  at(top: number, step?: number): SlideElement[]
}

/** Points below a heading each, side by side in the boxes of the house. */
export function headedColumns(
  columns: SlideOf<'comparison'>['columns'],
  room: Box,
  title: SlideElement[],
  context: LayoutContext,
): HeadedColumns {
  const { m } = context
  const frames = columns.length === 2 ? context.theme.sideFrames : undefined
  const theme = frames ? inFrames(frames, context.theme) : forSides(columns.length, context.theme)
  // In low boxes, words stand nearer to their edges.
  const [pad, gap] = theme.isOpen ? [0, 40] : [Math.round(limited(0.1 * room.h, 12, 22)), 24]
  // From a column's top to its points, without the heading itself. A template's boxes have no dash over it.
  const aboveWords = context.frame ? pad + (theme.isOpen && theme.bar ? 28 : 12) : 46
  // Where a company has its headings over the boxes, and not in them.
  const between = (!theme.isOpen && theme.bar?.gap) || 0
  const apart = between && between + 12
  const isBetter = (i: number) => (columns.some(({ good }) => good) ? !!columns[i]?.good : i > 0)
  // In a company's boxes, a single text is no list.
  const areTexts = !!context.frame && columns.every(({ points }) => points.length === 1)
  const { sides, below } = habitsFor(columns.length, areTexts, theme)
  const heads = sides?.colors ?? (frames || theme.isOpen ? undefined : headsInBoxes(theme))
  const headColor = (good: boolean | undefined) =>
    context.frame ? subheadColor(theme) : good ? theme.accent : theme.text
  const inset = below ? 22 : 0
  const headStyle = { ...subheadStyle(theme), ...(theme.bar?.words?.bold && { bold: true }) }
  const halves = halvesOf(context.frame, columns.length)
  const rows = isUpright(room) && !halves ? columns.length : 1
  const { w, left } = halves ?? columnsIn(room, columns.length / rows, gap)
  const most = (room.h - (rows - 1) * gap) / rows
  const inner = w - 2 * pad
  const [{ measured, headH, pointsH }, fits] = fill({
    sizes: { from: context.frame ? Math.max(18, Math.round(usualSize(context))) : 19, to: 12 },
    title,
    measure(size) {
      const measured = columns.map(column => ({
        good: column.good,
        head: m.text(headOf(headingOf(column, columns), { sides, below }), inner, {
          ...headStyle,
          ...spaced(size < 16 ? Math.min(17, size + 6) : Math.max(19, size + 1), 1.36),
        }),
        points: m.text(
          areTexts
            ? column.points.map(point => paragraph(point, theme.accent))
            : pointsOf(column.points, size, below, theme, frames && theme.text),
          inner - inset,
          spaced(size, 1.36),
        ),
      }))
      const headH = Math.max(26, tallest(measured.map(({ head }) => head)))
      return { measured, headH, pointsH: tallest(measured.map(({ points }) => points)) }
    },
    heightOf: ({ headH, pointsH }) => aboveWords + headH + apart + pointsH + pad,
    most,
    isInTemplate: !!context.frame,
    wordsThere: context.wordsThere,
    mostSize: largestWords(context),
    ...(context.frame && theme.isOpen && { house: usualSize(context), share: houseShare }),
  })

  const needed = Math.min(most, aboveWords + headH + apart + Math.max(pointsH, 60) + pad)
  const h = context.frame && !theme.isOpen && !frames ? boxHeight(needed, most) : needed
  const { inTurns = [] } = theme.bar ?? {}
  const barH = aboveWords + headH - 14
  const over = between && barH + between
  const columnAt = (top: number, step: number, i: number, { good, head, points }: (typeof measured)[number]) => {
    const [column, y] = rows > 1 ? [left(0), top + i * (h + gap)] : [left(i), top]
    const x = column + pad
    const fill = columns.length > inTurns.length ? theme.bar?.fill : inTurns[i]
    const own = forColumn(i, columns.length, columns.some(({ good }) => good) && !good ? forWorse(theme) : theme)
    const stroke = frames && frameColor(frames, i, columns)
    return withStep(
      step + i,
      context,
      panelAt(
        { x: column, y: y + over, w, h: h - over },
        0,
        withEdgeOfBetter(own, i, columns, theme),
        12,
        (stroke ? { stroke, strokeW: frames?.strokeW } : outlineBelow(fill, theme.bar)) ??
          // A house's own boxes are all alike, with an outline or without: the heading tells which one is better.
          (good && own === theme && !theme.panel && !theme.bar && { stroke: theme.accent, strokeW: 1.5 }),
      ),
      !context.frame && bar({ x, y: y + pad, w: 24, h: 3 }, good ? theme.accent : theme.muted),
      headingBar({ x: column, y, w, h }, barH, head, 'Heading', ...barOf(good, columns, fill, theme)),
      panelWords(
        own,
        !theme.bar &&
          subheadAt(
            'Heading',
            { ...head, h: headH },
            x,
            y + aboveWords - 12,
            theme,
            stroke ?? heads?.[isBetter(i) ? 1 : 0] ?? headColor(good),
          ),
        textAt(areTexts ? 'Card Text' : 'Points', points, x + inset, y + aboveWords + headH + apart, theme.text),
      ),
    )
  }
  return {
    h: rows * h + (rows - 1) * gap,
    isOpen: !!theme.isOpen,
    fits,
    size: measured[0]?.points.size ?? 0,
    middles: columns.slice(0, Math.ceil(columns.length / rows)).map((_, i) => left(i) + w / 2),
    at: (top, step = 1) => measured.flatMap((column, i) => columnAt(top, step, i, column)),
  }
}

/** On a page that is drawn for two sides, each has its own half. */
function halvesOf(frame: LayoutContext['frame'], count: number): ReturnType<typeof columnsIn> | undefined {
  const { halves } = frame ?? {}
  if (!halves || count !== 2) return undefined
  return { w: Math.min(...halves.map(({ w }) => w)), left: column => halves[column === 0 ? 0 : 1].x }
}

/** As a company's people draw two sides: on the page's own colour, each in an outline of another one. */
function inFrames({ radius }: SideFrames, theme: DeckTheme): DeckTheme {
  return { ...theme, isOpen: false, bar: undefined, panel: { fills: [theme.bg], radius } }
}

interface Habits {
  sides?: SideHeads
  /** A heading is a point, and these are the marks of what stands below it. */
  below?: BulletMark
}

/** How a company's people write what they compare, where that stands on the page itself. */
function habitsFor(count: number, areTexts: boolean, theme: DeckTheme): Habits {
  if (!theme.isOpen || theme.bar) return {}
  const [, below] = (theme.hasHeadedPoints && !areTexts && theme.marks) || []
  return { sides: count === 2 ? theme.sideHeads : undefined, below }
}

function headOf(heading: string | undefined, { sides, below }: Habits): TextPara[] {
  const words = sides?.isInCapitals ? heading?.toUpperCase() : heading
  return words?.trim() ? [paragraph(words, undefined, below && { bullet: true })] : []
}

function pointsOf(
  points: string[],
  size: number,
  below: Habits['below'],
  theme: DeckTheme,
  markColor: string | undefined,
): TextPara[] {
  const marked = below
    ? { mark: below.text, markColor: below.color, markAt: 0, indent: Math.round(1.3 * size) }
    : markColor && { markColor }
  return bulletParas(points, theme.accent, Math.round(size * pointsApart(theme))).map(point => ({
    ...point,
    ...marked,
  }))
}
