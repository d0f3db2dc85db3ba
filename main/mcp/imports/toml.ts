import { isRecord } from '../../../shared/basics/values'

type Table = Record<string, unknown>

/**
 * Reads as much of TOML as configuration files use, and forgives what is merely against its rules, such as a repeated key.
 * Dates and unusual numbers stay texts. Throws with the number of the line.
 */
export function parseToml(text: string): Table {
  return new TomlReader(text).document()
}

const tokens = {
  blanks: /[ \t]*/y,
  /** Blanks, line breaks and comments. */
  gap: /(?:\s+|#.*)*/y,
  bareKey: /[\w-]+/y,
  bareValue: /\d{4}-\d\d-\d\d \d\d:\d\d[\d:.Zz+-]*|[^\s,\]}#]+/y,
}

/** By how they begin, the longer first. A text of several lines may end in two quotes of its own. */
const strings = [
  { quote: '"""', pattern: /"""(?:\r?\n)?((?:[^\\]|\\[\s\S])*?"{0,2})"""/y },
  { quote: "'''", pattern: /'''(?:\r?\n)?([\s\S]*?'{0,2})'''/y },
  { quote: '"', pattern: /"((?:[^"\\\n]|\\.)*)"/y },
  { quote: "'", pattern: /'([^'\n]*)'/y },
]

const decimal = /^[+-]?(?:0|[1-9][\d_]*)(?:\.[\d_]+)?(?:[eE][+-]?[\d_]+)?$/

class TomlReader {
  private at = 0

  constructor(private readonly text: string) {}

  document(): Table {
    const root = newTable()
    let table = root
    for (this.read(tokens.gap); this.at < this.text.length; this.read(tokens.gap)) {
      if (this.skip('[')) table = this.header(root)
      else this.pair(table)
    }
    return root
  }

  private header(root: Table): Table {
    const isListed = this.skip('[')
    const { above, key } = this.keyPath(root)
    if (!this.skip(isListed ? ']]' : ']')) this.fail('] was expected')
    if (!isListed) return tableIn(above, key)
    const table = newTable()
    const list = above[key]
    if (Array.isArray(list)) list.push(table)
    else above[key] = [table]
    return table
  }

  private pair(table: Table): void {
    const { above, key } = this.keyPath(table)
    if (!this.skip('=')) this.fail('= was expected')
    this.read(tokens.blanks)
    above[key] = this.value()
  }

  /** The last of its keys, and the table that those before it lead to. */
  private keyPath(from: Table): { above: Table; key: string } {
    for (let above = from; ; ) {
      this.read(tokens.blanks)
      const key = this.string() ?? this.read(tokens.bareKey) ?? this.fail('a key was expected')
      this.read(tokens.blanks)
      if (!this.skip('.')) return { above, key }
      above = tableIn(above, key)
    }
  }

  private value(): unknown {
    if (this.skip('[')) return this.array()
    if (this.skip('{')) return this.inlineTable()
    return this.string() ?? plainValue(this.read(tokens.bareValue) ?? this.fail('a value was expected'))
  }

  private array(): unknown[] {
    const items: unknown[] = []
    do {
      this.read(tokens.gap)
      if (this.at === this.text.length || this.text[this.at] === ']') break
      items.push(this.value())
      this.read(tokens.gap)
    } while (this.skip(','))
    return this.skip(']') ? items : this.fail('an array is not closed')
  }

  private inlineTable(): Table {
    const table = newTable()
    do {
      this.read(tokens.blanks)
      if (/^[}\r\n]?$/.test(this.text.charAt(this.at))) break
      this.pair(table)
      this.read(tokens.blanks)
    } while (this.skip(','))
    return this.skip('}') ? table : this.fail('an inline table is not closed')
  }

  /** Undefined when none begins here. */
  private string(): string | undefined {
    const kind = strings.find(({ quote }) => this.text.startsWith(quote, this.at))
    if (!kind) return undefined
    const content = this.read(kind.pattern, 1) ?? this.fail('a string is not closed')
    return kind.quote.startsWith('"') ? unescaped(content) : content
  }

  private read(pattern: RegExp, group = 0): string | undefined {
    pattern.lastIndex = this.at
    const match = pattern.exec(this.text)
    if (match) this.at = pattern.lastIndex
    return match?.[group]
  }

  private skip(sign: string): boolean {
    const isThere = this.text.startsWith(sign, this.at)
    if (isThere) this.at += sign.length
    return isThere
  }

  private fail(what: string): never {
    throw new Error(`TOML: ${what} (line ${this.text.slice(0, this.at).split('\n').length})`)
  }
}

/** Without a prototype, or a table named "__proto__" would be the one of every object in the program. */
function newTable(): Table {
  return Object.create(null)
}

/** Of a list of tables, the last. */
function tableIn(above: Table, key: string): Table {
  const value = above[key]
  const found = Array.isArray(value) ? value.at(-1) : value
  if (isRecord(found)) return found
  const table = newTable()
  above[key] = table
  return table
}

function plainValue(word: string): unknown {
  if (word === 'true' || word === 'false') return word === 'true'
  return decimal.test(word) ? Number(word.replaceAll('_', '')) : word
}

const escapes: Record<string, string> = { n: '\n', t: '\t', r: '\r', b: '\b', f: '\f', e: '\x1b' }

function unescaped(text: string): string {
  return text.replace(
    /\\(?:[ \t]*\r?\n\s*|(u[\da-fA-F]{4}|U[\da-fA-F]{8})|([\s\S]))/g,
    (_, point?: string, letter = '') =>
      point ? String.fromCodePoint(Number.parseInt(point.slice(1), 16)) : (escapes[letter] ?? letter),
  )
}
