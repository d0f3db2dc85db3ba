import { type Attributes, el, elementPattern, elementsIn, wrap } from '../../../../shared/office/write-xml'
import { attributeOf, wordsOfRuns } from '../../../../shared/office/xml'
import { isPrompt } from '../../../../shared/slides/prompts'

const anyShape = elementPattern('p:sp')
const placeMark = /<p:ph\b[^<>]*?(?:\/>|>.*?<\/p:ph>)/s

/**
 * Somebody pasted a place of another layout here, and it came in as plain text: "Click to edit Master title style" would
 * stand on each slide. If the true title has no place of its own, it gets that of the copy, with its look.
 */
export function withoutPastedPrompts(xml: string): string {
  if (!/<p:sld(?:Layout|Master)\b/.test(xml)) return xml
  const shapes = [...xml.matchAll(anyShape)].map(([shape]) => shape)
  const pasted = shapes.filter(shape => !placeMark.test(shape) && isPrompt(wordsOfRuns(shape).join(' ')))
  if (pasted.length === 0) return xml
  const title = shapes.find(shape => /<p:ph\b[^<>]*\stype="(?:title|ctrTitle)"/.test(shape))
  const copy = pasted.find(shape => shape.includes('<a:off')) ?? ''
  const isLost = !!title && !!copy && !title.includes('<a:off')
  return xml.replace(anyShape, shape => {
    if (isLost && shape === title) return asPlace(copy, placeMark.exec(title)?.[0] ?? '')
    return pasted.includes(shape) ? '' : shape
  })
}

/** What plain text has by itself, a place would inherit from its master. */
function asPlace(shape: string, mark: string): string {
  const level = partOf(shape, 'a:lvl1pPr')
  const runs = [partOf(level, 'a:defRPr'), partOf(shape, 'a:rPr')]
  const paragraphs = [level, partOf(shape, 'a:pPr')]
  const look = el(
    'a:defRPr',
    { sz: 1800, b: 0, ...attributesOf(runs, 'sz', 'b', 'i', 'cap', 'spc') },
    ...inOrder(['<a:solidFill><a:schemeClr val="tx1"/></a:solidFill>', ...runs.flatMap(inside)]),
  )
  const style = el('a:lvl1pPr', { algn: 'l', ...attributesOf(paragraphs, 'algn', 'marL', 'indent') }, look)
  const body = attributesOf([partOf(shape, 'a:bodyPr')], 'anchor', 'lIns', 'tIns', 'rIns', 'bIns', 'vert', 'wrap')
  const usual = { anchor: 't', lIns: 91440, tIns: 45720, rIns: 91440, bIns: 45720 }
  return shape
    .replace(/\stxBox="(?:1|true)"/, '')
    .replace(elementPattern('p:nvPr'), wrap('p:nvPr', mark))
    .replace(elementPattern('a:lstStyle'), '')
    .replace(
      elementPattern('a:bodyPr'),
      el('a:bodyPr', { ...usual, ...body }, '<a:normAutofit/>') + wrap('a:lstStyle', style),
    )
}

const partOf = (xml: string, name: string) => elementPattern(name).exec(xml)?.[0] ?? ''

const inside = (element: string) => elementsIn(element.replace(/^<[^<>]*>|<\/[^<>]*>$/g, ''))

function attributesOf(elements: string[], ...names: string[]): Attributes {
  const said = elements.flatMap(element => {
    const attributes = /^<\S+([^<>]*?)\/?>/.exec(element)?.[1] ?? ''
    return names.flatMap(name => {
      const value = attributeOf(attributes, name)
      return value === undefined ? [] : [[name, value] as const]
    })
  })
  return Object.fromEntries(said)
}

/** As a file must have them. Of two, the later counts. */
const settings = ['ln', '(?:solid|grad|no|patt|blip)Fill', 'effectLst', 'highlight', 'latin', 'ea', 'cs', 'sym']

function inOrder(elements: string[]): string[] {
  return settings.flatMap(name => elements.findLast(element => new RegExp(`^<a:${name}\\b`).test(element)) ?? [])
}
