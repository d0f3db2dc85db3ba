/*
 * Reads the style sheet and theme of a workbook into one look for each `cellXfs` entry, in the
 * order of the file, so that a cell's style number is an index into the list. Fonts, fills,
 * colours and number formats are read first, since the entries point at them by number. Colours
 * pass through one resolver that tries a direct value, then the theme, then the palette, and
 * applies the tint last. A property appears in a look only where the style yields one, so a look
 * may be empty.
 */
import { lookUp } from '../../../shared/basics/look-up'
import { allInside, attributeOf, childOf, elementsOf, parseXml, type XmlElement } from '../../../shared/office/xml'
import { mixColor } from '../../../shared/slides/colors'

/** How a cell is drawn. Colours are "#RRGGBB". */
export interface CellLook {
  fill?: string
  color?: string
  bold?: boolean
  italic?: boolean
  underline?: boolean
  strike?: boolean
  align?: string
  /** Where a text stands in a high row, if not at its foot. */
  vertical?: 'top' | 'middle'
  /** How much larger its letters are than those of most cells. */
  scale?: number
  /** Long texts take several lines. */
  wraps?: boolean
  /** Of a merged cell: how many columns it takes. */
  span?: number
  /** The code of its numbers' format. */
  format?: string
}

/** The looks that cells name by their place in the list. */
export function looksIn(styles = '', theme = ''): CellLook[] {
  const root = childOf(parseXml(styles), 'styleSheet')
  const colors = themeColors(theme)
  // A workbook may bring its own indexed palette. An entry that can't be read stays undefined, and
  // the built-in colour takes its place.
  const own = allInside(childOf(root, 'colors', 'indexedColors'), 'rgbColor').map(({ attributes }) =>
    rgbOf(attributeOf(attributes, 'rgb')),
  )
  const colorOf = (element: XmlElement | undefined) => element && colorIn(element.attributes, colors, own)
  const formats = new Map(
    allInside(childOf(root, 'numFmts'), 'numFmt').map(({ attributes }) => [
      attributeOf(attributes, 'numFmtId'),
      attributeOf(attributes, 'formatCode'),
    ]),
  )
  const fontLook = (font: XmlElement | undefined): CellLook => {
    const has = (name: string) => {
      const flag = childOf(font, name)
      // An element without `val` switches the property on; "none" is how an underline is denied.
      return flag !== undefined && !/^(?:0|false|none)$/.test(attributeOf(flag.attributes, 'val') ?? '')
    }
    const color = colorOf(childOf(font, 'color'))
    return {
      ...(has('b') && { bold: true }),
      ...(has('i') && { italic: true }),
      ...(has('u') && { underline: true }),
      ...(has('strike') && { strike: true }),
      ...(color && { color }),
    }
  }
  const fillLook = (fill: XmlElement | undefined): CellLook => {
    const pattern = childOf(fill, 'patternFill')
    // Patterns other than solid are left without a fill. In a solid one the colour that is seen is
    // the foreground, not the background.
    const isSolid = attributeOf(pattern?.attributes ?? '', 'patternType') === 'solid'
    const color = isSolid ? colorOf(childOf(pattern, 'fgColor')) : undefined
    return color ? { fill: color } : {}
  }
  const [fonts, fills] = ['fonts', 'fills'].map(name => elementsOf(childOf(root, name)))
  const sizeOf = (font: XmlElement | undefined) =>
    Number(attributeOf(childOf(font, 'sz')?.attributes ?? '', 'val')) || 11
  return elementsOf(childOf(root, 'cellXfs')).map((xf): CellLook => {
    const at = (name: string) => attributeOf(xf.attributes, name) ?? '0'
    const alignment = childOf(xf, 'alignment')?.attributes ?? ''
    const align = attributeOf(alignment, 'horizontal')
    const vertical = lookUp(verticals, attributeOf(alignment, 'vertical'))
    // Font 0 sets the usual size: 22 beside 11 gives 2. A scale of 1 is left out below.
    const scale = sizeOf(fonts?.[Number(at('fontId'))]) / sizeOf(fonts?.[0])
    // The workbook's own code goes before the usual one. An id that neither knows leaves the look
    // without `format`.
    const format = formats.get(at('numFmtId')) ?? usualFormats[at('numFmtId')]
    return {
      ...fontLook(fonts?.[Number(at('fontId'))]),
      ...fillLook(fills?.[Number(at('fillId'))]),
      ...(align && /^(?:left|center|right)$/.test(align) && { align }),
      ...(vertical && { vertical }),
      ...(scale !== 1 && { scale }),
      ...(/^(?:1|true)$/.test(attributeOf(alignment, 'wrapText') ?? '') && { wraps: true }),
      ...(format && { format }),
    }
  })
}

