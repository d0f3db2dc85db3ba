/*
 * Works out how words and pictures will look in a template's place before anything is typed there.
 * readPlaceLook finds the place's frame and asks levelSources for three list levels, where each is
 * a list of settings with the nearest first: the place's own, those of the master's matching
 * place, and the general text styles. readLevel and readMark search that list for one property at
 * a time, so a size may come from the place and its colour from the master. Lengths are multiplied
 * by `context.k`, which takes them from the file's units to those of the page.
 */
import { lookUp } from '../../../../shared/basics/look-up'
import { bulletGlyph } from '../../../../shared/office/bullet-glyph'
import type { Box } from '../../../../shared/slides/elements'
import { titleTypes } from '../../../../shared/slides/own-layouts'
import type { LevelLook, PlaceLook } from '../../../../shared/slides/template-designs'
import { boxOf, limited, seenBox } from '../../layouts/pieces/geometry'
import { colorChild } from '../drawing/colors'
import { pictureIn, shadowOfLetters } from '../drawing/paint'
import { nodeBox, slideMapping } from '../drawing/placement'
import { clipIn } from '../drawing/shapes'
import { alignOf, boldOf, capsOf, colorOf, faceOf, letterOf, sizeOf, textOf } from '../drawing/text'
import type { PartContext } from '../drawing/theme'
import { attribute, child, children, firstOf, flag, type Node, share, whole } from '../nodes'
import { type Placeholder, placeholderBox, plateOf } from '../placeholders'

/** The master that a layout's places inherit from. */
export interface MasterPlaces {
  placeholders: Placeholder[]
  /** Its pictures, by relationship id. */
  rels: Record<string, string>
}

/** What somebody who types into a new slide's place gets there. */
export function readPlaceLook(
  placeholder: Placeholder,
  kind: PlaceLook['kind'],
  master: MasterPlaces,
  context: PartContext,
  media: Record<string, string>,
): PlaceLook | undefined {
  const { type, idx, sp } = placeholder
  const above = placeAbove(placeholder, master)
  // A place that has no frame of its own stands where the master's does. If neither has one, there
  // is no look to answer.
  const outer = firstOf([sp, above], shape => nodeBox(shape, slideMapping(context.k)))
  // What lies in the box decides nothing: only its own settings are inherited.
  const alike = above ? [{ type: inheritsAs(type), idx: '', sp: above }] : []
  // The type is mapped on both sides and the master's shape goes in with an empty idx, so that the
  // two match by type alone.
  const box = placeholderBox({ ...placeholder, type: inheritsAs(type) }, alike, context)
  if (!outer || !box) return undefined
  // The first level's sources are used again below, as the measure for the sizes of the deeper
  // ones.
  const sources = [1, 2, 3].map(n => levelSources(placeholder, n, master, context))
  const levels = sources.map(own => ({
    ...readLevel(own, context, media),
    inStep: sizeInStep(own, sources[0] ?? [], context),
  }))
  const rim = kind === 'picture' ? plateOf(placeholder, master.placeholders, context, false) : undefined
  const direction = firstOf([sp, above], shape => attribute(child(shape, 'txBody', 'bodyPr'), 'vert'))
  return {
    kind,
    name: attribute(child(sp, 'nvSpPr', 'cNvPr'), 'name') ?? '',
    mark: {
      type: type === 'body' && !attribute(markOf(sp), 'type') ? undefined : type,
      idx: idx || undefined,
      ...(rim && { isOutlined: true }),
    },
    // The name of an axis stands upright; a list never does.
    box: inDirection(kind === 'text' && outer.rot ? { ...box, turn: outer.rot } : box, direction),
    outer: boxOf(outer),
    levels,
    plate: plateOf(placeholder, master.placeholders, context),
    // Whatever fills the place has its rim from there.
    ...(kind === 'picture' && { clip: clipOf([sp, above], outer, context), rim: rim && { ...rim, tpl: true } }),
    sample: children(child(sp, 'txBody', 'p'), 'r', 'fld', 'br')
      .map(run => lookUp({ fld: '#', br: '\n' }, run.localName) ?? textOf(run))
      .join(''),
  }
}

