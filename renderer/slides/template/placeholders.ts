import { attribute, children, type Node, placeholderMark } from './nodes'

/** A shape that is a place for content. */
export interface Placeholder {
  type: string
  idx: string
  sp: Element
}

export function placeholderOf(sp: Element): Placeholder | undefined {
  const mark = placeholderMark(sp)
  return mark && { type: attribute(mark, 'type') ?? 'body', idx: attribute(mark, 'idx') ?? '', sp }
}

export function placeholdersOf(tree: Node): Placeholder[] {
  return children(tree, 'sp').flatMap(sp => placeholderOf(sp) ?? [])
}
