/** Plain values that come from outside: from a model, a page or a file. */

/** A number that the model gave, as a whole one and within its limits. What is missing or no number counts as `usual`. */
export function numberBetween(value: unknown, usual: number, least: number, most: number): number {
  const number = value == null || value === '' ? Number.NaN : Number(value)
  return Math.min(most, Math.max(least, Number.isNaN(number) ? usual : Math.round(number)))
}

/** A text that came from outside. A number counts as its digits, anything else as empty. */
export function asText(value: unknown): string {
  return typeof value === 'string' ? value : typeof value === 'number' ? String(value) : ''
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

/** At most `length` characters, the last of them "…" when something was left out. No emoji is cut in half. */
export function ellipsize(text: string, length: number): string {
  return text.length > length ? `${text.slice(0, length - 1).replace(/[\ud800-\udbff]$/, '')}…` : text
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
