/**
 * Some signs turn the direction of the text after them and are not seen themselves: with them a command or a line of code
 * reads as another one. Here they are seen, and turn nothing.
 */
export function revealDirectionSigns(text: string): string {
  return text.replace(/[\u202a-\u202e\u2066-\u2069]/g, sign => `<U+${sign.charCodeAt(0).toString(16).toUpperCase()}>`)
}
