/** One key of a front matter. People write these by hand, so the reader of a key decides whether it wants a text or a list. */
export interface FrontMatterField {
  /** Read as a text. Empty for a list or a map that stands in the lines below the key. */
  text: string
  /** When it is written as a list, the items; as a map, the keys. */
  items?: string[]
  /** As it stands in the file, with all lines up to the next key: for writing it again unchanged. */
  source: string
}

export interface FrontMatter {
  /** By their keys as written. Of a repeated key the last counts. */
  fields: Map<string, FrontMatterField>
  /** All that follows; the whole text when there is no front matter. */
  body: string
}

/** In characters. Files of strangers are read before every message, and hundreds of them must not hold it up. */
const longestFrontMatter = 16_384

/** Reads the block between two "---" lines at the top of a Markdown file: the part of YAML that such files use. */
export function parseFrontMatter(file: string): FrontMatter {
  const text = file.replace(/^\uFEFF/, '')
  const block = /^---[ \t]*\r?\n([\s\S]*?)\r?\n---[ \t]*(?:\r?\n|$)/.exec(text.slice(0, longestFrontMatter))
  const fields = new Map<string, FrontMatterField>()
  if (!block) return { fields, body: text }
  const lines = (block[1] ?? '').split(/\r?\n/)
  const closing = new ClosingLines(lines)
  for (let at = 0; at < lines.length; ) {
    const [, key, written = ''] = keyLine.exec(lines[at] ?? '') ?? []
    const value = written.trim()
    const end = key ? endOfValue(value, lines, at + 1, closing) : at + 1
    if (key) {
      const source = lines.slice(at, end).join('\n').trimEnd()
      fields.set(key, { ...readValue(value, lines.slice(at + 1, end)), source })
    }
    at = end
  }
  return { fields, body: text.slice(block[0].length) }
}

/** A field as a list, however it is written. A text is split at the commas outside of parentheses. */
export function frontMatterList(field: FrontMatterField | undefined): string[] {
  const items = field?.items ?? field?.text.match(/(?:\([^()]*\)|[^,])+/g) ?? []
  return items.map(item => item.trim()).filter(item => item !== '')
}