/**
 * Where a place sets the size of its first level but not of this one, this one shrinks or grows
 * along with it. With 20 set over a usual 28, a level that is usually 24 gets 20 * 24 / 28, about
 * 17. For the first level itself the answer is always undefined, as `set` and `over` are then the
 * same.
 */
function sizeInStep(own: Source[], first: Source[], context: PartContext): number | undefined {
  const sizesOf = (sources: Source[]) => sources.map(({ level }) => sizeOf(child(level, 'defRPr'), context))
  const [[set, ...usual], [over, ...usualOver]] = [sizesOf(own), sizesOf(first)]
  const [below, above] = [usual, usualOver].map(sizes => sizes.find(size => !!size))
  return set || !over || !below || !above ? undefined : (over * below) / above
}

/** As the nearest of these shapes is outlined that says how. */
export function clipOf(shapes: Node[], box: Box, context: PartContext): PlaceLook['clip'] {
  // A shape without a geometry is passed over, so a place that says nothing of its outline has the
  // master's.
  const settings = shapes.map(shape => child(shape, 'spPr'))
  return clipIn(
    settings.find(one => children(one, 'prstGeom', 'custGeom')[0]),
    box,
    context,
  )
}

const placeAbove = ({ type }: Placeholder, master: MasterPlaces) =>
  master.placeholders.find(one => one.type === inheritsAs(type))?.sp

/** Where a place has the look of its words from, the nearest first. */
export function levelSources(place: Placeholder, n: number, master: MasterPlaces, context: PartContext): Source[] {
  // Footers, slide numbers and dates have no style of their own among the text styles and use the
  // one for other text. Relationship ids count just within the part that holds them, so each
  // source carries the `rels` by which its pictures are found.
  const role = inheritsAs(place.type)
  const styles = child(context.textStyles, `${role === 'title' || role === 'body' ? role : 'other'}Style`)
  const name = `lvl${n}pPr`
  return [
    { level: child(place.sp, 'txBody', 'lstStyle', name), rels: context.rels },
    { level: child(placeAbove(place, master), 'txBody', 'lstStyle', name), rels: master.rels },
    { level: child(styles, name), rels: master.rels },
  ]
}

const markOf = (sp: Element) => child(sp, 'nvSpPr', 'nvPr', 'ph')

/**
 * Types not named here, such as pictures, charts or subtitles that `titleTypes` leaves out,
 * inherit from the master's body.
 */
const inheritsAs = (type: string) =>
  titleTypes.includes(type) ? 'title' : ['ftr', 'sldNum', 'dt'].includes(type) ? type : 'body'

/** Its lines may run downwards, whole or letter by letter. The box is then that of lines which are turned. */
export function inDirection(box: PlaceLook['box'], direction = 'horz'): PlaceLook['box'] {
  // Horizontal text has no turn in this table and leaves with its box unchanged, as does a box
  // that already runs downwards, which would otherwise be turned twice.
  const turn = lookUp({ eaVert: 90, vert: 90, vert270: 270 }, direction)
  if (!turn || box.downwards) return box
  // A quarter turn to either side covers the same area, so 90 serves for 270 too; `turn` keeps the
  // real direction.
  return { ...box, ...seenBox({ ...boxOf(box), turn: 90 }), turn, ...(direction === 'eaVert' && { downwards: true }) }
}

interface Source {
  level: Node
  rels: Record<string, string>
}

