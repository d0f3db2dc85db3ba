import type { Token } from 'marked'
import { colourLater } from '../code/nested-code'
import { makeMediaLoadable } from '../media/loadable-media'
import { typesetFormulas } from './formulas'
import { markdownHtml } from './renderer'
import { sanitizedNodes } from './sanitize'

/** Blocks of Markdown as nodes that are safe to show. */
export function markdownNodes(tokens: Token[]): DocumentFragment {
  const nodes = sanitizedNodes(markdownHtml(tokens))
  makeMediaLoadable(nodes)
  typesetFormulas(nodes)
  colourLater(nodes)
  return nodes
}

/**
 * Makes the children of `target` like those of `next`, and leaves alone what is the same already: a selection, a loaded
 * picture and a playing video outlive the words that are added after them.
 */
export function updateChildren(target: Node, next: Node): void {
  let old = target.firstChild
  for (let fresh = next.firstChild; fresh; fresh = next.firstChild) {
    const following: ChildNode | null = old?.nextSibling ?? null
    if (old?.isEqualNode(fresh)) fresh.remove()
    else if (old instanceof Text && fresh instanceof Text) {
      old.data = fresh.data
      fresh.remove()
    } else if (old instanceof Element && fresh instanceof Element && sameTag(old, fresh)) {
      updateChildren(old, fresh)
      fresh.remove()
    } else if (old) old.replaceWith(fresh)
    else target.appendChild(fresh)
    old = following
  }
  while (old) {
    const following: ChildNode | null = old.nextSibling
    old.remove()
    old = following
  }
}

function sameTag(one: Element, other: Element): boolean {
  return one.cloneNode().isEqualNode(other.cloneNode())
}