const verticals = { top: 'top', center: 'middle' } as const

const ownDates = [27, 28, 29, 30, 31, 32, 33, 34, 35, 36, 50, 51, 52, 53, 54, 55, 56, 57, 58]

/** Those that every program knows by number. Some are dates of Chinese, Japanese and Korean. */
export const usualFormats: Record<string, string> = {
  ...Object.fromEntries(ownDates.map(id => [id, 'yyyy-mm-dd'])),
  ...{ 1: '0', 2: '0.00', 3: '#,##0', 4: '#,##0.00', 9: '0%', 10: '0.00%', 11: '0.00E+00', 12: '# ?/?', 13: '# ??/??' },
  ...{ 14: 'yyyy-mm-dd', 15: 'd-mmm-yy', 16: 'd-mmm', 17: 'mmm-yy', 18: 'h:mm AM/PM', 19: 'h:mm:ss AM/PM', 20: 'h:mm' },
  ...{ 21: 'h:mm:ss', 22: 'yyyy-mm-dd h:mm', 37: '#,##0;(#,##0)', 38: '#,##0;(#,##0)', 39: '#,##0.00;(#,##0.00)' },
  ...{ 40: '#,##0.00;(#,##0.00)', 44: '#,##0.00', 45: 'mm:ss', 46: '[h]:mm:ss', 47: 'mm:ss', 48: '0.0E+0', 49: '@' },
}

/**
 * Eight digits begin with alpha, so the last six are kept: "FF00B050" becomes "#00B050". Other
 * text gives undefined, which lets `colorIn` try its next source.
 */
const rgbOf = (value: string | undefined) =>
  /^[\da-f]{6,8}$/i.test(value ?? '') ? `#${value?.slice(-6).toUpperCase()}` : undefined

/** The old palette: 8 to 63, of which the first 8 stand twice. */
const palette =
  '000000 FFFFFF FF0000 00FF00 0000FF FFFF00 FF00FF 00FFFF 800000 008000 000080 808000 800080 008080 C0C0C0 808080 9999FF 993366 FFFFCC CCFFFF 660066 FF8080 0066CC CCCCFF 000080 FF00FF FFFF00 00FFFF 800080 800000 008080 0000FF 00CCFF CCFFFF CCFFCC FFFF99 99CCFF FF99CC CC99FF FFCC99 3366FF 33CCCC 99CC00 FFCC00 FF9900 FF6600 666699 969696 003366 339966 003300 333300 993300 993366 333399 333333'.split(
    ' ',
  )

function colorIn(
  attributes: string,
  theme: readonly (string | undefined)[],
  own: readonly (string | undefined)[],
): string | undefined {
  const at = (name: string) => attributeOf(attributes, name)
  // Without an index this is NaN, which fails `index < 64` and so gives no colour.
  const index = Number(at('indexed') ?? Number.NaN)
  // Indexes from 8 on sit eight places earlier in `palette`: 10 reads entry 2, "FF0000", just as
  // index 2 does.
  const base =
    rgbOf(at('rgb')) ??
    (at('theme') !== undefined ? theme[Number(at('theme'))] : undefined) ??
    (index < 64 ? (own[index] ?? `#${palette[index < 8 ? index : index - 8]}`) : undefined)
  const tint = Number(at('tint') ?? 0)
  // A positive tint mixes with white, a negative one with black, and `mixColor` gets its size
  // without the sign. Zero or NaN leaves the base as it is.
  return base && tint ? mixColor(tint > 0 ? '#FFFFFF' : '#000000', base, Math.abs(tint)) : base
}

/** In the order in which cells name them. */
function themeColors(theme: string): (string | undefined)[] {
  const scheme = childOf(parseXml(theme), 'a:theme', 'a:themeElements', 'a:clrScheme')
  const colorOf = (role: string) => {
    const [color] = elementsOf(childOf(scheme, `a:${role}`))
    // System colours have a name such as "windowText" in `val`, which `rgbOf` refuses, so their
    // `lastClr` is asked first.
    return rgbOf(attributeOf(color?.attributes ?? '', 'lastClr') ?? attributeOf(color?.attributes ?? '', 'val'))
  }
  // Light stands before dark, unlike in the theme file: cells mean `lt1` by 0 and `dk1` by 1.
  return 'lt1 dk1 lt2 dk2 accent1 accent2 accent3 accent4 accent5 accent6 hlink folHlink'.split(' ').map(colorOf)
}
