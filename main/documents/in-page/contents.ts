/** A list of the titles that follow becomes links to them, by which it gets its page numbers. Typed ones are guesses. */
export function linkContents(): void {
  const titles = new Map<string, Element>()
  for (const title of document.querySelectorAll('h1, h2, h3, h4')) titles.set(wordsOf(title), title)
  const found = [...document.querySelectorAll('li, p, td, div')].flatMap(line => {
    const isPlain = !line.querySelector('a, li, p, td, div, h1, h2, h3, h4')
    const title = isPlain ? (titles.get(wordsOf(line)) ?? titles.get(wordsOf(line, /[\s.…·_]*\d*$/))) : undefined
    const follows = title && line.compareDocumentPosition(title) & Node.DOCUMENT_POSITION_FOLLOWING
    return follows ? [{ line, title }] : []
  })
  if (found.length < 2) return
  found.forEach(({ line, title }, i) => {
    title.id ||= `title-${i}`
    const link = Object.assign(document.createElement('a'), { href: `#${title.id}`, textContent: title.textContent })
    link.style.cssText = 'color: inherit; text-decoration: none'
    line.replaceChildren(link)
  })
}

const wordsOf = ({ textContent }: Element, end = /\s*$/) => textContent.replace(end, '').replace(/\s+/g, ' ').trim()
