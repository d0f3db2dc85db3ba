/*
 * Writes colours, fills, outlines, shadows and typefaces as DrawingML strings. Fixed colours go
 * through color, whether for a fill, a gradient stop or a shadow, while schemeFill refers to the
 * theme instead. The two kinds of outline, border and penStroke, give noOutline for a pen without
 * a stroke.
 */
import { clamp } from '../../../../shared/basics/values'
import { el, wrap } from '../../../../shared/office/write-xml'
import type { Gradient, LineDash, Pen, Shadow } from '../../../../shared/slides/elements'
import { angle, emu, penWidth, percent, type Scaled } from './units'

export const noFill = '<a:noFill/>'

export function color(value = '', opacity = 1): string {
  // Six hex digits are expected. Of eight the last two are dropped, so #1a2b3c80 gives 1A2B3C, and
  // an empty value gives black.
  const val = value.replace('#', '').toUpperCase().slice(0, 6).padEnd(6, '0')
  return el('a:srgbClr', { val }, opacity < 1 && el('a:alpha', { val: percent(Math.max(0, opacity)) }))
}

export function solidFill(value: string | undefined, opacity?: number): string {
  return wrap('a:solidFill', color(value, opacity))
}

/** In a colour of the theme. */
export function schemeFill(role: string): string {
  return wrap('a:solidFill', el('a:schemeClr', { val: role }))
}

export function writeGradientFill(gradient: Gradient, opacity = 1): string {
  // Sorting makes a copy, so the caller's gradient keeps its order. The opacities multiply: a stop
  // of 0.5 in a fill of 0.5 gets 0.25.
  const stops = gradient.stops
    .toSorted((one, other) => one.pos - other.pos)
    .map(stop => el('a:gs', { pos: percent(clamp(stop.pos, 0, 1)) }, color(stop.color, (stop.alpha ?? 1) * opacity)))
  // On the page an angle of 0 points up, here to the right.
  return el(
    'a:gradFill',
    { rotWithShape: 1 },
    wrap('a:gsLst', ...stops),
    el('a:lin', { ang: angle(gradient.angle - 90), scaled: 0 }),
  )
}

/**
 * Says outright that there is no line, as a shape that leaves it out may take one from its style
 * or place.
 */
export const noOutline = wrap('a:ln', noFill)

/** Around a box. */
export function border({ stroke, strokeAlpha, strokeW, dash }: Pen, scale: Scaled): string {
  if (!stroke) return noOutline
  // A width of 0 counts as 1 here, whereas penStroke replaces only a missing width, with 1.5.
  return el('a:ln', { w: penWidth(strokeW || 1, scale) }, solidFill(stroke, strokeAlpha), dashes(dash))
}

/** Along a line or a curve: with round ends, flat ones or heads. */
export function penStroke(
  { stroke, strokeAlpha, strokeW = 1.5, dash, isFlat, arrow, arrowStart, headSize }: Pen,
  scale: Scaled,
): string {
  if (!stroke) return noOutline
  const length = headSize ? { small: 'sm', large: 'lg' }[headSize] : 'med'
  const head = { type: 'triangle', w: length, len: length }
  // The schema fixes the order of fill, dashes, join and heads. In DrawingML the head end is where
  // a line starts, so `arrow`, at its finish, becomes the tail end.
  return el(
    'a:ln',
    { w: penWidth(strokeW, scale), cap: isFlat ? 'flat' : 'rnd' },
    solidFill(stroke, strokeAlpha),
    dashes(dash),
    '<a:round/>',
    arrowStart && el('a:headEnd', head),
    arrow && el('a:tailEnd', head),
  )
}

function dashes(dash: LineDash | undefined): string {
  return dash ? el('a:prstDash', { val: dash === 'dot' ? 'sysDot' : 'dash' }) : ''
}

export function shadowEffect({ x, y, blur, color: value, alpha }: Shadow, scale: Scaled): string {
  // The offset becomes a distance and a direction, clockwise from the right as y points down: x 3
  // and y 4 give 5 at about 53 degrees.
  const cast = {
    blurRad: emu(blur, scale),
    dist: emu(Math.hypot(x, y), scale),
    dir: x || y ? angle((Math.atan2(y, x) * 180) / Math.PI) : 0,
    algn: 'ctr',
    rotWithShape: 0,
  }
  return wrap('a:effectLst', el('a:outerShdw', cast, color(value, alpha)))
}

/** A face for each kind of script. */
export function typefaces({ latin, ea, cs = latin }: { latin: string; ea: string; cs?: string }): string {
  return el('a:latin', { typeface: latin }) + el('a:ea', { typeface: ea }) + el('a:cs', { typeface: cs })
}
