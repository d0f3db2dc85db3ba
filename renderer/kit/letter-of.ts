/** What the keys that have signs of ours on them count as. */
const signs: Record<number, string> = { 188: ',', 219: '[', 221: ']' }

/**
 * What a shortcut calls the pressed key. A keyboard for Russian, Greek, Hebrew or Arabic has no Latin letters: there the
 * key's number tells which one it stands for, as it does for the browser's own shortcuts.
 */
export function letterOf({ key, keyCode }: Pick<KeyboardEvent, 'key' | 'keyCode'>): string {
  if (key.length !== 1 || key <= '~') return key.toLowerCase()
  return signs[keyCode] ?? String.fromCharCode(keyCode).toLowerCase()
}
