const longestTitle = 2000

export function titleOfHtml(html: string): string {
  const start = html.search(/<title\b/i)
  const [, title = ''] = /^<title[^>]*>([^<]*)<\/title>/i.exec(html.slice(start, start + longestTitle)) ?? []
  return textOfHtml(title)
}

const characters: Record<string, string> = { nbsp: ' ', amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" }

/**
 * All words of a page, without looking at its structure. Pages may be long and broken on purpose: nothing here searches
 * the rest of the text for an end that may not come more than once.
 */
export function textOfHtml(html: string): string {
  const text = withoutScripts(html)
  const lastTagEnd = text.lastIndexOf('>') + 1
  return (text.slice(0, lastTagEnd).replace(/<[^>]*>/g, ' ') + text.slice(lastTagEnd))
    .replace(/&(nbsp|amp|lt|gt|quot|#39);/g, (_, name) => characters[name] ?? '')
    .replace(/\s{2,}/g, ' ')
    .trim()
}

/** Nor styles. One that is never closed takes the rest of the page, as in browsers. */
function withoutScripts(html: string): string {
  const start = /<(script|style|noscript)\b/gi
  let text = ''
  let at = 0
  for (let found = start.exec(html); found; found = start.exec(html)) {
    text += `${html.slice(at, found.index)} `
    const end = new RegExp(`</${found[1]}\\s*>`, 'gi')
    end.lastIndex = start.lastIndex
    if (!end.test(html)) return text
    at = end.lastIndex
    start.lastIndex = at
  }
  return text + html.slice(at)
}
