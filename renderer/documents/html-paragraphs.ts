/** What a web page says, a line for each paragraph. */
export function paragraphsOfHtml(html: string): string {
  const document = new DOMParser().parseFromString(
    html.replace(/<(?:br|\/p|\/div|\/tr|\/h\d|\/li)\b[^<>]*>/gi, '$&\n').replace(/<t[dh]\b/gi, ' $&'),
    'text/html',
  )
  for (const one of document.querySelectorAll('script, style, head')) one.remove()
  return (document.body.textContent ?? '')
    .replace(/[ \t\u00a0]+/g, ' ')
    .replace(/^ /gm, '')
    .replace(/\n\s*\n\s*/g, '\n\n')
    .trim()
}
