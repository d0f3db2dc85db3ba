import { bulletGlyph } from '../../../../shared/office/bullet-glyph'
import type { Align } from '../../../../shared/slides/deck'
import type { Capitals } from '../../../../shared/slides/elements'
import { limited } from '../../layouts/pieces/geometry'
import { colorChild } from '../drawing/colors'
import { pictureIn } from '../drawing/paint'
import { alignOf, boldOf, capsOf, colorOf, faceOf, italicOf, letterOf, opacityOf, sizeOf } from '../drawing/text'
import type { PartContext } from '../drawing/theme'
import { attribute, child, children, firstOf, flag, type Node, renamed, share, whole } from '../nodes'

/** How words look on a level of a list, and their paragraph. Lengths are in points of our page. */
export interface LevelLook {
  size: number
  color?: string
  opacity?: number
  bold?: boolean
  italic?: boolean
  underline: boolean
  caps?: Capitals
  /** Extra space between letters. */
  letter?: number
  face: Partial<Record<'latin' | 'ea' | 'cs', string>>
  align?: Align
  /** It begins at the right. */
  isLeftwards?: boolean
  /** Where words begin, and their first line with its mark, from the box's edge. */
  indent: number
  markAt: number
  /** Where they go on after a tab, or end. */
  tabAt: number
  endsAtTab?: boolean
  /** From one line to the next: a share of the letters' own height, or points. */
  pitch: number | { points: number }
  before: number
  after: number
  mark?: LevelMark
}

interface LevelMark {
  text: string
  scale: number
  typeface?: string
  color?: string
  /** As a data URL. */
  picture?: string
  /** The words are numbered in this way, as PowerPoint names it. */
  counting?: string
}

export function readLevel(levels: Node[], context: PartContext): LevelLook {
  const runs = levels.map(level => child(level, 'defRPr'))
  const size = firstOf(runs, run => sizeOf(run, context)) ?? 18 * 12700 * context.k
  const length = (name: string) => (firstOf(levels, level => whole(level, name)) ?? 0) * context.k
  const space = (name: string) => {
    const said = firstOf(levels, level => child(level, name))
    const points = child(said, 'spcPts')
    return points ? { points: (whole(points, 'val') ?? 0) * 127 * context.k } : share(child(said, 'spcPct'), 'val')
  }
  const gap = (name: string) => {
    const said = space(name)
    return typeof said === 'number' ? 1.2 * said * size : said.points
  }
  const indent = Math.max(0, length('marL'))
  const tab = firstOf(levels, level => child(level, 'tabLst', 'tab'))
  const face = (script: 'latin' | 'ea' | 'cs') => firstOf(runs, run => faceOf(run, script, context))
  return {
    size,
    color: firstOf(runs, run => colorOf(run, context)),
    opacity: firstOf(runs, run => opacityOf(run, context)),
    bold: firstOf(runs, boldOf),
    italic: firstOf(runs, italicOf),
    underline: (firstOf(runs, run => attribute(run, 'u')) ?? 'none') !== 'none',
    caps: firstOf(runs, capsOf),
    letter: firstOf(runs, run => letterOf(run, context)),
    face: { latin: face('latin'), ea: face('ea'), cs: face('cs') },
    align: firstOf(levels, alignOf),
    isLeftwards: firstOf(levels, level => flag(level, 'rtl')),
    indent,
    markAt: Math.max(0, indent + length('indent')),
    tabAt: (whole(tab, 'pos') ?? 914_400) * context.k,
    ...(attribute(tab, 'algn') === 'r' && { endsAtTab: true }),
    pitch: space('lnSpc') || 1,
    before: gap('spcBef'),
    after: gap('spcAft'),
    mark: readMark(levels, context),
  }
}

function readMark(levels: Node[], context: PartContext): LevelLook['mark'] {
  const sign = firstOf(levels, level => children(level, 'buNone', 'buAutoNum', 'buChar', 'buBlip')[0])
  if (!sign || sign.localName === 'buNone') return undefined
  const typeface = firstOf(levels, level => faceOf(level, 'buFont', context)) ?? ''
  const size = firstOf(levels, level => child(level, 'buSzPct'))
  const color = colorChild(
    firstOf(levels, level => children(level, 'buClr', 'buClrTx')[0]),
    context.pal,
  )?.c
  const part = sign.localName === 'buBlip' && pictureIn(sign, context.rels)
  return {
    text: bulletGlyph(attribute(sign, 'char') ?? '•', typeface),
    scale: size ? limited(share(size, 'val'), 0.25, 4) : 1,
    color,
    typeface,
    ...(sign.localName === 'buAutoNum' && { counting: attribute(sign, 'type') ?? 'arabicPeriod' }),
    ...(part && { picture: context.media[part] }),
  }
}

/** What a paragraph and some of its words say of themselves, as a level would. `own`: the look of these. */
export function asLevel(paragraph: Element, own: Node): Node {
  const settings = child(paragraph, 'pPr')
  const level = renamed(paragraph, settings, 'a:pPr')
  for (const old of children(level, 'defRPr')) old.remove()
  level.append(renamed(paragraph, own, 'a:defRPr'))
  return level
}
