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

/** Another set of signs: arrows. */
const wingdings3Bullets: Record<string, string> = { p: '▲', q: '▼', t: '◄', u: '►' }

/** Bullets are often letters of a picture font, which the page doesn't have. */
export function bulletGlyph(text: string, font: string): string {
  const code = text.charCodeAt(0)
  const char = code >= 0xf000 && code <= 0xf0ff ? String.fromCharCode(code - 0xf000) : text.charAt(0)
  if (!char || (char >= '\ue000' && char <= '\uf8ff')) return '•'
  if (/wingdings 2/i.test(font)) return '•'
  if (/wingdings 3/i.test(font)) return wingdings3Bullets[char] ?? '►'
  if (/wingdings/i.test(font)) return wingdingsBullets[char] ?? '•'
  if (/symbol/i.test(font) || char === '·') return '•'
  return char === 'o' ? '◦' : char
}
