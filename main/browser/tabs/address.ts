const host = /^(localhost|[\w-]+(?:\.[\w-]+)+)(?::\d+)?(?:\/.*)?$/i

/** What was typed, as an address to load: words become a search. Null for nothing, and for all that is not on the web. */
export function normalizeAddress(typed: string): string | null {
  const text = typed.trim()
  if (/^(https?:\/\/|about:blank$)/i.test(text)) return text
  if (!text || /^(?!localhost:\d)[a-z][a-z\d+.-]*:/i.test(text)) return null
  const name = host.exec(text)?.[1]?.toLowerCase()
  if (!name) return `https://www.bing.com/search?q=${encodeURIComponent(text.toWellFormed())}`
  return `${name === 'localhost' || name === '127.0.0.1' ? 'http' : 'https'}://${text}`
}
