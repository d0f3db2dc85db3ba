import { footTypes, titleTypes } from '../../../../../shared/slides/own-layouts'
import { descendants, rootOfSlide } from '../../nodes'
import { placeholderOf } from '../../placeholders'

/** Something on a slide that holds words. */
export interface TextHolder {
  node: Element
  /** It fills a place of its layout, which tells how its words look. */
  isPlaced: boolean
}

/** What a slide says under its title: all shapes, and what else has one of these names. Its foot doesn't count. */
export function textHolders(slide: { xml: string }, ...others: string[]): TextHolder[] {
  const root = rootOfSlide(slide)
  const nodes = root ? ['sp', ...others].flatMap(name => descendants(root, name)) : []
  return nodes.flatMap(node => {
    const { type = '' } = placeholderOf(node) ?? {}
    return titleTypes.includes(type) || footTypes.includes(type) ? [] : { node, isPlaced: !!type }
  })
}
