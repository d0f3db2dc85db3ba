import { type Attributes, el, elementsIn } from '../../../../shared/office/write-xml'
import { attributeOf } from '../../../../shared/office/xml'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import type { Revisions } from '../edit/revisions'

/** By the names of their elements: what they say, or all of them as markup. `null` takes one away. */
export type Properties = Record<string, Attributes | string | null>

/** What holds them, and the order that Word insists on. */
const orders = {
  pPr: 'pStyle keepNext keepLines pageBreakBefore framePr widowControl numPr suppressLineNumbers pBdr shd tabs suppressAutoHyphens kinsoku wordWrap overflowPunct topLinePunct autoSpaceDE autoSpaceDN bidi adjustRightInd snapToGrid spacing ind contextualSpacing mirrorIndents suppressOverlap jc textDirection textAlignment textboxTightWrap outlineLvl divId cnfStyle rPr sectPr pPrChange',
  rPr: 'ins del moveFrom moveTo rStyle rFonts b bCs i iCs caps smallCaps strike dstrike outline shadow emboss imprint noProof snapToGrid vanish webHidden color spacing w kern position sz szCs highlight u effect bdr shd fitText vertAlign rtl cs em lang eastAsianLayout specVanish oMath rPrChange',
  sectPr:
    'headerReference footerReference footnotePr endnotePr type pgSz pgMar paperSrc pgBorders lnNumType pgNumType cols formProt vAlign noEndnote titlePg textDirection bidi rtlGutter docGrid printerSettings sectPrChange',
}
const ranks = new Map(
  Object.entries(orders).map(([kind, names]) => [kind, new Map(names.split(' ').map((name, i) => [`w:${name}`, i]))]),
)
export type Kind = keyof typeof orders

/** Of these, only the attributes that a change speaks of are others then. */
const kept = /^(?:rFonts|spacing|ind)$/

export interface Settings {
  start: number
  end: number
  /** Empty where there are none yet. */
  xml: string
}

/** Settings hold older ones, but not more of them. */
const deepest = 5

/** Those of an element whose own tag ends at `at`. Old ones may lie in them. */
export function settingsAt(xml: string, at: number, kind: Kind): Settings {
  const tags = new RegExp(String.raw`\s*<w:${kind}(?:\s[^<>]*)?>`, 'y')
  tags.lastIndex = at
  const [first = ''] = tags.exec(xml) ?? []
  let end = at + first.length
  const ends = new RegExp(String.raw`<(/?)w:${kind}(?=[\s/>])[^<>]*?(/?)>`, 'g')
  ends.lastIndex = end
  for (let depth = first && !first.endsWith('/>') ? 1 : 0; depth > 0; ) {
    const found = ends.exec(xml)
    if (!found || depth > deepest) throw new ToolInputError(translate('文件已损坏'))
    if (!found[2]) depth += found[1] ? -1 : 1
    end = ends.lastIndex
  }
  return { start: at, end, xml: xml.slice(at, end).trim() }
}

/** `revisions` keep the old ones for the user, who takes or refuses the change. */
export function withProperties(kind: Kind, xml: string, changes: Properties, revisions?: Revisions): string {
  const start = /^<[^<>]*?(?=\/?>)/.exec(xml)?.[0] ?? `<w:${kind}`
  const old = elementsIn(xml.replace(/^<[^<>]*>|<\/[^<>]*>$/g, ''))
  const parts = old.map(part => [/^<([\w:]+)/.exec(part)?.[1] ?? '', part] as const)
  const before = parts.filter(([name]) => !/Change$|^w:(?:ins|del|rPr|sectPr)$/.test(name)).map(([, part]) => part)
  const known = new Map<string, string>()
  for (const [name, part] of parts) known.set(name, (known.get(name) ?? '') + part) // a section has several headers
  for (const [name, attributes] of Object.entries(changes)) {
    const element = `w:${name}`
    const own = kept.test(name) ? attributesOf(known.get(element)) : {}
    if (attributes === null) known.delete(element)
    else known.set(element, typeof attributes === 'string' ? attributes : el(element, { ...own, ...attributes }))
  }
  const change = `w:${kind}Change`
  if (revisions && !known.has(change)) known.set(change, revisions.look(kind, before.join('')))
  const order = ranks.get(kind)
  // What is newer than this order stands last, but for the old settings.
  const rank = (name: string) => (name === change ? 1000 : (order?.get(name) ?? 999))
  const sorted = [...known].sort(([one], [other]) => rank(one) - rank(other))
  return `${start}>${sorted.map(([, part]) => part).join('')}</w:${kind}>`
}

export function attributesOf(element = ''): Attributes {
  const [, tag = ''] = /^<[\w:]+([^<>]*?)\/?>/.exec(element) ?? []
  const names = Array.from(tag.matchAll(/\s([\w:]+)=/g), ([, name = '']) => name)
  return Object.fromEntries(names.map(name => [name, attributeOf(tag, name)]))
}
