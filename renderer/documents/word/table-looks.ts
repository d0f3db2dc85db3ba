/*
 * Works out the CSS that a table takes from its named style. The style is read once for each
 * table, and the function that comes back is then asked for every cell with its row. It finds the
 * parts the cell lies in, such as the head or a stripe, and joins their declarations. Later ones
 * win in CSS, so the order of the parts decides which look prevails.
 */
import { allInside, attributeOf, childOf, type XmlElement } from '../../../shared/office/xml'
import { luminance } from '../../../shared/slides/colors'
import type { Cell } from './cells'
import { isOn, valueIn, type WordStyles } from './styles'

/** The parts of a table that its style can set off, those that count more behind the others, with their bit in `tblLook`. */
const parts = { band1Horz: 0x200, firstCol: 0x80, lastCol: 0x100, firstRow: 0x20, lastRow: 0x40 }
type Part = keyof typeof parts

/**
 * The word for stripes says that there are none, so its answer is turned round when read.
 */
const flags: Record<Part, string> = {
  ...{ band1Horz: 'noHBand', firstCol: 'firstColumn', lastCol: 'lastColumn', firstRow: 'firstRow', lastRow: 'lastRow' },
}

/** What a table's style says of each cell, as CSS: a head in white on blue, stripes, bold totals. */
export function tableLook(
  table: XmlElement,
  rows: Cell[][],
  styles: WordStyles,
): (cell: Cell, row: number) => string[] {
  const properties = childOf(table, 'w:tblPr')
  const style = styles.elementOf(valueIn(childOf(properties, 'w:tblStyle')))
  // Without a style there is nothing to add.
  if (!style) return () => []
  const shown = partsShown(childOf(properties, 'w:tblLook'))
  const looks = new Map(
    allInside(style, 'w:tblStylePr').map(part => [attributeOf(part.attributes, 'w:type'), lookOfPart(part)]),
  )
  // Takes the colour of the inner horizontal lines for the cell's whole border.
  const line = colourIn(childOf(style, 'w:tblPr', 'w:tblBorders', 'w:insideH'), 'w:color')
  return ({ column, span }, row) => {
    // Where the row ends, in columns: a cell at column 1 that spans 2 ends at 3, and is the last
    // if none reaches further.
    const width = rows[row]?.reduce((end, cell) => Math.max(end, cell.column + cell.span), 0)
    // Stripes are counted from below a shown head: row 1 has one, row 2 none. The head gets -1 and
    // so no stripe.
    const holds: Record<Part, boolean> = {
      band1Horz: (row - Number(shown.has('firstRow'))) % 2 === 0,
      firstCol: column === 0,
      lastCol: column + span === width,
      firstRow: row === 0,
      lastRow: row === rows.length - 1,
    }
    // The set keeps the order of the parts, so in the top left cell the head's look comes after
    // the first column's and wins.
    const own = [...shown].filter(part => holds[part]).flatMap(part => looks.get(part) ?? [])
    return [...(line ? [`border-color:#${line}`] : []), ...own]
  }
}

/** Written as words, or by older programs as one number. */
function partsShown(look: XmlElement | undefined): Set<Part> {
  // 04A0 holds the bits of the first row and first column but not that against stripes, so a table
  // that says nothing shows all three.
  const bits = Number.parseInt((look && valueIn(look)) || '04A0', 16)
  const names = Object.keys(parts) as Part[]
  return new Set(
    names.filter(part => {
      // A word counts before the number, for each part separately.
      const word = look && attributeOf(look.attributes, `w:${flags[part]}`)
      const isSet = word === undefined ? (bits & parts[part]) !== 0 : word === '1' || word === 'true'
      return part === 'band1Horz' ? !isSet : isSet
    }),
  )
}

function lookOfPart(part: XmlElement): string[] {
  const run = childOf(part, 'w:rPr')
  const fill = colourIn(childOf(part, 'w:tcPr', 'w:shd'), 'w:fill')
  // Words without a colour of their own turn white on a dark ground, where black would be hard to
  // read.
  const color = colourIn(childOf(run, 'w:color'), 'w:val') ?? (fill && luminance(fill) < 0.2 ? 'fff' : undefined)
  return [
    ...(fill ? [`background:#${fill}`] : []),
    ...(color ? [`color:#${color}`] : []),
    ...(isOn(childOf(run, 'w:b')) ? ['font-weight:bold'] : []),
  ]
}

/**
 * Refuses "auto" and whatever else isn't six hex digits, as the value goes straight into a style.
 */
function colourIn(element: XmlElement | undefined, name: string): string | undefined {
  const colour = element && attributeOf(element.attributes, name)
  return colour && /^[\da-f]{6}$/i.test(colour) ? colour : undefined
}
