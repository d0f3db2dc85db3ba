import { lookUp } from '../../../shared/basics/look-up'
import type { Strokes } from './presses'

/** The helper's name of a key, and what else the model may call it. */
const otherNames = {
  enter: 'return',
  numpadenter: 'kp_enter',
  escape: 'esc',
  backspace: 'back_space bksp',
  delete: 'del',
  insert: 'ins',
  pageup: 'prior page_up pgup',
  pagedown: 'next page_down pgdn',
  ctrl: 'control control_l ctl',
  rctrl: 'control_r',
  shift: 'shift_l',
  rshift: 'shift_r',
  alt: 'alt_l option',
  ralt: 'alt_r',
  win: 'super_l meta_l windows command cmd super meta',
  rwin: 'super_r meta_r',
  capslock: 'caps_lock',
  numlock: 'num_lock',
  scrolllock: 'scroll_lock',
  printscreen: 'print prtsc print_screen',
  left: 'arrowleft',
  right: 'arrowright',
  up: 'arrowup',
  down: 'arrowdown',
  add: 'kp_add',
  subtract: 'kp_subtract',
  multiply: 'kp_multiply',
  divide: 'kp_divide',
  decimal: 'kp_decimal',
  space: 'spacebar',
  menu: 'apps',
  volumeup: 'xf86audioraisevolume',
  volumedown: 'xf86audiolowervolume',
  volumemute: 'xf86audiomute',
  mediaplay: 'xf86audioplay',
  medianext: 'xf86audionext',
  mediaprev: 'xf86audioprev',
  plus: '+',
  minus: '-',
  equal: '= equals',
  comma: ',',
  period: '.',
  slash: '/',
  backslash: '\\',
  semicolon: ';',
  quote: "' apostrophe",
  bracketleft: '[',
  bracketright: ']',
  grave: '`',
}

const keyAliases = new Map(
  Object.entries(otherNames).flatMap(([key, names]) => names.split(' ').map(name => [name, key])),
)

/** Where a capital first letter is not enough. */
const keyDisplayNames: Record<string, string> = {
  rctrl: 'Ctrl',
  rshift: 'Shift',
  ralt: 'Alt',
  rwin: 'Win',
  escape: 'Esc',
  pageup: 'PageUp',
  pagedown: 'PageDown',
  plus: '+',
  minus: '-',
}

/** The helper's names for "Return" or "ctrl+s". Null when it is no key or combination. */
export function parseKeyCombo(text: string): string[] | null {
  const whole = text.trim().toLowerCase()
  const parts =
    whole === '+' ? ['+'] : whole.endsWith('++') ? [...whole.slice(0, -2).split('+'), '+'] : whole.split('+')
  const keys = parts.map(part => keyAliases.get(part.trim()) ?? part.trim().replace(/^kp_(\d)$/, 'numpad$1'))
  return keys.some(key => key === '' || /\p{Cc}/u.test(key)) ? null : keys // Windows takes a control character for Ctrl and a letter
}

const isModifier = (key: string) => /^r?(ctrl|shift|alt|win)$/.test(key)

/** One key may hand the keyboard to another app or a button, and the others would then be typed there. */
export const isSeveralKeys = (keys: string[]): boolean => keys.filter(key => !isModifier(key)).length > 1

const marks =
  'space plus minus equal comma period slash backslash semicolon quote bracketleft bracketright grave add subtract multiply divide decimal'
const isCharacter = (key: string) => [...key].length === 1 || /^numpad\d$/.test(key) || marks.split(' ').includes(key)

export function areForPasting(keys: string[]): boolean {
  const holds = (modifier: string) => keys.includes(modifier) || keys.includes(`r${modifier}`)
  return (holds('shift') && keys.includes('insert')) || (holds('ctrl') && keys.includes('v'))
}

/** Whether these keys write or paste something. */
export function writesText(keys: string[]): boolean {
  const holds = (modifier: string) => keys.includes(modifier) || keys.includes(`r${modifier}`)
  if (holds('win')) return false
  if (areForPasting(keys)) return true
  if (holds('ctrl') && !holds('alt')) return false
  const isShortcut = keys.includes('alt') && !holds('ctrl') // with Ctrl, or on the right, Alt writes more characters
  return !isShortcut && keys.some(isCharacter)
}

/** What these keys may press. */
export function strokesIn(keys: string[]): Strokes {
  const holds = (modifier: string) => keys.includes(modifier) || keys.includes(`r${modifier}`)
  const isShortcut = holds('ctrl') || holds('win')
  return {
    enter: keys.includes('enter') || keys.includes('numpadenter'),
    space: keys.includes('space') && !holds('alt'),
    letters: isShortcut ? '' : (keys.find(key => [...key].length === 1) ?? ''),
    alt: holds('alt'),
  }
}

/** Of the whole screen, into the clipboard or a film. */
export function takesPicture(keys: string[]): boolean {
  const [last = ''] = keys.filter(key => !isModifier(key))
  const holds = (modifier: string) => keys.includes(modifier) || keys.includes(`r${modifier}`)
  return last === 'printscreen' || (holds('win') && (holds('shift') || holds('alt')) && /^[sr]$/.test(last))
}

export function endsSession(keys: string[]): boolean {
  const holds = (modifier: string) => keys.includes(modifier) || keys.includes(`r${modifier}`)
  return holds('ctrl') && holds('alt') && (keys.includes('delete') || keys.includes('backspace'))
}

/** Whether these keys open a menu, which may paste. */
export function opensMenu(keys: string[]): boolean {
  const [last] = keys.filter(key => !isModifier(key))
  const byAlt = keys.includes('alt') && (!last || [...last].length === 1)
  return byAlt || last === 'menu' || last === 'f10'
}

/** Keys to hold during a click. Nothing but modifiers: any other would be typed into an app that may only be clicked. */
export function parseModifiers(text: string): string[] | null {
  const keys = text.trim() ? parseKeyCombo(text) : []
  return keys?.every(isModifier) ? keys : null
}

export function keysForHelper(keys: string[]): string {
  return keys.length > 0 ? encodeURIComponent(keys.join('+').toWellFormed()) : '-'
}

export function keyDisplay(keys: string[]): string {
  return keys.map(key => lookUp(keyDisplayNames, key) ?? key.charAt(0).toUpperCase() + key.slice(1)).join('+')
}