export function readLevel(sources: Source[], context: PartContext, media: Record<string, string>): LevelLook {
  const levels = sources.map(({ level }) => level)
  const runs = levels.map(level => child(level, 'defRPr'))
  // Sizes fall back to 18 points, at 12700 file units to a point.
  const size = firstOf(runs, run => sizeOf(run, context)) ?? 18 * 12700 * context.k
  const length = (name: string) => (firstOf(levels, level => whole(level, name)) ?? 0) * context.k
  // Answers either fixed points or a share of the line. Fixed values are in hundredths of a point,
  // 127 file units each, so 1200 is 12 points. A line spacing of 0 becomes 1 in the result.
  const space = (name: string) => {
    const said = firstOf(levels, level => child(level, name))
    const points = child(said, 'spcPts')
    return points ? { points: (whole(points, 'val') ?? 0) * 127 * context.k } : share(child(said, 'spcPct'), 'val')
  }
  // Here a share is turned into a length, with a line taken as 1.2 times the size: 0.2 at size 20
  // gives 1.2 * 0.2 * 20 = 4.8.
  const gap = (name: string) => {
    const said = space(name)
    return typeof said === 'number' ? 1.2 * said * size : said.points
  }
  // The first line's indent is usually negative and counts from this margin. With a margin of 30
  // and an indent of -20 the mark stands at 10, and it never goes left of 0.
  const indent = Math.max(0, length('marL'))
  // The first tab stop decides; without one, the text after a tab starts one inch in, which is
  // 914400 file units.
  const tab = firstOf(levels, level => child(level, 'tabLst', 'tab'))
  const face = (script: 'latin' | 'ea' | 'cs') => firstOf(runs, run => faceOf(run, script, context))
  return {
    size,
    color: firstOf(runs, run => colorOf(run, context)),
    bold: firstOf(runs, boldOf),
    italic: firstOf(runs, run => flag(run, 'i')),
    underline: (firstOf(runs, run => attribute(run, 'u')) ?? 'none') !== 'none',
    caps: firstOf(runs, capsOf),
    letter: firstOf(runs, run => letterOf(run, context)),
    casts: shadowOfLetters(runs, context),
    face: { latin: face('latin'), ea: face('ea'), cs: face('cs') },
    align: firstOf(levels, alignOf),
    turnedAlign: turnedAlign(levels),
    indent,
    markAt: Math.max(0, indent + length('indent')),
    tabAt: (whole(tab, 'pos') ?? 914_400) * context.k,
    ...(attribute(tab, 'algn') === 'r' && { endsAtTab: true }),
    pitch: space('lnSpc') || 1,
    before: gap('spcBef'),
    after: gap('spcAft'),
    mark: readMark(sources, context, media),
  }
}

/** Right is only where Arabic begins, unless a place is set to the right that says nothing of its direction. */
function turnedAlign(levels: Node[]): LevelLook['align'] {
  // If no source names a direction this is -1, which finds no level, and the next check answers
  // undefined.
  const directed = levels.findIndex(level => flag(level, 'rtl') !== undefined)
  const aligned = levels.findIndex(alignOf)
  if (flag(levels[directed], 'rtl') !== true) return undefined
  const align = alignOf(levels[aligned]) ?? 'l'
  // A right alignment is kept just where it comes from a nearer source than the direction. A place
  // set to the right under a master with `rtl` has 0 and 1 and stays right; where the master sets
  // both, it is 1 and 1 and turns into left.
  return align === 'r' && aligned >= directed ? 'l' : align
}

function readMark(sources: Source[], context: PartContext, media: Record<string, string>): LevelLook['mark'] {
  const levels = sources.map(({ level }) => level)
  const signOf = (level: Node) => children(level, 'buNone', 'buAutoNum', 'buChar', 'buBlip')[0]
  // The nearest source that says anything of a mark decides, and `buNone` counts: a place can so
  // switch off the master's bullet.
  const source = sources.find(({ level }) => signOf(level))
  const sign = signOf(source?.level)
  if (!sign || sign.localName === 'buNone') return undefined
  // Typeface, size and colour are looked up apart from the sign, as a place may recolour a bullet
  // that the master chose.
  const typeface = firstOf(levels, level => faceOf(level, 'buFont', context)) ?? ''
  const size = firstOf(levels, level => child(level, 'buSzPct'))
  const color = colorChild(
    firstOf(levels, level => children(level, 'buClr', 'buClrTx')[0]),
    context.pal,
  )?.c
  // The picture's id is resolved with the `rels` of the source that named it, since the same id
  // may mean another file elsewhere. If its media isn't at hand, the text below still gives a
  // bullet.
  const part = sign.localName === 'buBlip' && pictureIn(sign, source?.rels ?? {})
  return {
    text: bulletGlyph(attribute(sign, 'char') ?? '•', typeface),
    scale: size ? limited(share(size, 'val'), 0.25, 4) : 1,
    color,
    typeface,
    ...(sign.localName === 'buAutoNum' && { counting: attribute(sign, 'type') ?? 'arabicPeriod' }),
    ...(part && media[part] && { picture: { part, src: media[part] } }),
  }
}
