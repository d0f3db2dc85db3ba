/*
 * Reads and extends the style part of an Excel workbook as text. Styles splits a list of it into
 * strings when first asked, adds new items at the end, and toString puts the lists that were read
 * back into the markup. A cell names its look by the place in cellXfs, a condition by the place in
 * dxfs, so a place once handed out must keep its meaning: nothing is removed or moved. The
 * functions below the class turn a Look into the strings that are compared and stored.
 */
import { el, elementsIn, escapeXml, type Markup, schemas, wrap } from '../../../../shared/office/write-xml'
import { attributeOf } from '../../../../shared/office/xml'
import { usualFormats } from '../../../../shared/sheets/cell-looks'

/** How cells look. What is absent stays as it is. */
export interface Look {
  /**
   * True adds it, false takes it from the font of the base.
   */
  bold?: boolean
  italic?: boolean
  underline?: boolean
  strike?: boolean
  /** Points. */
  size?: number
  /** Six digits, as all colours; "" takes it away. */
  color?: string
  fill?: string
  format?: string
  horizontal?: string
  vertical?: string
  wrap?: boolean
  /** On all sides, unless some are named. */
  border?: { style: string; color: string; sides?: string[] }
}

const font = '<sz val="11"/><name val="Calibri"/>'
/**
 * Excel keeps the first two fills for itself, so the first colour lands at 2. Place 0 of cellXfs
 * is the plain look that cells without a style have.
 */
const fresh = el(
  'styleSheet',
  { xmlns: `${schemas}/spreadsheetml/2006/main` },
  wrap('fonts', wrap('font', font)),
  '<fills><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills>',
  '<borders><border/></borders>',
  '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>',
  '<cellXfs><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/></cellXfs>',
  '<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>',
)

/** In the order that Excel insists on. */
const lists = [
  'numFmts',
  'fonts',
  'fills',
  'borders',
  'cellStyleXfs',
  'cellXfs',
  'cellStyles',
  'dxfs',
  'tableStyles',
  'colors',
  'extLst',
]
/**
 * fontOf writes the parts in this order, whatever order they came in, so equal fonts become equal
 * strings and are found again.
 */
const fontParts = 'b i strike condense extend outline shadow u vertAlign sz color name family charset scheme'.split(' ')

/** The looks of an Excel file's cells, each of which is kept once and named by its place. */
export class Styles {
  /**
   * The lists read so far. The arrays are shared: what is pushed into one is what toString writes.
   */
  private readonly known = new Map<string, string[]>()
  /**
   * What `with` has answered, by base and look, so that many like cells don't build the same
   * markup again.
   */
  private readonly made = new Map<string, number>()

  private readonly xml: string

  constructor(xml = fresh) {
    // A root without content gets a closing tag, since toString puts new lists before it.
    this.xml = xml.replace(/(<styleSheet\b[^<>]*?)\s*\/>\s*$/, '$1></styleSheet>')
  }

  toString(): string {
    let written = this.xml
    for (const [name, items] of this.known) {
      const list = el(name, { count: items.length }, ...items)
      const old = listPattern(name).exec(written)?.[0]
      // As a plain string, the $ in a format of money would be taken for a replacement pattern.
      if (old) written = written.replace(old, () => list)
      else if (items.length > 0) {
        // A list that the file lacks goes before the first later one that it has: numFmts before
        // fonts, for example. With none, it goes to the end of the root.
        const later = lists.slice(lists.indexOf(name) + 1).find(next => listPattern(next).test(written))
        const at = later ? written.search(listPattern(later)) : written.lastIndexOf('</')
        written = written.slice(0, at) + list + written.slice(at)
      }
    }
    return written
  }

