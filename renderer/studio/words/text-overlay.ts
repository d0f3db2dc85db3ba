/*
 * Draws one text of an edit into the frame at a given time, and tells which box it takes once it
 * has come. The style, size and font are chosen first, and the text is shrunk until its box fits
 * or a lower limit is reached. Then it is laid out and painted, either as wrapped lines or, for a
 * lower third, as a band with a name and a role. All steps share the font on the context: it must
 * be set before anything is measured. The scale found for a text is kept, so that later frames
 * skip the search.
 */
import { clamp } from '../../../shared/basics/values'
import type { EditText, FramePosition, TextStyle } from '../../../shared/studio/edit-spec'
import { anchorBox, type Box, type Context, clipTo, fillBox, isolated, type Size, scaleAbout } from '../picture/canvas'
import { sansFontStack, serifFontStack } from './fonts'
import { directionOf, writeOutlined } from './outline'
import { type TextMotion, textMotion } from './text-motion'
import { wrapTextLines } from './wrap-lines'

interface Style {
  /** The font size in a 1080p frame. */
  size: number
  weight: number
  position: FramePosition
  /** From line to line, in font sizes. Default 1.3. */
  leading?: number
  /** How much of the frame's width a line may take. Default 0.84. */
  measure?: number
  /** From the frame's edge, as a part of its height. Default: 0.07 of its shorter side. */
  margin?: number
  /** Default white. */
  colour?: string
  /** What it stands on, in font sizes. */
  plate?: { padX: number; padY: number; radius: number; fill: string }
}

/**
 * An endless radius gives fully round ends, because drawLines caps it at half the width or height
 * of the plate.
 */
const pill = Number.POSITIVE_INFINITY

const styles: Record<TextStyle, Style> = {
  title: { size: 92, weight: 700, position: 'center', leading: 1.18 },
  subtitle: { size: 52, weight: 500, position: 'center' },
  caption: {
    size: 38,
    weight: 500,
    position: 'bottom',
    margin: 0.08,
    plate: { padX: 0.75, padY: 0.45, radius: 0.35, fill: 'rgba(12,12,14,0.62)' },
  },
  'lower-third': { size: 46, weight: 600, position: 'bottom-left' },
  label: {
    size: 30,
    weight: 600,
    position: 'top-left',
    measure: 0.5,
    colour: '#111111',
    plate: { padX: 0.7, padY: 0.38, radius: pill, fill: 'rgba(255,255,255,0.94)' },
  },
}

/** A text as it is drawn now. Lengths are pixels. */
interface Lettering extends TextMotion {
  style: Style
  /** What one pixel of a 1080p frame is to it. */
  unit: number
  size: number
  family: string
  position: FramePosition
  margin: number
}

/**
 * The direction, colour, opacity, shift and scale set on the way are still on the context when
 * this returns.
 */
export function drawTextOverlay(context: Context, text: EditText, time: number): void {
  // The motion is spread last, so its text, opacity and scale replace the resting ones. The size
  // has been fitted to the whole text by then, so a text that is being typed does not shrink as it
  // grows.
  const lettering = { ...letteringOf(context, text), ...textMotion(text, time) }
  if (!lettering.text) return // not yet typed
  // Taken from the whole text and not from the part typed so far, so that typing cannot turn it
  // around.
  context.direction = directionOf(text.text)
  context.fillStyle = lettering.style.colour ?? '#ffffff'
  if (text.color) context.fillStyle = text.color // what is no colour leaves the one before
  context.globalAlpha = lettering.opacity
  // The shift is given for a 1080p frame: 26 becomes 52 pixels when the unit is 2.
  context.translate(0, lettering.shift * lettering.unit)
  if (text.style === 'lower-third') drawBand(context, bandOf(context, lettering), lettering)
  else drawLines(context, linesOf(context, lettering), lettering)
}

/** Where a text stands once it has come. */
export function boxOfText(context: Context, text: EditText): Box {
  // No motion goes in, so the box is that of the whole text at rest, whatever the time. The font
  // on the context changes all the same.
  return boxOf(context, text, letteringOf(context, text))
}

