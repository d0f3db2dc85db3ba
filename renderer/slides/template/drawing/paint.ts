import { lookUp } from '../../../../shared/basics/look-up'
import type { Crop } from '../../../../shared/slides/deck'
import type { Box, Shadow } from '../../../../shared/slides/elements'
import { turned } from '../../layouts/values/turned'
import { type Settings, tag } from '../../markup'
import { attribute, child, children, type Node, share, whole } from '../nodes'
import { colorChild, type ResolvedColor, resolveColor } from './colors'
import type { PictureFill, RadialFill, TemplateFill } from './fills'
import type { PartContext } from './theme'

export interface TemplateLine {
  col: ResolvedColor
  /** The width in points. */
  w: number
  /** The lengths of its dashes and of the gaps between them, in line widths. */
  dash?: number[]
}

/** The child that says how something is filled, if only that it isn't. */
export function fillChild(node: Node): Node {
  return children(node, 'noFill', 'solidFill', 'gradFill', 'blipFill', 'pattFill')[0]
}

function solid(col: ResolvedColor | undefined): TemplateFill | undefined {
  return col && { kind: 'solid', col }
}

/** None where nothing is painted, or nothing that can be read. */
export function readFill(node: Node, context: PartContext, given?: ResolvedColor): TemplateFill | undefined {
  const colorOf = (holder: Node) => colorChild(holder, context.pal, given)
  const kind = node?.localName
  if (kind === 'solidFill') return solid(colorOf(node))
  if (kind === 'pattFill') {
    const [ground, ink] = [colorOf(child(node, 'bgClr')), colorOf(child(node, 'fgClr'))]
    const hatch = attribute(node, 'prst') ?? ''
    return ground?.a === 0 && ink && /Diag|vert|horz/i.test(hatch)
      ? { kind: 'solid', col: ink, hatch }
      : solid(ground ?? ink)
  }
  if (kind === 'blipFill') return readPicture(node, context)
  const stops = children(child(node, 'gsLst'), 'gs').flatMap(stop => {
    const col = colorOf(stop)
    return col ? { pos: share(stop, 'pos'), col } : []
  })
  if (stops.length === 0) return undefined
  const linear = child(node, 'lin')
  const angle = linear ? (whole(linear, 'ang') ?? 0) / 60_000 : 90
  const radial = linear ? undefined : radialIn(child(node, 'path'))
  return { kind: 'grad', stops: stops.sort((a, b) => a.pos - b.pos), angle, radial }
}

function radialIn(path: Node): RadialFill | undefined {
  if (!path) return undefined
  const from = child(path, 'fillToRect')
  const middle = (before: string, after: string) => (share(from, before) + 1 - share(from, after)) / 2
  return { x: middle('l', 'r'), y: middle('t', 'b'), isRound: attribute(path, 'path') === 'circle' }
}

/** The path of the picture that fills a shape or is a bullet. One that a browser can't show stays in the file, and unseen. */
export function pictureIn(holder: Node, rels: PartContext['rels']): string | undefined {
  const embed = [...(child(holder, 'blip')?.attributes ?? [])].find(({ name }) => name.endsWith(':embed'))
  return lookUp(rels, embed?.value)
}

export function readPicture(blipFill: Node, { rels, pal, k }: PartContext): PictureFill | undefined {
  const blip = child(blipFill, 'blip')
  const part = pictureIn(blipFill, rels)
  if (!part) return undefined
  const [source, placed] = [child(blipFill, 'srcRect'), child(blipFill, 'stretch', 'fillRect')]
  // A picture may be cut, leave some of the shape that it fills empty, and reach out of it.
  const cut = (side: string) => share(source, side)
  const out = (side: string) => Math.max(0, -share(placed, side))
  const lost = (side: string, other: string) =>
    cut(side) + ((1 - cut(side) - cut(other)) * out(side)) / (1 + out(side) + out(other))
  const crop: Crop = [lost('l', 'r'), lost('t', 'b'), lost('r', 'l'), lost('b', 't')]
  const faded = child(blip, 'alphaModFix')
  const [dark, light] = child(blip, 'grayscl')
    ? ['#000000', '#FFFFFF']
    : children(child(blip, 'duotone')).flatMap(color => resolveColor(color, pal)?.c ?? [])
  const tile = child(blipFill, 'tile')
  const look: PictureFill['look'] = {
    tile: tile && {
      scale: pixel * k * (share(tile, 'sx') || 1),
      at: lookUp(tilePlaces, attribute(tile, 'algn')) ?? tilePlaces.tl,
    },
    crop,
    alpha: faded && share(faded, 'amt'),
    duotone: dark && light ? [dark, light] : undefined,
  }
  return { kind: 'pic', part, look }
}

/** In EMU, where a picture doesn't say how fine it is. */
const pixel = 9525

/** As CSS calls them. */
const tilePlaces = {
  tl: 'left top',
  t: 'center top',
  tr: 'right top',
  l: 'left center',
  ctr: 'center',
  r: 'right center',
  bl: 'left bottom',
  b: 'center bottom',
  br: 'right bottom',
}

