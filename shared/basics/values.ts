/** Plain values that come from outside: from a model, a page or a file. */

/** A number that the model gave, as a whole one and within its limits. What is missing or no number counts as `usual`. */
export function numberBetween(value: unknown, usual: number, least: number, most: number): number {
  const number = value == null || value === '' ? Number.NaN : Number(value)
  return Math.min(most, Math.max(least, Number.isNaN(number) ? usual : Math.round(number)))
}

/** A number, or a text that is one. */
export function finiteNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined
}

/** A text that came from outside. A number counts as its digits, anything else as empty. */
export function asText(value: unknown): string {
  return typeof value === 'string' ? value : typeof value === 'number' ? String(value) : ''
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** A value as people and models read it: a text as it is, nothing as nothing, all else as JSON. */
export function valueText(value: unknown): string {
  return typeof value === 'string' ? value : value == null ? '' : JSON.stringify(value, null, 2)
}

/** What is no record has no fields. */
export function fieldsOf(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {}
}

/** What is no list has no items. */
export function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

/** What lies at the end of a path such as "usage.input.cached", if anything. */
export function valueAt(value: unknown, path: string): unknown {
  return path.split('.').reduce((at, key) => (at as Record<string, unknown> | null | undefined)?.[key], value)
}

/** Undefined for a text that is no JSON. Editors on Windows put a byte order mark before it, which `JSON.parse` refuses. */
export function jsonIn(text: string): unknown {
  try {
    return JSON.parse(text.replace(/^\uFEFF/, ''))
  } catch {
    return undefined
  }
}

/** The words of whatever was thrown. */
export function messageOf(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}

/** Line breaks and runs of white space become one space each, and none stays at the ends. */
export function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

/**
 * An address, a key or a code as it is meant: input methods type its colons, letters and digits wide, and what is copied
 * from pages and chats may have marks in it that nobody sees.
 */
export function narrowText(text: string): string {
  return text
    .normalize('NFKC')
    .replace(/\p{Cf}/gu, '')
    .trim()
}

/** A service's key without what people copy with it: `export API_KEY="sk-1"`, "Bearer sk-1", "密钥：sk-1". */
export function keyIn(text: string): string {
  return narrowText(text).replace(aroundKey, '').replace(/\s/g, '')
}

const aroundKey =
  /^(?:["'`“‘\s]|(?:export|set)\s|(?:[\w-]+[_-])?(?:api[ _-]?)?(?:key|token|密钥|令牌)\s*[=:]|authorization\s*:|bearer\s)+|["'`”’,;\s]+$/gi

/** At most `length` characters, the last of them "…" when something was left out. */
export function ellipsize(text: string, length: number): string {
  return text.length > length ? `${firstCharacters(text, length - 1)}…` : text
}

/** Up to `length` of them. Half of an emoji would turn into a question mark on its way, so it is left out. */
export function firstCharacters(text: string, length: number): string {
  return text.slice(0, splitsCharacter(text, length) ? length - 1 : length)
}

/** Up to `length` characters from the end, without half an emoji. */
export function lastCharacters(text: string, length: number): string {
  const start = Math.max(0, text.length - length)
  return text.slice(splitsCharacter(text, start) ? start + 1 : start)
}

function splitsCharacter(text: string, at: number): boolean {
  return (text.codePointAt(at - 1) ?? 0) > 0xffff
}

/** The start and the end of a long text. */
export function withoutMiddle(text: string, start: number, gap: string, end: number): string {
  return text.length > start + end ? firstCharacters(text, start) + gap + lastCharacters(text, end) : text
}

/** What is left of a text for whom case, accents, spaces and signs don't count: an address has none of them. */
export function bareLetters(text: string): string {
  const plain = text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .normalize('NFC')
  return plain.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')
}

/** A text as a part of a regular expression that matches just that text. */
export function escapeForPattern(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
}

/** Texts with a stray per cent sign stay as they are. */
export function decodePercent(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Where the limits cross, the lower one holds. */
export function clamp(value: number, least: number, most: number): number {
  return Math.max(least, Math.min(value, most))
}

/** The value, if it is exactly one of the choices. */
export function oneOf<const Choice>(choices: readonly Choice[], value: unknown): Choice | undefined {
  return choices.find(choice => choice === value)
}
