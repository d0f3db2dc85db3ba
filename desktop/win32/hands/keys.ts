import { keyOf } from '../calls/keyboard'

/** A key that shares its number with one on the number pad, or on the left. */
export const extended = 0x100

const numbered = (name: string, first: number, count: number, key: number) =>
  Array.from({ length: count }, (_, i) => [`${name}${first + i}`, key + i] as const)

/** Windows' numbers for the keys that have names. */
const named = new Map<string, number>([
  ...Object.entries({
    backspace: 0x08,
    tab: 0x09,
    enter: 0x0d,
    escape: 0x1b,
    space: 0x20,
    delete: 0x2e | extended,
    insert: 0x2d | extended,
    home: 0x24 | extended,
    left: 0x25 | extended,
    up: 0x26 | extended,
    right: 0x27 | extended,
    down: 0x28 | extended,
    pageup: 0x21 | extended,
    pagedown: 0x22 | extended,
    end: 0x23 | extended,
    shift: 0xa0,
    rshift: 0xa1,
    ctrl: 0xa2,
    rctrl: 0xa3 | extended,
    alt: 0xa4,
    ralt: 0xa5 | extended,
    win: 0x5b | extended,
    rwin: 0x5c | extended,
    menu: 0x5d | extended,
    capslock: 0x14,
    numlock: 0x90 | extended,
    scrolllock: 0x91,
    pause: 0x13,
    printscreen: 0x2c | extended,
    numpadenter: 0x0d | extended,
    multiply: 0x6a,
    add: 0x6b,
    subtract: 0x6d,
    decimal: 0x6e,
    divide: 0x6f | extended,
    volumemute: 0xad | extended,
    volumedown: 0xae | extended,
    volumeup: 0xaf | extended,
    medianext: 0xb0 | extended,
    mediaprev: 0xb1 | extended,
    mediaplay: 0xb3 | extended,
  }),
  ...numbered('numpad', 0, 10, 0x60),
  ...numbered('f', 1, 24, 0x70),
])

/** Names of characters that can't stand for themselves. */
const symbols = new Map(
  Object.entries({
    plus: '+',
    minus: '-',
    equal: '=',
    comma: ',',
    period: '.',
    slash: '/',
    backslash: '\\',
    semicolon: ';',
    quote: "'",
    bracketleft: '[',
    bracketright: ']',
    grave: '`',
  }),
)

/** The key of a name, after those that have to be held for it. */
export function keysFor(name: string): number[] {
  const key = named.get(name)
  if (key !== undefined) return [key]
  const character = symbols.get(name) ?? name
  const found = keyOf(character)
  if (found) return [...found.held.flatMap(keysFor), found.key]
  // On a Greek keyboard, Ctrl+C is still the key that bears a C elsewhere.
  if (/^[a-z\d]$/i.test(character)) return [character.toUpperCase().charCodeAt(0)]
  throw new Error([...character].length > 1 ? `there is no key "${name}"` : `this keyboard has no key "${name}"`)
}
