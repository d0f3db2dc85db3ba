/** Pictures and videos that a model's page names by their ids. */

const idInAttribute = String.raw`(\b(?:src|poster)\s*=\s*["'])\s*([iv]\d+)\s*(?=["'])`
const idInUrl = String.raw`url\(\s*(?:(["'])\s*)?([iv]\d+)\s*(?:["']\s*)?\)`
const idsInHtml = new RegExp(`${idInAttribute}|${idInUrl}`, 'gi')

export function htmlMediaIds(html: string): string[] {
  return [...new Set([...html.matchAll(idsInHtml)].map(match => (match[2] ?? match[4] ?? '').toLowerCase()))]
}

/** An address needs no quotes in `url()`, and one added there would end the `style="…"` around it. */
export function rewriteHtmlMedia(html: string, addressOf: (id: string) => string): string {
  return html.replace(idsInHtml, (_, start?: string, id = '', quote = '', urlId = '') =>
    start ? start + addressOf(id.toLowerCase()) : `url(${quote}${addressOf(urlId.toLowerCase())}${quote})`,
  )
}