/** The line of a key whose value is a text. Line breaks become spaces. */
export function frontMatterLine(key: string, value: string): string {
  const text = value.replace(/\s+/g, space => (/[\r\n]/.test(space) ? ' ' : space)).trim()
  const isPlain = /^[\w\u0080-\uffff][^:#]*$/.test(text) && !/^(true|false|null|yes|no)$/i.test(text)
  return `${key}: ${isPlain ? text : JSON.stringify(text)}`
}

/** A whole file. */
export function writeFrontMatter(lines: readonly string[], body: string): string {
  return `---\n${lines.join('\n')}\n---\n\n${body.trim()}\n`
}

const keyLine = /^([A-Za-z_][\w-]*)[ \t]*:(?:[ \t](.*))?$/s

/** The next key; only within quotes can a line look like one. */
function endOfValue(value: string, lines: string[], from: number, closing: ClosingLines): number {
  const isOpen = /^["']/.test(value) && !quoted.test(value)
  let end = isOpen ? closing.after(value.charAt(0), from) : from
  while (end < lines.length && !keyLine.test(lines[end] ?? '')) end++
  return end
}

/** Where quotes end, looked for once: in a hostile file thousands begin, and none ends. */
class ClosingLines {
  private readonly found: Record<string, number[]> = {}

  constructor(private readonly lines: string[]) {}

  /** Behind the first line from there on that closes the quote. If none does, the same place: it must not swallow the other keys. */
  after(quote: string, from: number): number {
    const left = (this.found[quote] ??= this.lines
      .flatMap((line, at) => (endsInQuote(line.trim(), quote) ? at : []))
      .reverse())
    while ((left.at(-1) ?? from) < from) left.pop()
    return (left.at(-1) ?? from - 1) + 1
  }
}

const quoted = /^(?:"(?:[^"\\]|\\.)*"|'(?:[^']|'')*')/s

function endsInQuote(text: string, quote: string): boolean {
  if (!text.endsWith(quote)) return false
  let backslashes = 0
  while (text.at(-2 - backslashes) === '\\') backslashes++
  return quote === "'" || backslashes % 2 === 0
}

function readValue(value: string, below: string[]): Omit<FrontMatterField, 'source'> {
  if (/^[|>][+-]?\d*(\s+#.*)?$/.test(value)) return { text: readBlockText(value, below) }
  if (/^["']/.test(value)) return { text: readQuotedText(value, below) }
  const first = withoutComment(` ${value}`)
  const text = [first, ...continuation(below)].join(' ').trim()
  const items = first === '' ? readBlockItems(below) : /^\[.*\]$/s.test(text) ? readFlowItems(text) : []
  return items.length > 0 || text === '[]' ? { text, items } : { text }
}

/** "|" keeps the line breaks; ">" keeps only those around empty lines. */
function readBlockText(sign: string, below: string[]): string {
  const lines = takeWhile(below, line => !/^\S/.test(line))
  const indent = lines.reduce((least, line) => (line.trim() ? Math.min(least, line.search(/\S/)) : least), Infinity)
  const text = lines.map(line => line.slice(indent)).join('\n')
  return (sign.startsWith('>') ? text.replace(/(?<=[^\n])\n(?=[^\n])/g, ' ') : text).trim()
}

function readQuotedText(value: string, below: string[]): string {
  const quote = value.charAt(0)
  const closed = quoted.exec(value)?.[0]
  if (closed && withoutComment(value.slice(closed.length)) === '') return unquoteScalar(closed)
  if (value.length > 1 && endsInQuote(value, quote)) return unquoteScalar(value)
  const count = below.findIndex(line => endsInQuote(line.trim(), quote)) + 1
  if (count > 0) return unquoteScalar([value, ...below.slice(0, count).map(line => line.trim())].join(' '))
  const text = [value, ...continuation(below)].join(' ')
  return closed ? text : unquoteScalar(text + quote) // a text may just begin with a word in quotes
}

function readFlowItems(text: string): string[] {
  return text
    .slice(1, -1)
    .split(',')
    .map(item => unquoteScalar(item.trim()))
}

function readBlockItems(below: string[]): string[] {
  const lines = takeWhile(below, line => /^(\s|- |#|$)/.test(line))
  const indentOf = (line: string) => line.search(/\S/)
  const listed = lines.filter(line => /^\s*-\s/.test(line))
  if (listed.length === 0) return lines.flatMap(line => /^ {1,4}([\w.@/-]+)\s*:(?:\s|$)/.exec(line)?.[1] ?? [])
  return listed
    .filter(line => indentOf(line) <= indentOf(listed[0] ?? '') + 2) // deeper ones belong to an item
    .map(line => withoutComment(line.trim().slice(1)))
    .map(item => unquoteScalar(/^([\w.@/-]+):$/.exec(item)?.[1] ?? item))
}

/** The indented lines that carry a text on. */
function continuation(below: string[]): string[] {
  const carriesOn = (line: string) => /^\s+[^\s#]/.test(line) && !/^\s+(?:[A-Za-z_][\w-]*\s*:(?:\s|$)|-\s)/.test(line)
  return takeWhile(below, carriesOn).map(line => line.trim())
}

const escapes: Record<string, string> = { n: '\n', t: '\t' }

function unquoteScalar(text: string): string {
  if (/^'.*'$/s.test(text)) return text.slice(1, -1).replaceAll("''", "'")
  if (!/^".*"$/s.test(text)) return text
  return text.slice(1, -1).replace(/\\(["\\nt])/g, (_, letter: string) => escapes[letter] ?? letter)
}

function withoutComment(text: string): string {
  return text.replace(/\s#.*$/s, '').trim()
}

function takeWhile(lines: string[], fits: (line: string) => boolean): string[] {
  const end = lines.findIndex(line => !fits(line))
  return end < 0 ? lines : lines.slice(0, end)
}
