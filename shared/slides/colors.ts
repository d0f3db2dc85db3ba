import { clamp } from '../basics/values'

/** Exactly "#" and six hexadecimal digits. */
export function isHexColor(value: unknown): value is string {
  return typeof value === 'string' && /^#[\da-f]{6}$/i.test(value)
}

/** Red, green and blue of "#RRGGBB", each 0 to 255. */
export function channelsOf(color: string): [number, number, number] {
  const channel = (at: number) => Number.parseInt(color.replace('#', '').slice(at, at + 2), 16)
  return [channel(0), channel(2), channel(4)]
}

export function colorOfChannels(channels: readonly number[]): string {
  const digits = channels.map(value =>
    Math.round(clamp(value, 0, 255))
      .toString(16)
      .padStart(2, '0'),
  )
  return `#${digits.join('').toUpperCase()}`
}

/** How bright it looks, 0 to 1. */
export function luminance(color: string): number {
  const linear = (value: number) => (value <= 0.03928 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4)
  const [red, green, blue] = channelsOf(color)
  return 0.2126 * linear(red / 255) + 0.7152 * linear(green / 255) + 0.0722 * linear(blue / 255)
}

/** How well one colour can be read on the other: from 1, for two that look alike, to 21. */
export function contrast(one: string, other: string): number {
  const ratio = (luminance(one) + 0.05) / (luminance(other) + 0.05)
  return Math.max(ratio, 1 / ratio)
}

/** The strength of a colour, 0 for a grey to 255. */
export function chroma(color: string): number {
  return Math.max(...channelsOf(color)) - Math.min(...channelsOf(color))
}

/** How far apart two colours are, by their channels. */
export function colorDistance(one: string, other: string): number {
  const channels = channelsOf(other)
  return Math.hypot(...channelsOf(one).map((value, i) => value - (channels[i] ?? 0)))
}

/** How far apart two hues are, 0 to 0.5. Tones of one colour have the same. */
export function hueDistance(one: string, other: string): number {
  const [a, b] = [one, other].map(color => rgbToHsl(...channelsOf(color))[0]) as [number, number]
  return Math.min(Math.abs(a - b), 1 - Math.abs(a - b))
}

/** Hue, saturation and lightness, each 0 to 1, of channels of 0 to 255. */
export function rgbToHsl(red: number, green: number, blue: number): [number, number, number] {
  const [most, least] = [Math.max(red, green, blue), Math.min(red, green, blue)]
  const [spread, lightness] = [most - least, (most + least) / 510]
  if (spread === 0) return [0, 0, lightness]
  const sixths =
    most === red ? (green - blue) / spread + 6 : most === green ? (blue - red) / spread + 2 : (red - green) / spread + 4
  return [(sixths % 6) / 6, spread / 255 / (1 - Math.abs(2 * lightness - 1)), lightness]
}

/** A weight of 1 gives `a`, of 0 `b`. */
export function mixColor(a: string, b: string, weight: number): string {
  const other = channelsOf(b)
  return colorOfChannels(channelsOf(a).map((value, i) => value * weight + (other[i] ?? 0) * (1 - weight)))
}
