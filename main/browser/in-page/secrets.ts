/** What people write for the page alone: passwords, and what stands on a bank card. */
import { cardNumberIn } from '../../../shared/basics/card-number'
import { typeOf, writtenIn } from './elements'

/** Also while a password is shown. Many fields for cards aren't marked as such. */
export const isSecret = (field: HTMLElement) =>
  typeOf(field) === 'password' ||
  /\b(current-password|cc-)/i.test(field.getAttribute('autocomplete') ?? '') ||
  cardNumberAt(field) !== undefined

/** It may stand in several fields, a group of its digits in each. */
function cardNumberAt(field: HTMLElement): string | undefined {
  if (!isGroup(field)) return cardNumberIn(writtenIn(field))
  const { FILTER_ACCEPT, FILTER_SKIP, SHOW_ELEMENT } = NodeFilter
  const groups = document.createTreeWalker(field.getRootNode(), SHOW_ELEMENT, node =>
    isGroup(node) ? FILTER_ACCEPT : FILTER_SKIP,
  )
  groups.currentNode = field
  for (let before = 0; before < 3 && groups.previousNode(); before++);
  const written = [groups.currentNode]
  for (let next = groups.nextNode(); next && written.length < 7; next = groups.nextNode()) written.push(next)
  const number = cardNumberIn(written.map(one => (one as HTMLInputElement).value).join(' '))
  return number?.includes(writtenIn(field)) ? number : undefined
}

/** A full field for a few digits. */
const isGroup = (node: Node) =>
  node instanceof HTMLInputElement && node.value.length === node.maxLength && /^\d{4,6}$/.test(node.value)

/** All that are written in the page now. */
export function cardNumbers(): string[] {
  return [...new Set(writtenFields().flatMap(field => cardNumberAt(field) ?? []))]
}

/** Also in components. */
export const writtenFields = () =>
  rootsIn(document).flatMap(root => [
    ...root.querySelectorAll<HTMLElement>('input:not([type=hidden]), textarea, [contenteditable]'),
  ])

/** The page, and the components in it. */
export function rootsIn(root: Document | ShadowRoot): (Document | ShadowRoot)[] {
  return [root, ...[...root.querySelectorAll('*')].flatMap(({ shadowRoot }) => (shadowRoot ? rootsIn(shadowRoot) : []))]
}

/** Pages repeat the number that is typed, as on a drawn card. */
export function withoutCardNumbers(text: string): string {
  const patterns = cardNumbers().map(number => new RegExp([...number].join('[^\\p{L}\\d]*'), 'gu'))
  return patterns.reduce((rest, pattern) => rest.replace(pattern, '(hidden)'), text)
}
