const blocks = 'p, li, td, th, blockquote, h1, h2, h3, h4, h5, h6, dt, dd'

/** So much has to be there to find the claim that a link stands for, not counting spaces and punctuation. */
const enough = 14

/** The words that a link backs up: the last sentence before it, or a few when they are short. */
export function sentenceBefore(link: HTMLAnchorElement): string {
  const block = link.closest(blocks) ?? link.parentElement
  if (!block) return ''
  const range = document.createRange()
  range.setStart(block, 0)
  range.setEndBefore(link)
  const words = range.cloneContents()
  for (const element of words.querySelectorAll('.cite, .katex-mathml')) element.remove()
  const sentences = (words.textContent ?? '').replace(/\s+/g, ' ').split(/(?<=[。！？!?；;])|(?<=\.)(?=\s)/)
  let taken = ''
  while (sentences.length > 0 && taken.replace(/[\s\p{P}]/gu, '').length < enough) taken = sentences.pop() + taken
  return (taken.trim() || (link.textContent ?? '')).slice(-500)
}
