import type { Rgb } from './glow-color'
import { knobWidth } from './slider-places'

export interface Glow {
  /** From 0 to 1: how near the knob is to the top, how far the field has opened, and where the knob is on its way. */
  maxness: number
  bloom: number
  progress: number
  /** The knob's middle, px from the left edge. */
  place: number
  /** Seconds; 0 while nothing may move. */
  time: number
  accent: Rgb
  second: Rgb
}

const cell = 4
const square = 3

/** At the top of the scale the plain fill gives way to a field of small squares that glitter behind the knob. */
export function paintGlow(context: CanvasRenderingContext2D, width: number, height: number, glow: Glow): void {
  const { maxness, bloom, progress, place } = glow
  const { canvas } = context
  context.clearRect(0, 0, canvas.width, canvas.height)
  const rising = smoothstep(0, 0.1, progress)
  if ((maxness < 0.01 && bloom < 0.01) || place <= 0.3 * knobWidth || rising < 0.01) return

  const scale = canvas.width / width
  const rows = Math.floor((height - cell) / cell)
  const top = (height - cell * rows) / 2
  const size = Math.max(2, Math.round(square * scale))
  for (let column = 0; column < Math.ceil(place / cell); column++) {
    const along = (column * cell + 2) / place
    const light = lightOfColumn(column, along, glow)
    for (let row = 0; row < rows; row++) {
      const shown = revealOf(column, row, along, bloom)
      const paint = shown > 0 && paintOf(column, row, along, light, rising, glow)
      if (!paint) continue
      const side = shown < 1 ? Math.max(1, Math.round(size * (0.35 + 0.65 * shown))) : size
      const inset = (size - side) / 2
      context.fillStyle = `rgba(${paint.color.map(Math.trunc).join(',')},${(paint.alpha * shown).toFixed(3)})`
      context.fillRect(
        Math.round((column * cell + 0.5) * scale + inset),
        Math.round((top + row * cell + 0.5) * scale + inset),
        side,
        side,
      )
    }
  }
}

interface ColumnLight {
  base: number
  /** The strength of a wave of light that runs to the right. */
  shine: number
}

function lightOfColumn(column: number, along: number, { place, progress, maxness, time }: Glow): ColumnLight {
  const nearKnob = smoothstep(place - 34, place - 4, column * cell)
  const wave = (along - ((0.38 * time) % 1.35) + 0.12) * 4.2
  return {
    base: along ** 1.5 * (0.5 + 0.35 * progress) + 0.45 * nearKnob,
    shine: maxness * Math.exp(-(wave ** 2)),
  }
}

/** Squares open in a scattered order, the leftmost last. */
function revealOf(column: number, row: number, along: number, bloom: number): number {
  const from = 0.08 + 0.92 * (0.72 * hash(column + 31, row + 7) + 0.28 * (1 - along))
  return smoothstep(from - 0.14, from, 1 - (1 - bloom) ** 2)
}

// biome-ignore format: a matrix
const bayer = [
  0, 8, 2, 10,
  12, 4, 14, 6,
  3, 11, 1, 9,
  15, 7, 13, 5,
]

/** Undefined for a square that stays dark. */
function paintOf(
  column: number,
  row: number,
  along: number,
  { base, shine }: ColumnLight,
  rising: number,
  { progress, maxness, time, accent, second }: Glow,
): { color: Rgb; alpha: number } | undefined {
  const own = hash(column, row)
  const twinkle =
    time === 0 ? 0.5 : 0.5 + 0.5 * Math.sin(time * (1.2 + 2.6 * own) * (0.8 + progress) + 2 * Math.PI * own)
  const value = (base + (twinkle - 0.5) * (0.1 + 0.55 * progress) * 0.42 + 0.75 * shine) * rising
  const threshold = ((bayer[(row % 4) * 4 + (column % 4)] ?? 0) / 16) * 0.88 + 0.1 * own
  if (value <= threshold) return undefined

  const alpha = Math.min(1, Math.max(0, 0.22 + 1.6 * (value - threshold))) * (0.62 + 0.38 * twinkle)
  const color = mix(accent, second, maxness * (0.5 + 0.5 * Math.sin(3.4 * along - 1.7 * time + 0.35 * row)))
  const glitter = own > 0.93 ? (0.35 + 0.65 * progress) * smoothstep(0.72, 1, twinkle) : 0
  const sparkle = Math.min(1, glitter + 0.9 * shine * smoothstep(0.6, 1, own))
  return { color: mix(color, [255, 255, 255], sparkle), alpha: Math.min(1, alpha + 0.3 * sparkle) }
}

function mix(one: Rgb, other: Rgb, share: number): Rgb {
  return one.map((channel, i) => channel + ((other[i] ?? 0) - channel) * share) as Rgb
}

export function smoothstep(from: number, to: number, value: number): number {
  const t = Math.min(1, Math.max(0, (value - from) / (to - from)))
  return t * t * (3 - 2 * t)
}

/** A number from 0 to 1 that always belongs to the same square. */
function hash(column: number, row: number): number {
  const seed = (column * 374_761_393 + row * 668_265_263) | 0
  const stirred = Math.imul(seed ^ (seed >>> 13), 1_274_126_177)
  return ((stirred ^ (stirred >>> 16)) >>> 0) / 4_294_967_295
}