const boxOf = (context: Context, text: EditText, lettering: Lettering) =>
  (text.style === 'lower-third' ? bandOf : linesOf)(context, lettering).box

/**
 * Found scales by text object. A text that changes must come as a new object to be fitted again.
 */
const fittingScales = new WeakMap<EditText, number>()

/** A text that would leave the frame, as in an upright video, gets smaller. Sets the font, which all measures depend on. */
function letteringOf(context: Context, text: EditText): Lettering {
  // Tries 1, 0.95, 0.9025 and so on. With a scale already found, the first pass returns, but it
  // still has to run because it sets the font.
  for (let scale = fittingScales.get(text) ?? 1; ; scale *= 0.95) {
    const lettering = scaledLettering(context, text, scale)
    // At a scale of 0.1 or less the search ends even if the box still sticks out, otherwise it
    // might go on without end.
    if (!fittingScales.has(text) && scale > 0.1 && !isInside(context.canvas, boxOf(context, text, lettering))) continue
    fittingScales.set(text, scale)
    return lettering
  }
}

function isInside({ width, height }: Size, box: Box): boolean {
  const edge = 0.03 * Math.min(width, height)
  // The smallest of the four gaps to the frame's edges decides, and it is negative where the box
  // sticks out. In a frame of 1920 × 1080 it must be at least 32.4 pixels.
  return Math.min(box.x, box.y, width - box.x - box.width, height - box.y - box.height) >= edge
}

function scaledLettering(context: Context, text: EditText, scale: number): Lettering {
  const { width, height } = context.canvas
  const style = styles[text.style ?? 'title']
  // The shorter side counts, so an upright frame of 1080 × 1920 has the unit 1 too. With a text
  // size of 2 and a scale of 0.95 it is 1.9, which makes a title 174.8 pixels high.
  const unit = (Math.min(width, height) / 1080) * clamp(text.size ?? 1, 0.4, 3) * scale
  const size = style.size * unit
  const family = text.font === 'serif' ? serifFontStack : sansFontStack
  // Must come before linesOf and bandOf, which measure in this font.
  context.font = `${style.weight} ${size}px ${family}`
  return {
    ...{ text: text.text, opacity: 1, arrived: 1, shift: 0, scale: 1 },
    style,
    unit,
    size,
    family,
    position: text.position ?? style.position,
    margin: style.margin ? style.margin * height : 0.07 * Math.min(width, height),
  }
}

function linesOf(context: Context, { text, style, size, position, margin }: Lettering) {
  const { leading = 1.3, measure = 0.84, plate } = style
  const lines = wrapTextLines(context, text, measure * context.canvas.width)
  const [step, padX, padY] = [leading * size, (plate?.padX ?? 0) * size, (plate?.padY ?? 0) * size]
  // An empty text still gets a box, one pixel wide and one line high before the padding.
  const width = Math.max(1, ...lines.map(line => context.measureText(line).width)) + 2 * padX
  // Part of the space between lines is taken off, since there is no line after the last. One line
  // of a caption at 38 pixels: 49.4 + 34.2 - 6.84 = 76.76.
  const height = step * Math.max(1, lines.length) + 2 * padY - 0.6 * (step - size)
  return { lines, step, padX, padY, box: anchorBox(position, context.canvas, { width, height }, margin) }
}

function drawLines(context: Context, layout: ReturnType<typeof linesOf>, lettering: Lettering): void {
  const { lines, step, padX, padY, box } = layout
  const { style, size, position, scale } = lettering
  const { x: left, y: top, width, height } = box
  scaleAbout(context, box, scale)
  if (style.plate) {
    const { fill, radius } = style.plate
    // The fill of the plate must not stay on the context, because the letters are painted with the
    // colour set before.
    isolated(context, () => {
      context.fillStyle = fill
      context.beginPath()
      context.roundRect(left, top, width, height, Math.min(radius * size, width / 2, height / 2))
      context.fill()
    })
  }
  // Asks the context and not the text for the colour, so one that the context did not accept
  // counts as the style's own.
  const outlined = !style.plate && isLight(context.fillStyle)
  const align = position.endsWith('left') ? 'left' : position.endsWith('right') ? 'right' : 'center'
  const x = left + { left: padX, center: width / 2, right: width - padX }[align]
  context.textAlign = align
  for (const [i, line] of lines.entries()) {
    // The baseline of the first line is 0.92 of the size below the padding. For a title at 92
    // pixels that is 84.64, and 193.2 for the second line.
    const y = top + padY + 0.92 * size + i * step
    if (outlined) writeOutlined(context, line, x, y, 0.6 * size)
    else context.fillText(line, x, y)
  }
}