  /** The place of a look that is like `base` but for what `look` says. */
  with(base: number, look: Look): number {
    // A base that already has the format is answered as it is, without a second xf.
    if (Object.keys(look).length === 1 && look.format !== undefined && look.format === this.formatOf(base)) return base
    const key = JSON.stringify([base, look])
    const known = this.made.get(key)
    if (known !== undefined) return known
    const old = this.items('cellXfs')[base] ?? '<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>'
    const [, attributes = ''] = /^<xf([^<>]*?)\/?>/.exec(old) ?? []
    const at = (name: string) => Number(attributeOf(attributes, name) ?? 0)
    const own: Record<string, number> = {}
    const isFont = [look.bold, look.italic, look.underline, look.strike, look.size, look.color].some(
      part => part !== undefined,
    )
    // The font starts from that of the base, so its name and size survive a wish for bold.
    if (isFont) own.fontId = this.place('fonts', fontOf(look, this.items('fonts')[at('fontId')]))
    if (look.fill !== undefined) own.fillId = look.fill ? this.place('fills', fillOf(look.fill)) : 0
    // Unlike a font, a border replaces that of the base whole, sides that are not named included.
    if (look.border) own.borderId = this.place('borders', borderOf(look.border))
    if (look.format !== undefined) own.numFmtId = this.formatPlace(look.format)
    const named = ['numFmtId', 'fontId', 'fillId', 'borderId', 'xfId'].map(name => [name, own[name] ?? at(name)])
    const applied = { numFmtId: 'applyNumberFormat', fontId: 'applyFont', fillId: 'applyFill', borderId: 'applyBorder' }
    const kept = [...attributes.matchAll(/\s(quotePrefix|apply\w+)="([^"]*)"/g)].map(([, name = '', value = '']) => [
      name,
      value,
    ])
    // These stand after the kept ones and win over them: applyFont="0" in the base becomes 1 once
    // the font is changed.
    const used = Object.entries(applied).flatMap(([name, apply]) => (own[name] === undefined ? [] : [[apply, 1]]))
    const alignment = alignmentOf(look, /<alignment[^<>]*\/?>/.exec(old)?.[0])
    if (alignment) used.push(['applyAlignment', 1])
    const xf = el(
      'xf',
      Object.fromEntries([...named, ...kept, ...used]),
      alignment,
      /<protection[^<>]*\/>/.exec(old)?.[0],
    )
    // In a fresh file, with(0, { bold: true }) puts a second font at 1 and then an xf with fontId
    // 1 at 1, which is the answer.
    const place = this.place('cellXfs', xf)
    this.made.set(key, place)
    return place
  }

  /** The place of a look that a condition brings. */
  rule(look: Look): number {
    // Starting from an empty font, it holds just what the condition changes. In a dxf, Excel takes
    // the colour of a solid fill from bgColor, where fillOf needs fgColor.
    const inner: Markup[] = [
      (look.color !== undefined || look.bold || look.italic || look.strike || look.underline) &&
        fontOf({ ...look, size: undefined } as Look, '<font/>'),
      look.format && el('numFmt', { numFmtId: this.formatPlace(look.format), formatCode: look.format }),
      look.fill && wrap('fill', wrap('patternFill', el('bgColor', { rgb: `FF${look.fill}` }))),
      // Excel has only thin ones there.
      look.border && borderOf({ ...look.border, style: look.border.style.replace(/thick|medium|double/, 'thin') }),
    ]
    return this.place('dxfs', wrap('dxf', ...inner))
  }

  /** Points. */
  sizeOf(style: number): number {
    const font = this.items('fonts')[Number(/\sfontId="(\d+)"/.exec(this.items('cellXfs')[style] ?? '')?.[1] ?? 0)]
    // A missing style, font or size gives NaN, and so 11.
    return Number(/<sz\s+val="([\d.]+)"/.exec(font ?? '')?.[1]) || 11
  }

  /** Whether long texts take several lines. */
  wraps(style: number): boolean {
    return /\swrapText="(?:1|true)"/.test(this.items('cellXfs')[style] ?? '')
  }

  /** Where texts stand that don't stand where they usually do. */
  sideOf(style: number, axis: 'horizontal' | 'vertical' = 'horizontal'): string | undefined {
    return new RegExp(`\\s${axis}="(\\w+)"`).exec(this.items('cellXfs')[style] ?? '')?.[1]
  }

  formatOf(style: number): string {
    const id = attributeOf(/^<xf([^<>]*?)\/?>/.exec(this.items('cellXfs')[style] ?? '')?.[1] ?? '', 'numFmtId') ?? '0'
    // The slice cuts off "<numFmt", which leaves the attributes. A format that the file defines
    // goes before the usual one of the same number.
    const own = this.items('numFmts').find(item => attributeOf(item.slice(7), 'numFmtId') === id)
    const code = own ? (attributeOf(own.slice(7), 'formatCode') ?? '') : (usualFormats[id] ?? 'General')
    return /^[dmy\W\d]+$/i.test(code) ? code.toLowerCase() : code // LibreOffice writes DD/MM/YYYY
  }

  private formatPlace(code: string): number {
    if (/^general$/i.test(code)) return 0
    const formats = this.items('numFmts')
    const found = formats.find(item => attributeOf(item.slice(7), 'formatCode') === code)
    if (found) return Number(attributeOf(found.slice(7), 'numFmtId'))
    // Some of those without a code look as in the user's country.
    const used = this.items('cellXfs').map(xf => attributeOf(xf, 'numFmtId') ?? '')
    // A usual number is taken only if a cell look of this file has it already; otherwise the code
    // is written out as a format of its own.
    const usual = used.find(id => usualFormats[id] === code)
    if (usual) return Number(usual)
    // Numbers below 164 belong to Excel. The first own one is 164; after 164 and 170 comes 171.
    const id = Math.max(163, ...formats.map(item => Number(attributeOf(item.slice(7), 'numFmtId')) || 0)) + 1
    formats.push(el('numFmt', { numFmtId: id, formatCode: code }))
    return id
  }

  private place(list: string, item: string): number {
    // Items are the same only if their markup is, letter for letter.
    const items = this.items(list)
    const found = items.indexOf(item)
    return found < 0 ? items.push(item) - 1 : found
  }

  private items(list: string): string[] {
    const known = this.known.get(list)
    if (known) return known
    const items = elementsIn(listPattern(list).exec(this.xml)?.[1] ?? '')
    this.known.set(list, items)
    return items
  }
}

