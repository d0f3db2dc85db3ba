const wingdingsBullets: Record<string, string> = {
  l: '●',
  n: '■',
  q: '❑',
  u: '◆',
  v: '❖',
  Ø: '➢',
  ü: '✓',
  '§': '▪',
  Ÿ: '•',
  ð: '➔',
  à: '➢',
}

/** The signs of Zapf Dingbats, which other fonts have under other names. */
const dingbats: Record<string, string> = {
  ...{ 3: '✓', 4: '✔', 5: '✕', 6: '✖', H: '★', l: '●', m: '❍', n: '■', o: '❏', p: '❐', q: '❑', r: '❒' },
  ...{ s: '▲', t: '▼', u: '◆', v: '❖', Ô: '➔', à: '➠', â: '➢', ã: '➣', ä: '➤', è: '➨' },
}

/** Another set of signs: arrows. */
const wingdings3Bullets: Record<string, string> = { p: '▲', q: '▼', t: '◄', u: '►' }

/** Its letters are signs. */
export const isSignFont = (name: string) => /wingdings|webdings|dingbats|monotype sorts|symbol/i.test(name)

/** Bullets are often letters of a picture font, which the page doesn't have. */
export function bulletGlyph(text: string, font: string): string {
  const code = text.charCodeAt(0)
  const isOfSignFont = code >= 0xf000 && code <= 0xf0ff
  const char = isOfSignFont ? String.fromCharCode(code - 0xf000) : text.charAt(0)
  if (!char || (char >= '\ue000' && char <= '\uf8ff')) return '•'
  if (/wingdings 2/i.test(font)) return '•'
  if (/wingdings 3/i.test(font)) return wingdings3Bullets[char] ?? '►'
  if (/wingdings/i.test(font)) return wingdingsBullets[char] ?? '•'
  if (/dingbats|monotype sorts/i.test(font)) return dingbats[char] ?? '•'
  if (/symbol/i.test(font) || char === '·') return '•'
  if (char === 'o') return '◦'
  // In a font that nobody knows, no letter says which sign it is.
  return isOfSignFont ? '•' : char
}
