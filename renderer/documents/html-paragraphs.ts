/** What a web page says, a line for each paragraph. `links`: with the addresses that lead out of it. */
export function paragraphsOfHtml(html: string, { links = false } = {}): string {
  const document = new DOMParser().parseFromString(
    html.replace(/<(?:br|\/p|\/div|\/tr|\/h\d|\/li)\b[^<>]*>/gi, '$&\n').replace(/<t[dh]\b/gi, ' $&'),
    'text/html',
  )
  for (const one of document.querySelectorAll('script, style, head')) one.remove()
  if (links) for (const link of document.querySelectorAll('a[href]')) tellAddress(link)
  return (document.body.textContent ?? '')
    .replace(/[ \t\u00a0]+/g, ' ')
    .replace(/^ /gm, '')
    .replace(/\n\s*\n\s*/g, '\n\n')
    .trim()
}

/** "Join" is of no use without its address. A button may be a picture, which has its words beside it. */
function tellAddress(link: Element): void {
  const address = link.getAttribute('href')?.trim() ?? ''
  if (!/^(?:https?|mailto|tel):/i.test(address)) return
  const pictures = [...link.querySelectorAll('img[alt]')].map(picture => picture.getAttribute('alt'))
  if (!link.textContent?.trim()) link.append(pictures.join(' '))
  if (bare(link.textContent ?? '') !== bare(address)) link.append(` <${address}>`)
}

/** As people write an address. */
const bare = (address: string) => address.replace(/^(?:https?:\/\/|mailto:|tel:)|\/$|\s/gi, '').toLowerCase()