/**
 * Group 1 is the content; it is undefined for a list closed in its own tag, which `items` takes as
 * empty.
 */
const listPattern = (name: string) => new RegExp(`<${name}(?=[\\s/>])[^<>]*?(?:/>|>([\\s\\S]*?)</${name}>)`)

function fontOf(look: Look, base = `<font>${font}</font>`): string {
  const parts = new Map(
    elementsIn(base.replace(/^<font[^<>]*>|<\/font>$/g, '')).map(part => [/^<(\w+)/.exec(part)?.[1] ?? '', part]),
  )
  const flag = (name: string, value: boolean | undefined) => {
    if (value) parts.set(name, `<${name}/>`)
    else if (value === false) parts.delete(name)
  }
  flag('b', look.bold)
  flag('i', look.italic)
  flag('strike', look.strike)
  flag('u', look.underline)
  if (look.size) parts.set('sz', el('sz', { val: look.size }))
  if (look.color) parts.set('color', el('color', { rgb: `FF${look.color}` }))
  else if (look.color === '') parts.delete('color')
  return wrap('font', ...fontParts.map(name => parts.get(name)))
}

const fillOf = (color: string) =>
  wrap(
    'fill',
    el('patternFill', { patternType: 'solid' }, el('fgColor', { rgb: `FF${color}` }), '<bgColor indexed="64"/>'),
  )

function borderOf({ style, color, sides }: NonNullable<Look['border']>): string {
  // This equals the border at place 0 of a fresh file, so no second one is added there.
  if (style === 'none') return '<border/>'
  const drawn = ['left', 'right', 'top', 'bottom'].filter(side => sides?.includes(side) ?? true)
  return wrap('border', ...drawn.map(side => el(side, { style }, el('color', { rgb: `FF${color}` }))))
}

function alignmentOf({ horizontal, vertical, wrap }: Look, old = ''): string | undefined {
  // Own values come after the kept ones and win: centred text that is to stand at the top stays
  // centred. A wrap of false is written as 0.
  const kept = [...old.matchAll(/\s(\w+)="([^"]*)"/g)].map(([, name = '', value = '']) => [name, escapeXml(value)])
  const own = Object.entries({ horizontal, vertical, wrapText: wrap === undefined ? undefined : wrap ? 1 : 0 }).filter(
    ([, value]) => value !== undefined,
  )
  return kept.length + own.length > 0 ? el('alignment', Object.fromEntries([...kept, ...own])) : undefined
}