/** One of the theme's fills, in the colour that the reference to it gives. */
export function styledFill(reference: Node, context: PartContext): TemplateFill | undefined {
  const index = whole(reference, 'idx') ?? 0
  const style = index > 1000 ? context.theme.bgFills[index - 1001] : context.theme.fills[index - 1]
  if (style?.localName === 'noFill') return undefined
  const given = colorChild(reference, context.pal)
  return readFill(style, { ...context, rels: {} }, given) ?? solid(given) // a theme's pictures are not read
}

export function shapeFill(spPr: Node, style: Node, context: PartContext): TemplateFill | undefined {
  if (child(spPr, 'grpFill')) return readFill(context.groupFill, context)
  const [own, reference] = [fillChild(spPr), child(style, 'fillRef')]
  if (own) return readFill(own, context)
  return whole(reference, 'idx') ? styledFill(reference, context) : undefined
}

export function readLine(spPr: Node, style: Node, context: PartContext): TemplateLine | undefined {
  const [own, reference] = [child(spPr, 'ln'), child(style, 'lnRef')]
  const index = whole(reference, 'idx') ?? 0
  const given = colorChild(reference, context.pal)
  const styled = context.theme.lines[index - 1]
  const fill =
    readFill(fillChild(own) ?? fillChild(styled), context, given) ?? (!own && index ? solid(given) : undefined)
  const col = fill?.kind === 'solid' ? fill.col : fill?.kind === 'grad' ? fill.stops[0]?.col : undefined
  const width = whole(own, 'w') ?? whole(styled, 'w') ?? 12700
  return col && { col, w: Math.max(0.25, width * context.k), dash: dashesOf(own) }
}

function dashesOf(line: Node): number[] | undefined {
  const own = children(child(line, 'custDash'), 'ds').flatMap(dash => [share(dash, 'd'), share(dash, 'sp')])
  if (own.length > 0) return own
  // "lgDashDot": a long dash and a dot.
  const ready = attribute(child(line, 'prstDash'), 'val') ?? ''
  const [dash, gap] = ready.startsWith('sys') ? [3, 1] : [ready.startsWith('lg') ? 8 : 4, 3]
  return ready.match(/dash|dot/gi)?.flatMap(part => [/dot/i.test(part) ? 1 : dash, gap])
}

/** The shadow of a shape, or of letters. */
export function shadowOf(settings: Node, context: PartContext): Shadow | undefined {
  const cast = child(settings, 'effectLst', 'outerShdw')
  const color = colorChild(cast, context.pal)
  if (!cast || !color) return undefined
  const [x, y] = turned([(whole(cast, 'dist') ?? 0) * context.k, 0], (whole(cast, 'dir') ?? 0) / 60_000)
  return { x, y, blur: (whole(cast, 'blurRad') ?? 0) * context.k, color: color.c, alpha: color.a }
}

/** Every drawing is a picture of its own with one fill, so one id serves them all. `size`: of the shape. */
export function svgPaint(fill: TemplateFill | undefined, size: Pick<Box, 'w' | 'h'>): { attr: Settings; defs: string } {
  if (fill?.kind === 'solid') {
    const defs = fill.hatch === undefined ? '' : tag('defs', {}, hatching(fill.hatch, fill.col.c))
    return { attr: { fill: defs ? 'url(#fill)' : fill.col.c, 'fill-opacity': fill.col.a }, defs }
  }
  if (fill?.kind !== 'grad') return { attr: { fill: 'none' }, defs: '' }
  const stops = fill.stops.map(({ pos, col }) =>
    tag('stop', { offset: pos, 'stop-color': col.c, 'stop-opacity': col.a }),
  )
  const [x, y] = turned([0.5, 0], fill.angle)
  const gradient = fill.radial
    ? tag('radialGradient', { id: 'fill', ...ringsOf(fill.radial, size) }, ...stops)
    : tag('linearGradient', { id: 'fill', x1: 0.5 - x, y1: 0.5 - y, x2: 0.5 + x, y2: 0.5 + y }, ...stops)
  return { attr: { fill: 'url(#fill)' }, defs: tag('defs', {}, gradient) }
}

/** About as fine as Office has them. */
function hatching(kind: string, color: string): string {
  const turn = /UpDiag/.test(kind) ? -45 : /DnDiag/.test(kind) ? 45 : /vert/i.test(kind) ? 90 : 0
  const line = tag('rect', { width: 4.25, height: /^(wd|dk)/.test(kind) ? 1.2 : 0.6, fill: color })
  const tile = { id: 'fill', width: 4.25, height: 4.25, patternUnits: 'userSpaceOnUse' }
  return tag('pattern', { ...tile, patternTransform: `rotate(${turn})` }, line)
}

/** Round ones end in the farthest corner. */
function ringsOf({ x, y, isRound }: RadialFill, { w, h }: Pick<Box, 'w' | 'h'>): Settings {
  if (!isRound) return { cx: x, cy: y }
  const farthest = Math.hypot(Math.max(x, 1 - x) * w, Math.max(y, 1 - y) * h)
  return { gradientUnits: 'userSpaceOnUse', cx: x * w, cy: y * h, r: farthest }
}
