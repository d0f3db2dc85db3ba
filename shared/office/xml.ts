import { lookUp } from '../basics/look-up'
import { translate } from '../texts/translate'
import { Prefixes } from './namespaces'

/**
 * Reads the XML inside Office files. They are large and always well-formed, so this is faster than the page's own
 * parser; names come with the usual prefix of their namespace, as in "w:p", whichever the file has.
 */
export interface XmlElement {
  name: string
  /** Read one with `attributeOf`. */
  attributes: string
  children: (XmlElement | string)[]
}

interface XmlVisitor {
  open?(name: string, attributes: string): void
  text?(text: string): void
  close?(name: string): void
  /** Asked after each tag: the rest is not needed. */
  isDone?(): boolean
}

const nameEnd = /[\s/>]/g

/** Calls the visitor for each tag and text in turn. Comments, declarations and processing instructions are passed over. */
export function walkXml(xml: string, { open, text, close, isDone }: XmlVisitor): void {
  let prefixes = new Prefixes()
  /** The prefixes around each element that is open. */
  const outer: Prefixes[] = []
  let at = 0
  while (at < xml.length && !isDone?.()) {
    const tag = xml.indexOf('<', at)
    if (tag < 0) break
    if (tag > at) text?.(decodeEntities(xml.slice(at, tag)))
    const next = xml.charCodeAt(tag + 1)
    if (next === 0x21 /* ! */ || next === 0x3f /* ? */) {
      at = passOver(xml, tag, text)
      continue
    }
    const end = tagEnd(xml, tag)
    at = end + 1
    if (next === 0x2f /* / */) {
      close?.(prefixes.name(xml.slice(tag + 2, end).trimEnd()))
      prefixes = outer.pop() ?? prefixes
      continue
    }
    nameEnd.lastIndex = tag + 1
    const written = xml.slice(tag + 1, nameEnd.exec(xml)?.index ?? end)
    const empty = xml.charCodeAt(end - 1) === 0x2f
    const attributes = xml.slice(tag + 1 + written.length, empty ? end - 1 : end)
    const inner = prefixes.inside(attributes)
    const name = inner.name(written)
    open?.(name, inner.attributes(attributes))
    if (empty) close?.(name)
    else {
      outer.push(prefixes)
      prefixes = inner
    }
  }
}

/** A ">" may stand in an attribute. */
function tagEnd(xml: string, from: number): number {
  let quote = 0
  for (let i = from; i < xml.length; i++) {
    const code = xml.charCodeAt(i)
    if (quote) {
      if (code === quote) quote = 0
    } else if (code === 0x3e /* > */) return i
    else if (code === 0x22 || code === 0x27) quote = code
  }
  return xml.length
}

function passOver(xml: string, from: number, text: XmlVisitor['text']): number {
  const [start, end] = markers.find(([mark]) => xml.startsWith(mark, from)) ?? ['<', '>']
  const found = xml.indexOf(end, from + start.length)
  const stop = found < 0 ? xml.length : found
  if (start === '<![CDATA[') text?.(xml.slice(from + start.length, stop))
  return stop + end.length
}

const markers = [
  ['<!--', '-->'],
  ['<![CDATA[', ']]>'],
  ['<?', '?>'],
] as const

/** What each run of a shape says, where its XML is only searched. */
export const wordsOfRuns = (shape: string): string[] =>
  Array.from(shape.matchAll(/<a:t>([^<]*)<\/a:t>/g), ([, text = '']) => decodeEntities(text))

const entities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

export function decodeEntities(text: string): string {
  if (!text.includes('&')) return text
  return text.replace(/&(?:#x([0-9a-f]+)|#(\d+)|(\w+));/gi, (written, hex, decimal, name) => {
    if (name) return lookUp(entities, name) ?? written
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    return code <= 0x10ffff ? String.fromCodePoint(code) : written
  })
}

/** No document goes deeper. One that does was made to hold up whoever reads it. */
const deepest = 300

/** The whole document as a tree under an element without a name. */
export function parseXml(xml: string): XmlElement {
  const root: XmlElement = { name: '', attributes: '', children: [] }
  const path = [root]
  walkXml(xml, {
    open(name, attributes) {
      if (path.length > deepest) throw new Error(translate('文件已损坏'))
      const element: XmlElement = { name, attributes, children: [] }
      path.at(-1)?.children.push(element)
      path.push(element)
    },
    text: text => path.at(-1)?.children.push(text),
    close: () => path.length > 1 && path.pop(),
  })
  return root
}

/** Goes from one attribute to the next: a value may hold what looks like another. */
export function attributeOf(attributes: string, name: string): string | undefined {
  for (let at = 0; ; ) {
    const equals = attributes.indexOf('=', at)
    let start = equals + 1
    while (isSpace(attributes.charCodeAt(start))) start++
    const end = attributes.indexOf(attributes.charAt(start), start + 1)
    if (equals < 0 || end < 0) return undefined
    if (attributes.slice(at, equals).trim() === name) return decodeEntities(attributes.slice(start + 1, end))
    at = end + 1
  }
}

function isSpace(code: number): boolean {
  return code === 0x20 || (code >= 0x09 && code <= 0x0d)
}

/** The first child with this name, then its first with the next one, and so on. */
export function childOf(element: XmlElement | undefined, ...names: string[]): XmlElement | undefined {
  return names.reduce((found, name) => elementsOf(found).find(child => child.name === name), element)
}

export function elementsOf(element: XmlElement | undefined): XmlElement[] {
  return (element?.children ?? []).filter(child => typeof child !== 'string')
}

/** Everything with this name inside, in the order of the text. */
export function allInside(element: XmlElement | undefined, name: string): XmlElement[] {
  const found: XmlElement[] = []
  const waiting = elementsOf(element).reverse()
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    if (next.name === name) found.push(next)
    for (let i = next.children.length - 1; i >= 0; i--) {
      const child = next.children[i]
      if (typeof child === 'object') waiting.push(child)
    }
  }
  return found
}

export function textInside(element: XmlElement): string {
  return element.children.map(child => (typeof child === 'string' ? child : textInside(child))).join('')
}
