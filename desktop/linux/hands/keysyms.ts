/**
 * Turns the name of a key, or a single character, into the X11 number that stands for it. Names
 * are looked up in a table built once when the module loads, with the numpad digits and function
 * keys counted up from their first number: f1 is 0xffbe, so f24 is 0xffd5. What the table lacks is
 * handled as a character.
 */
const numbered = (name: string, first: number, count: number, symbol: number) =>
  Array.from({ length: count }, (_, i) => [`${name}${first + i}`, symbol + i] as const)

/** X11's numbers for the keys that have names. */
const named = new Map<string, number>([
  ...Object.entries({
    backspace: 0xff08,
    tab: 0xff09,
    enter: 0xff0d,
    escape: 0xff1b,
    delete: 0xffff,
    insert: 0xff63,
    home: 0xff50,
    left: 0xff51,
    up: 0xff52,
    right: 0xff53,
    down: 0xff54,
    pageup: 0xff55,
    pagedown: 0xff56,
    end: 0xff57,
    shift: 0xffe1,
    rshift: 0xffe2,
    ctrl: 0xffe3,
    rctrl: 0xffe4,
    alt: 0xffe9,
    ralt: 0xffea,
    win: 0xffeb,
    rwin: 0xffec,
    menu: 0xff67,
    capslock: 0xffe5,
    numlock: 0xff7f,
    scrolllock: 0xff14,
    pause: 0xff13,
    printscreen: 0xff61,
    numpadenter: 0xff8d,
    multiply: 0xffaa,
    add: 0xffab,
    subtract: 0xffad,
    decimal: 0xffae,
    divide: 0xffaf,
    volumedown: 0x1008ff11,
    volumemute: 0x1008ff12,
    volumeup: 0x1008ff13,
    mediaplay: 0x1008ff14,
    mediaprev: 0x1008ff16,
    medianext: 0x1008ff17,
    space: 0x20,
    plus: 0x2b,
    minus: 0x2d,
    equal: 0x3d,
    comma: 0x2c,
    period: 0x2e,
    slash: 0x2f,
    backslash: 0x5c,
    semicolon: 0x3b,
    quote: 0x27,
    bracketleft: 0x5b,
    bracketright: 0x5d,
    grave: 0x60,
  }),
  ...numbered('numpad', 0, 10, 0xffb0),
  ...numbered('f', 1, 24, 0xffbe),
])

export function symbolOfKey(name: string): number {
  // Spreading counts code points, so an emoji of two UTF-16 units still passes as one character.
  // The table is case-sensitive: "A" gives 0x41 as a character, but "F1" throws.
  const symbol = named.get(name) ?? ([...name].length === 1 ? symbolOfCharacter(name) : undefined)
  if (symbol === undefined) throw new Error(`there is no key "${name}"`)
  return symbol
}

/** None for control characters, but for the line break and the tab. */
export function symbolOfCharacter(character: string): number | undefined {
  if (character === '\n' || character === '\t') return named.get(character === '\n' ? 'enter' : 'tab')
  // With the u flag, Cs matches only half of a surrogate pair, never a complete one.
  if (/[\p{Cc}\p{Cs}]/u.test(character)) return undefined
  const point = character.codePointAt(0) ?? 0
  // Latin-1 characters are their own symbols, so "é" is 0xe9; others are shifted, so "€" (U+20AC)
  // becomes 0x10020ac.
  return point < 0x100 ? point : 0x1000000 + point
}
