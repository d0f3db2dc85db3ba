/*
 * Turns the colours, borders, strokes and crops that a model writes in many spellings into the few
 * forms that a deck stores. `parseColor` serves fills, borders and lines alike, and its two empty
 * answers differ: an empty string is a wish for no colour, while undefined means that nothing
 * readable was found. Values that can't be read raise no error here; they become undefined.
 */
import { lookUp } from '../../../shared/basics/look-up'
import { namedColors } from '../../../shared/basics/named-colors'
import { isRecord, listOf } from '../../../shared/basics/values'
import { colorOfChannels } from '../../../shared/slides/colors'
import type { BoxStyle, ColorRole, Crop, Stroke } from '../../../shared/slides/deck'
import { cappedPositive, dashStyle, type Fields, given, numberOf, present, vocabulary } from './fields'

/** "#RRGGBB" of six digits. A deck's style takes nothing else. */
export function hexColor(value: unknown): string | undefined {
  const digits = typeof value === 'string' && /^#?([\da-f]{6})$/i.exec(value.trim())?.[1]
  return digits ? `#${digits.toUpperCase()}` : undefined
}

const roleOf = vocabulary<ColorRole>({
  accent: 'accent primary main',
  accent2: 'accent2 secondary',
  title: 'title titles heading',
  text: 'text',
  muted: 'muted',
  surface: 'surface',
  line: 'line',
  bg: 'bg background page',
  onAccent: 'onaccent on-accent',
})

/** "#RRGGBB" or a role of the theme. Empty where the model said that there is to be no colour. */
export function parseColor(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined
  // Without blanks "light gray" is one word to look up, and "rgb(300, 0, 0)" fits the pattern
  // below.
  const text = value.toLowerCase().replace(/\s+/g, '')
  if (text === 'none' || text === 'transparent') return ''
  // `\w` skips the "#", so "#f00" is doubled to "#ff0000".
  if (/^#?[\da-f]{3}$/.test(text)) return hexColor(text.replace(/\w/g, '$&$&'))
  // Two digits of opacity may follow and are dropped: "11223344" gives "#112233".
  const long = /^(#?[\da-f]{6})(?:[\da-f]{2})?$/.exec(text)
  if (long) return hexColor(long[1])
  const channels = /^rgba?\((\d+),(\d+),(\d+)/.exec(text)
  return channels ? colorOfChannels(channels.slice(1).map(Number)) : (roleOf(text) ?? lookUp(namedColors, text))
}

/** `fillNames`: the fields that may hold the fill. The first that answers counts, also when it says "none". */
export function normalizeBoxStyle(element: Fields, fillNames: string[]): BoxStyle {
  const border = borderOf(present(element, 'border', 'stroke', 'borderColor', 'outline'))
  const radius = given(element, 'radius', 'rx', 'cornerRadius', 'borderRadius')
  // Fields of their own win over what the border's shorthand says, and `rounded: true` wins over
  // any radius.
  return {
    fill: fillNames.map(name => parseColor(element[name])).find(color => color !== undefined),
    border: parseColor(border.color),
    borderWidth: cappedPositive(
      given(element, 'borderWidth', 'strokeWidth', 'border_width', 'lineWidth') ?? border.width,
      12,
    ),
    dash: dashStyle(given(element, 'dash', 'borderStyle', 'lineStyle') ?? border.dash),
    radius: element.rounded === true ? 8 : cappedPositive(radius, 200),
  }
}

/** A border comes as a colour, as a record, or as CSS writes it: "2px dashed #333". */
function borderOf(value: unknown): { color: unknown; width?: unknown; dash?: unknown } {
  if (isRecord(value)) return { color: value.color, width: value.width, dash: given(value, 'dash', 'style') }
  if (typeof value !== 'string' || !/\s/.test(value.trim())) return { color: value }
  // The first alternative keeps "rgb(300, 0, 0)" together despite its blanks, so "2px dashed
  // rgb(300, 0, 0)" is three words.
  const words: string[] = value.slice(0, 200).match(/rgba?\([^)]*\)|\S+/gi) ?? []
  const width = words.find(word => /^[\d.]+(px|pt)?$/i.test(word))
  // The width is no candidate for the colour: a bare "100" would also pass as three hex digits.
  return {
    color: words.find(word => word !== width && parseColor(word)),
    width: width && Number.parseFloat(width),
    dash: words.find(word => dashStyle(word) || word.toLowerCase() === 'solid'),
  }
}

const arrowOf = vocabulary({ end: 'end', start: 'start', both: 'both' })

export function normalizeStroke(element: Fields, arrowByDefault: boolean): Stroke {
  const arrow = given(element, 'arrow', 'arrows', 'head') ?? arrowByDefault
  return {
    color: parseColor(present(element, 'color', 'stroke')),
    width: cappedPositive(given(element, 'width', 'strokeWidth', 'thickness', 'lineWidth'), 24),
    dash: dashStyle(given(element, 'dash', 'style', 'lineStyle')),
    arrow: arrow === true ? 'end' : arrowOf(arrow),
  }
}

/** From fractions or percentages. A crop that leaves next to nothing is none. */
export function normalizeCrop(value: unknown): Crop | undefined {
  // A side may go by its first letter, and one that isn't given is 0: { l: 10, right: 10 } becomes
  // [10, 0, 10, 0].
  const sides = isRecord(value)
    ? ['left', 'top', 'right', 'bottom'].map(side => given(value, side, side.charAt(0)) ?? 0)
    : value
  const numbers = listOf(sides).slice(0, 4).map(numberOf)
  if (numbers.length < 4 || !numbers.every(side => side >= 0) || !numbers.some(Boolean)) return undefined
  // One side above 1 makes all four percentages: [10, 0, 10, 0] is divided by 100, but [0.1, 0,
  // 0.1, 0] stays.
  const whole = numbers.every(side => side <= 1) ? 1 : 100
  const [left = 0, top = 0, right = 0, bottom = 0] = numbers.map(side => Math.min(0.9, side / whole))
  // Halves from left and right add up to 1, so nothing would be left to show.
  return left + right > 0.95 || top + bottom > 0.95 ? undefined : [left, top, right, bottom]
}