/** A name, and below it a role, on a band. */
function bandOf(context: Context, { text, unit, size, family, position, margin }: Lettering) {
  // The first line is the name. All further lines become one role, joined by blanks, and without a
  // role the band is lower.
  const [name = '', ...rest] = text.split(/\r?\n/)
  const role = rest.join(' ').trim()
  const [padding, bar, roleSize] = [22 * unit, 6 * unit, 0.66 * size]
  const [nameFont, roleFont] = [context.font, `400 ${roleSize}px ${family}`]
  // Measuring changes the font of the context. The role is therefore measured before the name: the
  // name's font is left set, and drawBand paints the name with it.
  const widthOf = (line: string, font: string) => Object.assign(context, { font }).measureText(line).width
  const width = Math.max(widthOf(role, roleFont), widthOf(name, nameFont)) + 2 * padding + bar
  const height = 1.25 * size + (role ? 1.45 * roleSize : 0) + 1.2 * padding
  const box = anchorBox(position, context.canvas, { width, height }, margin)
  return { name, role, padding, bar, roleSize, roleFont, box }
}

/** It opens from the side where its words begin. */
function drawBand(context: Context, band: ReturnType<typeof bandOf>, { size, arrived }: Lettering): void {
  const { name, role, padding, bar, roleSize, roleFont, box } = band
  const colour = context.fillStyle
  const isLeftwards = context.direction === 'rtl'
  const right = box.x + box.width
  // A part of the band that begins where the words begin: with 100 pixels of a band from 0 to 400,
  // it starts at 0, or at 300 when the text runs leftwards.
  const fromStart = (width: number) => ({ ...box, width, x: isLeftwards ? right - width : box.x })
  isolated(context, () => {
    clipTo(context, fromStart(box.width * arrived + 1))
    const ends: [number, number] = isLeftwards ? [right, box.x] : [box.x, right]
    const shade = context.createLinearGradient(ends[0], 0, ends[1], 0)
    shade.addColorStop(0, 'rgba(10,10,12,0.72)')
    shade.addColorStop(1, 'rgba(10,10,12,0.38)')
    fillBox(context, box, shade)
    fillBox(context, fromStart(bar), colour)
  })
  // "start" follows the direction of the context, so in a text that runs leftwards x is the right
  // end of the words.
  context.textAlign = 'start'
  const [x, top] = [isLeftwards ? right - bar - padding : box.x + bar + padding, box.y + 0.6 * padding]
  context.fillText(name, x, top + size)
  context.font = roleFont
  // Multiplied and not set, so the role stays fainter than the name while both fade.
  context.globalAlpha *= 0.82
  context.fillText(role, x, top + 1.25 * size + 1.1 * roleSize)
}

/** The context gives a colour as "#rrggbb", or as "rgba(…)" when one sees through it. */
function isLight(colour: Context['fillStyle']): boolean {
  // "#ff8000" gives 255, 128 and 0. Of "rgba(…)" only the first three numbers are used, so the
  // opacity plays no part.
  const numbers = String(colour).match(/^#/)
    ? String(colour)
        .match(/[\da-f]{2}/gi)
        ?.map(hex => Number.parseInt(hex, 16))
    : String(colour).match(/\d+/g)?.map(Number)
  const [red = 0, green = 0, blue = 0] = numbers ?? []
  // Green weighs most: pure green comes to about 182 and is light, pure red to about 54 and is
  // not.
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue > 128
}
