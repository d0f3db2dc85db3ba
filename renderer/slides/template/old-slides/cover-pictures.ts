import type { TemplateLayout } from '../layouts'
import { children, placeholderMark } from '../nodes'
import { showPlace } from '../own-pages/inherited'
import { placeholdersOf } from '../placeholders'

/** What fills a cover's place for a picture is as much its look as one that was put there by hand. */
export function asPutByHand(node: Element, { sheets }: TemplateLayout): Element {
  const tree = node.parentElement
  if (node.localName !== 'pic' || !placeholderMark(node) || !tree) return node
  const above = sheets.map(sheet => placeholdersOf(sheet.tree)).toReversed()
  const alone = tree.cloneNode(false) as Element
  alone.append(node.cloneNode(true))
  for (const picture of children(alone)) showPlace(picture, above)
  return children(alone)[0] ?? node
}
