import { allInside, attributeOf, childOf, parseXml, type XmlElement } from '../../../shared/office/xml'

/** The faces of Latin letters, and of Chinese ones. */
export interface WordFaces {
  ascii?: string
  eastAsia?: string
}

/** What a style says of its texts. What it leaves open comes from the style it is based on. */
export interface WordStyle extends WordFaces {
  name: string
  basedOn?: string
  /** Half-points. */
  size?: number
  color?: string
  bold?: boolean
  italic?: boolean
  align?: string
  rightToLeft?: boolean
  /** The list its paragraphs belong to, and how deep. */
  list?: string
  level?: number
  /** How far the first line goes in: in twentieths of a point, or in hundredths of a letter, which count first. */
  firstLine?: number
  firstLineChars?: number
}

export interface WordStyles {
  /** Half-points. */
  defaultSize: number
  /** What texts have whose style says nothing else. */
  defaultFaces: WordFaces
  /** The style of paragraphs that name none. */
  plain: WordStyle
  /** A style with all that it inherits. */
  resolve(id: string | undefined): WordStyle
  /** A style as it is written: those of tables say more than the others. */
  elementOf(id: string | undefined): XmlElement | undefined
}

export function readStyles(xml = ''): WordStyles {
  const document = parseXml(xml)
  const elements = new Map(
    allInside(document, 'w:style').map(style => [attributeOf(style.attributes, 'w:styleId') ?? '', style]),
  )
  const styles = new Map([...elements].map(([id, style]) => [id, readStyle(style)]))
  const [defaults] = allInside(document, 'w:docDefaults')
  const normal = [...styles.values()].find(({ name }) => name.toLowerCase() === 'normal')
  const [defaultSize = 21] = [normal?.size, numberOf(allInside(defaults, 'w:sz')[0])].filter(size => size !== undefined)
  const resolve = (id = '') => {
    const found: WordStyle = { name: id, ...styles.get(id) }
    let base = found.basedOn
    for (let step = 0; base !== undefined && step < 8; step++) {
      const { name: _, basedOn, ...inherited } = styles.get(base) ?? { name: '' }
      Object.assign(found, { ...inherited, ...defined(found) })
      base = basedOn
    }
    return found
  }
  return {
    defaultSize,
    defaultFaces: wordFaces(allInside(defaults, 'w:rFonts')[0]),
    elementOf: id => elements.get(id ?? ''),
    plain: normal ?? { name: '' },
    resolve,
  }
}

function readStyle(style: XmlElement): WordStyle {
  const run = childOf(style, 'w:rPr')
  const paragraph = childOf(style, 'w:pPr')
  return defined({
    name: valueIn(childOf(style, 'w:name')) ?? attributeOf(style.attributes, 'w:styleId') ?? '',
    basedOn: valueIn(childOf(style, 'w:basedOn')),
    size: numberOf(childOf(run, 'w:sz')),
    color: valueIn(childOf(run, 'w:color')),
    bold: isOn(childOf(run, 'w:b')),
    italic: isOn(childOf(run, 'w:i')),
    align: valueIn(childOf(paragraph, 'w:jc')),
    rightToLeft: isOn(childOf(paragraph, 'w:bidi')),
    list: valueIn(childOf(paragraph, 'w:numPr', 'w:numId')),
    level: numberOf(childOf(paragraph, 'w:numPr', 'w:ilvl')),
    ...wordFaces(childOf(run, 'w:rFonts')),
    ...firstLineOf(paragraph),
  })
}

export function wordFaces(fonts: XmlElement | undefined): WordFaces {
  const named = (letters: string) => (fonts && attributeOf(fonts.attributes, `w:${letters}`)) || undefined
  return defined({ ascii: named('ascii'), eastAsia: named('eastAsia') })
}

export function firstLineOf(paragraph: XmlElement | undefined): Pick<WordStyle, 'firstLine' | 'firstLineChars'> {
  const indent = childOf(paragraph, 'w:ind')
  const length = (name: string) => {
    const written = indent && attributeOf(indent.attributes, `w:${name}`)
    return written ? Number.parseInt(written, 10) || 0 : undefined
  }
  if (length('hanging')) return { firstLine: 0, firstLineChars: 0 }
  return defined({ firstLine: length('firstLine'), firstLineChars: length('firstLineChars') })
}

export function valueIn(element: XmlElement | undefined): string | undefined {
  return element && attributeOf(element.attributes, 'w:val')
}

export function numberOf(element: XmlElement | undefined): number | undefined {
  const value = Number.parseInt(valueIn(element) ?? '', 10)
  return Number.isNaN(value) ? undefined : value
}

/** A switch counts as on when it is there and doesn't say otherwise. */
export function isOn(element: XmlElement | undefined): boolean | undefined {
  return element && !['0', 'false', 'off', 'none'].includes(valueIn(element) ?? '')
}

function defined<Whole extends object>(record: Whole): Whole {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as Whole
}
