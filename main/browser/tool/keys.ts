import { lookUp } from '../../../shared/basics/look-up'

const browserKeyNames: Record<string, string> = {
  enter: 'Enter',
  return: 'Enter',
  '\r': 'Enter',
  '\n': 'Enter',
  escape: 'Escape',
  esc: 'Escape',
  tab: 'Tab',
  backspace: 'Backspace',
  delete: 'Delete',
  space: 'Space',
  ' ': 'Space',
  arrowup: 'Up',
  up: 'Up',
  arrowdown: 'Down',
  down: 'Down',
  arrowleft: 'Left',
  left: 'Left',
  arrowright: 'Right',
  right: 'Right',
  pageup: 'PageUp',
  pagedown: 'PageDown',
  home: 'Home',
  end: 'End',
}

/** The key that the model means: one with a name, or a single character. */
export function browserKeyOf(given: string): string | undefined {
  if (given.length === 1) return lookUp(browserKeyNames, given) ?? given
  return lookUp(browserKeyNames, given.toLowerCase().replace(/\s/g, ''))
}
