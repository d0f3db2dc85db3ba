/*
 * Translates style sheet words into the properties that Word's XML uses. `lookOf` sends each name
 * through a table of aliases to a step, which answers a partial look or `undefined`; the partial
 * looks are then merged in order. A name without a step and a value that its step can't read end
 * the same way, with a refusal that lists what is possible. Lengths come out in twips and text
 * sizes in half-points, and a relative size stays a factor, because the old size isn't known here.
 */
import { lookUp } from '../../../../shared/basics/look-up'
import type { Attributes } from '../../../../shared/office/write-xml'
import { isChineseFace } from '../../../../shared/slides/fonts'
import { colorOf, pointsOfChinese, refuseStyle, sideOf, type Words, yes } from '../../style-words'
import { fontsOf } from '../new-word/word-looks'
import type { Properties } from './word-properties'

/** How words and paragraphs are to look. All else about them stays. */
export interface Look {
  text: Properties
  paragraph: Properties
  /** Half-points: so many times the size that a text has, and so many more. */
  size?: { times: number; plus: number }
  /** The level of a title. */
  heading?: number
}

const possible =
  'font, font-size: 12pt (120%, 小四), color, background, bold, italic, underline, strike, line-height: 1.5, indent: 2em, align, space-before, space-after, margin-left, page-break-before for body, p (no titles), h1 to h6, headings, title, li, table; page {margin: 2cm; size: A4; landscape; columns: 2; numbers: bottom center "Page 1 of 9"; header: …; footer: …}'

export const refuseLook = (written: string): never => refuseStyle(written, possible)

/**
 * The second look wins wherever both name the same property, so the order of looks matters.
 */
export const merged = (one: Look, other: Look): Look => ({
  ...one,
  ...other,
  text: { ...one.text, ...other.text },
  paragraph: { ...one.paragraph, ...other.paragraph },
})

/** What style sheets say, in Word's own terms. */
export function lookOf(words: Words, written: string): Look {
  const looks = words.map(([name, value]) => {
    // An alias is followed only once, so the table must point straight at a name that `steps` has.
    const look = lookUp(steps, lookUp(alike, name) ?? name)?.(value.replace(/\s*!important$/, ''))
    return look ?? refuseLook(written)
  })
  // Fills in the two maps that a step may leave out. The starting value lets an empty list of
  // words give an empty look.
  return looks.map(look => ({ text: {}, paragraph: {}, ...look })).reduce(merged, { text: {}, paragraph: {} })
}

const twipsIn: Record<string, number> = {
  ...{ pt: 20, px: 15, cm: 567, mm: 56.7, in: 1440, inch: 1440, '"': 1440 },
  ...{ 磅: 20, 厘米: 567, 毫米: 56.7, 英寸: 1440 },
}

/** In twentieths of a point. */
export function lengthOf(value: string): number | undefined {
  // Zero needs no unit, any other number does: `2cm` gives 1134 and `0` gives 0, while `12` gives
  // `undefined`.
  const [, number, unit = ''] = /^(-?[\d.]+)\s*(\S*)$/.exec(value.trim()) ?? []
  const length = Math.round(Number(number) * (Number(number) === 0 ? 0 : (lookUp(twipsIn, unit) ?? Number.NaN)))
  return Number.isNaN(length) ? undefined : length
}

/** Those of style sheets, in points. */
const named: Record<string, number> = {
  ...{ 'x-small': 8, small: 10, medium: 12, large: 14, 'x-large': 18, 'xx-large': 24 },
}
const relative: Record<string, number> = { larger: 1.2, bigger: 1.2, smaller: 0.85 }

function sizeOf(value: string): Look['size'] | undefined {
  const size = value.trim()
  // Shares of the old size: `120%` becomes 1.2 times, `1.5em` 1.5 times, with nothing added.
  const [, times, unit] = /^([\d.]+)(%|r?em)$/.exec(size) ?? []
  if (times) return { times: Number(times) / (unit === '%' ? 100 : 1), plus: 0 }
  const factor = lookUp(relative, size)
  if (factor) return { times: factor, plus: 0 }
  // A bare number counts as points, so `14` is read like `14pt`. Dividing by 20 turns the twips of
  // `lengthOf` back into points.
  const points =
    lookUp(named, size) ??
    pointsOfChinese(size) ??
    (lengthOf(/^\+?[\d.]+$/.test(size) ? `${size}pt` : size.replace('+', '')) ?? 0) / 20
  // A sign makes the value a step from the old size: `+2pt` gives 1 times plus 4 half-points,
  // `12pt` gives 0 times plus 24. A size of nothing is refused.
  return points === 0 ? undefined : { times: /^[+-]/.test(size) ? 1 : 0, plus: Math.round(points * 2) }
}

