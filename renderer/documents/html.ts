import { lookUp } from '../../shared/basics/look-up'

export interface HtmlVisitor {
  /** The name comes in small letters. Read an attribute with `htmlAttribute`. */
  open(name: string, attributes: string): void
  text(text: string): void
  close(name: string): void
}

/** Comments, and what holds no words of the page. What isn't closed goes on to the end, as in browsers. */
const passedOver = /<!--.*?(?:-->|$)|<(title|script|style)\b(?:[^>]*\/>|.*?(?:<\/\1\s*>|$))/gis
const tag = /<(\/?)([a-z][^\s/>]*)((?:"[^"]*"|'[^']*'|[^"'>])*)>/gi

/** Calls the visitor for each tag and text of a web page in turn. The readers work in threads, which have no DOM. */
export function walkHtml(html: string, visitor: HtmlVisitor): void {
  const page = html.replace(passedOver, '')
  let at = 0
  for (const { 0: whole, 1: slash, 2: name = '', 3: attributes = '', index } of page.matchAll(tag)) {
    if (index > at) visitor.text(decodeHtml(page.slice(at, index)))
    if (slash) visitor.close(name.toLowerCase())
    else visitor.open(name.toLowerCase(), attributes)
    at = index + whole.length
  }
  visitor.text(decodeHtml(page.slice(at)))
}

export function htmlAttribute(attributes: string, name: string): string | undefined {
  const [, ...values] =
    new RegExp(`(?<![\\w-])${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s"'>]+))`, 'i').exec(attributes) ?? []
  const value = values.find(found => found !== undefined)
  return value && decodeHtml(value)
}

const marks: Record<string, string> = {
  ...{ grave: '\u0300', acute: '\u0301', circ: '\u0302', tilde: '\u0303', uml: '\u0308', ring: '\u030a' },
  ...{ caron: '\u030c', cedil: '\u0327' },
}

/** From U+00A0 on. */
const latin =
  'nbsp iexcl cent pound curren yen brvbar sect uml copy ordf laquo not shy reg macr deg plusmn sup2 sup3 acute micro para middot cedil sup1 ordm raquo frac14 frac12 frac34 iquest'
const signs: Record<string, string> = {
  ...Object.fromEntries(latin.split(' ').map((name, i) => [name, String.fromCharCode(0xa0 + i)])),
  ...{ amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" },
  ...{ szlig: 'ß', AElig: 'Æ', aelig: 'æ', OElig: 'Œ', oelig: 'œ', Oslash: 'Ø', oslash: 'ø' },
  ...{ ETH: 'Ð', eth: 'ð', THORN: 'Þ', thorn: 'þ', times: '×', divide: '÷' },
  ...{ ndash: '–', mdash: '—', lsquo: '‘', rsquo: '’', sbquo: '‚', ldquo: '“', rdquo: '”', bdquo: '„' },
  ...{ lsaquo: '‹', rsaquo: '›', hellip: '…', bull: '•', dagger: '†', permil: '‰', euro: '€', trade: '™' },
  ...{ larr: '←', uarr: '↑', rarr: '→', darr: '↓', minus: '−', ne: '≠', le: '≤', ge: '≥', infin: '∞' },
  ...{ ensp: '\u2002', emsp: '\u2003', thinsp: '\u2009', zwnj: '\u200c', zwj: '\u200d', check: '✓' },
}

/** Old programs count in it. */
const western = new TextDecoder('windows-1252')

/** The characters that mails and books name; rarer names stay as they are written. */
function decodeHtml(text: string): string {
  return text.replace(/&(?:#x([\da-f]{1,6})|#(\d{1,7})|([a-z]+\d*));?/gi, (written, hex, decimal, name = '') => {
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    if (!name)
      return code > 0x10ffff ? written : code < 256 ? western.decode(Uint8Array.of(code)) : String.fromCodePoint(code)
    const mark = lookUp(marks, name.slice(1))
    return lookUp(signs, name) ?? (mark ? (name.charAt(0) + mark).normalize('NFC') : written)
  })
}
