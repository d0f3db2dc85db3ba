import { allInside, attributeOf, childOf, parseXml, type XmlElement } from './xml'

/** What a style says of its texts. What it leaves open comes from the style it is based on. */
export interface WordStyle {
  name: string
  basedOn?: string
  /** Half-points. */
  size?: number
  color?: string
  bold?: boolean
  italic?: boolean
  align?: string
  /** The list its paragraphs belong to, and how deep. */
  list?: string
  level?: number
}

export interface WordStyles {
  /** Half-points. */
  defaultSize: number
  /** A style with all that it inherits. */
  resolve(id: string | undefined): WordStyle
  /** Its id, by a name in small letters such as "heading 1". */
  named(name: string): string | undefined
}

export function readStyles(xml = ''): WordStyles {
  const document = parseXml(xml)
  const styles = new Map(
    allInside(document, 'w:style').map(style => [attributeOf(style.attributes, 'w:styleId') ?? '', readStyle(style)]),
  )
  const [defaults] = allInside(document, 'w:docDefaults')
  const normal = [...styles.values()].find(({ name }) => name.toLowerCase() === 'normal')
  const [defaultSize = 21] = [normal?.size, numberOf(allInside(defaults, 'w:sz')[0])].filter(size => size !== undefined)
  return {
    defaultSize,
    named: wanted => [...styles].find(([, { name }]) => name.toLowerCase() === wanted)?.[0],
    resolve(id = '') {
      const found: WordStyle = { name: id, ...styles.get(id) }
      let base = found.basedOn
      for (let step = 0; base !== undefined && step < 8; step++) {
        const { name: _, basedOn, ...inherited } = styles.get(base) ?? { name: '' }
        Object.assign(found, { ...inherited, ...defined(found) })
        base = basedOn
      }
      return found
    },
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
    list: valueIn(childOf(paragraph, 'w:numPr', 'w:numId')),
    level: numberOf(childOf(paragraph, 'w:numPr', 'w:ilvl')),
  })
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
  return element && !['0', 'false', 'none'].includes(valueIn(element) ?? '')
}

function defined<Whole extends object>(record: Whole): Whole {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as Whole
}