const text = (properties: Properties) => ({ text: properties })
/**
 * Passes `undefined` on, so that a value not understood reaches `lookOf` as a refusal.
 */
const paragraph = (name: string, attributes: Attributes | undefined) =>
  attributes && { paragraph: { [name]: attributes } }
/**
 * Writes 0 instead of leaving the property out, since only an explicit 0 turns off what a style
 * turns on.
 */
const flag = (value: string, ...names: string[]) =>
  text(Object.fromEntries(names.map(name => [name, { 'w:val': yes(value) ? 1 : 0 }])))
const length = (value: string, name: string, attribute: string) => {
  const found = lengthOf(value)
  return paragraph(name, found === undefined ? undefined : { [`w:${attribute}`]: found })
}

/**
 * Word's highlighter knows a fixed set of colour names; `background` uses shading for colours that
 * aren't listed here.
 */
const highlights: Record<string, string> = {
  ...{ FFFF00: 'yellow', '00FF00': 'green', '00FFFF': 'cyan', FF00FF: 'magenta', FF0000: 'red', '0000FF': 'blue' },
  '': 'none',
}

/** What each word changes; `undefined` for a value that isn't understood. */
const steps: Record<string, (value: string) => Partial<Look> | undefined> = {
  font: value => {
    // The size may carry a line height behind a slash. `bold 12pt/1.5 Arial` splits into the size
    // `12pt`, the line height `1.5`, the word `bold` and the remaining face `Arial`.
    const sizes = value.match(
      /(?<!\S)(?:[\d.]+(?:pt|px|em|%)|[初一二三四五六]号|小[初一二三四五六]号?)(?:\/\S+)?(?!\S)/,
    )
    const [size = '', line] = sizes?.[0].split('/') ?? []
    const words = value
      .replace(sizes?.[0] ?? '', '')
      .replace(/\b(?:normal|bold|italic)\b/g, '')
      .trim()
    const looks = [
      size ? { size: sizeOf(size) } : {},
      line ? steps['line-height']?.(line) : {},
      words ? text({ rFonts: faces(words) }) : {},
      ...(value.match(/\b(?:bold|italic)\b/g) ?? []).map(name => steps[name]?.('')),
    ]
    return looks.map(look => ({ text: {}, paragraph: {}, ...look })).reduce(merged)
  },
  size: value => {
    const size = sizeOf(value)
    return size && { size }
  },
  color: value => {
    const color = colorOf(value)
    return color === undefined ? undefined : text({ color: { 'w:val': color || 'auto' } })
  },
  background: value => {
    const color = colorOf(value)
    if (color === undefined) return undefined
    const highlight = lookUp(highlights, color)
    // Highlight and shading both colour the ground behind the words, so setting one names the
    // other as null.
    return text({
      highlight: highlight ? { 'w:val': highlight } : null,
      shd: highlight ? null : { 'w:val': 'clear', 'w:color': 'auto', 'w:fill': color },
    })
  },
  bold: value => flag(value, 'b', 'bCs'),
  italic: value => flag(value, 'i', 'iCs'),
  strike: value => flag(value, 'strike'),
  underline: value => text({ u: { 'w:val': yes(value) ? 'single' : 'none' } }),
  'text-decoration': value => {
    const isStruck = value.includes('through')
    const line = steps.underline?.(value.includes('underline') ? '' : 'none')
    return isStruck ? flag('', 'strike') : value === 'none' ? text({ ...line?.text, strike: { 'w:val': 0 } }) : line
  },
  'text-transform': value => flag(value === 'uppercase' ? '' : 'none', 'caps'),
  'vertical-align': value =>
    text({ vertAlign: { 'w:val': value === 'sub' ? 'subscript' : value === 'super' ? 'superscript' : 'baseline' } }),
  'line-height': value => {
    const times = Number.parseFloat({ single: '1', normal: '1', double: '2' }[value] ?? value)
    // A value that ends in a digit, `%` or `倍` is a multiple even if it could be read otherwise;
    // only one with a unit of length is fixed.
    const fixed =
      /\d(?:%|倍)?$/.test(value) || Number.isNaN(lengthOf(value) ?? Number.NaN) ? undefined : lengthOf(value)
    // Multiples count in 240ths of a line: `1.5` and `150%` both give 360 with the rule `auto`. A
    // fixed `20pt` gives 400 twips with `exact`.
    const line = fixed ?? Math.round(times * 240 * (value.endsWith('%') ? 0.01 : 1))
    const rule = fixed === undefined ? 'auto' : 'exact'
    return paragraph('spacing', line > 0 ? { 'w:line': line, 'w:lineRule': rule } : undefined)
  },
  indent: value => {
    const [, letters] = /^([\d.]+)\s*(?:em|字符?|ch|characters?)$/.exec(value) ?? []
    // `2em` gives 200 hundredths of a letter and 420 twips. The twips are provisional:
    // `paragraphLook` works them out again from the real text size. A plain length sets the count
    // of letters to 0.
    const first = letters ? Number(letters) * 210 : lengthOf(value)
    // A hanging indent and a first-line indent exclude each other in Word, so the hanging
    // attributes are named here as `undefined`.
    const none = { 'w:hanging': undefined, 'w:hangingChars': undefined }
    return paragraph(
      'ind',
      first === undefined
        ? undefined
        : { ...none, 'w:firstLineChars': letters ? Number(letters) * 100 : 0, 'w:firstLine': first },
    )
  },
  align: value => {
    // Word calls justified text `both`. A side that isn't exactly one of these four words is
    // refused.
    const side = /^(?:left|center|right|justify)$/.exec(sideOf(value))?.[0]
    return paragraph('jc', side === undefined ? undefined : { 'w:val': side === 'justify' ? 'both' : side })
  },
  'space-before': value => length(value, 'spacing', 'before'),
  'space-after': value => length(value, 'spacing', 'after'),
  margin: value => {
    // In the order of style sheets, the first value is the top and the third the bottom. `6pt 0
    // 12pt` gives 120 before and 240 after; a single value serves for both. The sides are not
    // used.
    const [top = '', , bottom = top] = value.split(/\s+/)
    const [before, after] = [lengthOf(top), lengthOf(bottom)]
    const isClear = before !== undefined && after !== undefined
    return paragraph('spacing', isClear ? { 'w:before': before, 'w:after': after } : undefined)
  },
  'margin-left': value => length(value, 'ind', 'left'),
  'page-break-before': value => paragraph('pageBreakBefore', { 'w:val': yes(value) ? 1 : 0 }),
  heading: value => ({ heading: Number(value) }),
}
const alike: Record<string, string> = {
  ...{ 'font-family': 'font', face: 'font', 'font-size': 'size', 'font-weight': 'bold', 'font-style': 'italic' },
  ...{ 'background-color': 'background', highlight: 'background', 'font-color': 'color', 'text-align': 'align' },
  ...{
    'line-spacing': 'line-height',
    'text-indent': 'indent',
    'first-line-indent': 'indent',
    spacing: 'line-height',
    'margin-top': 'space-before',
  },
  ...{ 'margin-bottom': 'space-after', 'break-before': 'page-break-before', strikethrough: 'strike' },
}

/** Those of a theme would count more than the named ones. */
function faces(list: string): Attributes {
  const { latin, ea } = fontsOf(list)
  const own = { 'w:ascii': latin, 'w:hAnsi': latin, 'w:cs': latin }
  const themed = { 'w:asciiTheme': undefined, 'w:hAnsiTheme': undefined, 'w:cstheme': undefined }
  // The East Asian face changes only if the list names a Chinese font. With `Arial` alone, Chinese
  // letters keep the font they have.
  const isChinese = list.split(',').some(name => isChineseFace(name.trim().replace(/^["']|["']$/g, '')))
  return { ...own, ...themed, ...(isChinese && { 'w:eastAsia': ea, 'w:eastAsiaTheme': undefined }) }
}
