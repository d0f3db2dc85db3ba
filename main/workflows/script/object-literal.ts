/*
 * Turns the source text of an object literal into plain values by walking over its characters.
 * `readObjectLiteral` checks the opening brace and starts a `LiteralReader`, whose methods call
 * one another recursively and share one cursor, `at`. Each method leaves the cursor just after
 * what it consumed, so their order of calls is the grammar. Whatever the grammar doesn't cover
 * throws a `ScriptFault`, so a caller gets a whole value or none.
 */
import { ScriptFault, skipSpaceAndComments } from './source-text'

export interface ObjectLiteral {
  value: Record<string, unknown>
  /** Just after its closing brace. */
  end: number
  /** Where the value of each of its own keys is written. */
  places: Map<string, { start: number; end: number }>
}

const metaSizeLimit = 65_536
/**
 * Bounds the recursion between `value` and `object`, so a long run of brackets ends in a
 * `ScriptFault` and not in a stack overflow.
 */
const deepest = 32

/** Reads a script's meta as it is written. Nothing of it is run: scripts are listed before anybody has approved them. */
export function readObjectLiteral(text: string, start: number): ObjectLiteral {
  if (text[start] !== '{') {
    throw new ScriptFault('`export const meta` must be an object literal: { name: "…", description: "…" }')
  }
  const reader = new LiteralReader(text, start)
  const value = reader.object(0)
  if (reader.at - start > metaSizeLimit) throw new ScriptFault('meta is too long')
  return { value, end: reader.at, places: reader.places }
}

/**
 * These patterns are sticky because `take` matches them exactly at the cursor. A searching pattern
 * could match further on and move the cursor by the wrong amount.
 */
const quotes = /["'`]/y
const plainKey = /[a-zA-Z_$\u0080-\uffff][\w$\u0080-\uffff]*|\d+/y
const number = /-?(?:0x[\da-f]+|(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?)/iy
const word = /(?:true|false|null)(?![\w$])/y
const controlCharacters = new Map(Object.entries({ n: '\n', r: '\r', t: '\t', b: '\b', f: '\f', v: '\v' }))

class LiteralReader {
  readonly places: ObjectLiteral['places'] = new Map()

  constructor(
    private readonly text: string,
    public at: number,
  ) {}

  /**
   * Places are kept at depth 0 only. In `{ name: 'old' }` the value has start 8 and end 13, quotes
   * included, and renaming relies on that. A repeated key keeps its last value and place.
   */
  object(depth: number): Record<string, unknown> {
    const entries = this.itemsUntil('}', () => {
      const key = this.key()
      this.next()
      const start = this.at
      const value = this.value(depth + 1)
      if (depth === 0) this.places.set(key, { start, end: this.at })
      return [key, value] as const
    })
    // `fromEntries` defines own properties, so a key `__proto__` becomes plain data and doesn't
    // set the prototype.
    return Object.fromEntries(entries)
  }

  private itemsUntil<Item>(closing: string, read: () => Item): Item[] {
    const items: Item[] = []
    this.at++
    // Checking here again after a comma allows a trailing one. At the end of the text `next` gives
    // '', which `read` refuses, so the loop ends.
    while (this.next() !== closing) {
      items.push(read())
      const after = this.next()
      if (after === ',') this.at++
      else if (/[+(.[]/.test(after)) refuse('meta is read as written, not run: no expressions in it')
      else if (after !== closing) refuse(`a , or ${closing} was expected`)
    }
    this.at++
    return items
  }

  /** With its colon. */
  private key(): string {
    if (this.next() === '[') refuse('no computed keys in meta')
    if (this.take(/\.\.\./y)) refuse('no ... in meta')
    const key = this.string() ?? this.take(plainKey) ?? refuse('a key was expected')
    const after = this.next()
    if (after === '(') refuse('no methods in meta')
    if (after === ',' || after === '}') {
      refuse(`"${key}" needs a value: meta is read as written (no names standing for values)`)
    }
    if (after !== ':') refuse('a : was expected')
    this.at++
    return key
  }

  private value(depth: number): unknown {
    if (depth > deepest) refuse('meta is nested too deeply')
    const first = this.next()
    if (first === '{') return this.object(depth)
    if (first === '[') return this.itemsUntil(']', () => this.value(depth + 1))
    const digits = this.take(number)
    // `Number('-0x1f')` is NaN, so the sign is taken off first: -0x1f becomes -31.
    if (digits) return digits.startsWith('-') ? -Number(digits.slice(1)) : Number(digits)
    const known = this.take(word)
    if (known) return JSON.parse(known)
    if (/[a-zA-Z_$]/.test(first)) refuse('meta is read as written, not run: no names, calls or functions in it')
    return this.string() ?? refuse('a value was expected')
  }

  private string(): string | undefined {
    const quote = this.take(quotes)
    if (!quote) return undefined
    let value = ''
    for (;;) {
      const character = this.text[this.at++] ?? refuse('a string is not closed')
      if (character === quote) return value
      if (quote === '`' && character === '$' && this.text[this.at] === '{') {
        refuse('no $\u007b…} in meta: it is read as written, not run')
      }
      if (quote !== '`' && /[\r\n]/.test(character)) refuse('a string runs past the end of its line')
      value += character === '\\' ? this.escaped() : character
    }
  }

  private escaped(): string {
    if (this.take(/\r\n?|\n/y)) return ''
    if (this.take(/0(?!\d)/y)) return '\0'
    const letter = this.text[this.at++] ?? refuse('a string is not closed')
    if (letter !== 'x' && letter !== 'u') return controlCharacters.get(letter) ?? letter
    const digits = this.take(letter === 'x' ? /[\da-f]{2}/iy : /[\da-f]{4}|\{[\da-f]{1,6}\}/iy)
    // Without digits this is NaN, which fails the comparison and is refused like a code above the
    // limit. `parseInt` stops at the closing brace, so `{1F600}` needs only its opening one
    // removed.
    const code = Number.parseInt(digits?.replace('{', '') ?? '', 16)
    return code <= 0x10ffff ? String.fromCodePoint(code) : refuse(`a bad \\${letter} escape`)
  }

  /** Goes on to the next character that means something, and looks at it. */
  private next(): string {
    this.at = skipSpaceAndComments(this.text, this.at)
    return this.text.charAt(this.at)
  }

  /**
   * Without a match the cursor stays put, so callers can try one pattern after another.
   */
  private take(pattern: RegExp): string | undefined {
    pattern.lastIndex = this.at
    const found = pattern.exec(this.text)?.[0]
    this.at += found?.length ?? 0
    return found
  }
}

function refuse(reason: string): never {
  throw new ScriptFault(`\`export const meta\` must be a plain object literal — ${reason}`)
}
