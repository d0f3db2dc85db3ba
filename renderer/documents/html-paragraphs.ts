import { htmlAttribute, walkHtml } from './html'

/** What a web page says, a line for each paragraph. `links`: with the addresses that lead out of it. */
export function paragraphsOfHtml(html: string, { links = false } = {}): string {
  let text = ''
  /** The one that is open, and where its words begin. A button may be a picture, which has its words beside it. */
  let link = { address: '', start: 0, pictures: '' }
  walkHtml(html, {
    open(name, attributes) {
      if (name === 'br') text += '\n'
      else if (name === 'td' || name === 'th') text += ' '
      else if (name === 'img') link.pictures += htmlAttribute(attributes, 'alt') ?? ''
      else if (name === 'a' && links)
        link = { address: htmlAttribute(attributes, 'href')?.trim() ?? '', start: text.length, pictures: '' }
    },
    text(words) {
      text += words
    },
    close(name) {
      if (/^(?:p|div|tr|h\d|li)$/.test(name)) text += '\n'
      if (name !== 'a') return
      if (/^(?:https?|mailto|tel):/i.test(link.address))
        text += told(link.address, text.slice(link.start), link.pictures)
      link.address = ''
    },
  })
  return text
    .replace(/[ \t\u00a0]+/g, ' ')
    .replace(/^ /gm, '')
    .replace(/\n\s*\n\s*/g, '\n\n')
    .trim()
}

/** "Join" is of no use without its address. */
function told(address: string, words: string, pictures: string): string {
  const seen = words.trim() ? words : pictures
  return `${words.trim() ? '' : pictures}${bare(seen) === bare(address) ? '' : ` <${address}>`}`
}

/** As people write an address. */
const bare = (address: string) => address.replace(/^(?:https?:\/\/|mailto:|tel:)|\/$|\s/gi, '').toLowerCase()
