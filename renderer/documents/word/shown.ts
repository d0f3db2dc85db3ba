import { childOf, elementsOf, type XmlElement } from '../../../shared/office/xml'

/** Elements that only wrap what the reader sees: words, paragraphs, and the rows and cells of a form. */
export const wrappers = new Set(
  'w:hyperlink w:ins w:moveTo w:smartTag w:sdt w:sdtContent w:fldSimple w:customXml w:dir w:bdo'.split(' '),
)

/** What an element holds, in wrappers or not. Of several forms it is the first one: the others are for older readers. */
export function shownIn(parent: XmlElement | undefined, name?: string): XmlElement[] {
  return elementsOf(parent).flatMap(child => {
    if (wrappers.has(child.name)) return shownIn(child, name)
    if (child.name === 'mc:AlternateContent') {
      return shownIn(childOf(child, 'mc:Choice') ?? childOf(child, 'mc:Fallback') ?? child, name)
    }
    return !name || child.name === name ? [child] : []
  })
}

/** Everything with this name in a drawing, but not what stands in its text boxes, which are shown on their own. */
export function drawnIn(drawing: XmlElement, name: string): XmlElement[] {
  return elementsOf(drawing).flatMap(child => {
    if (child.name === name) return [child]
    return child.name === 'w:txbxContent' ? [] : drawnIn(child, name)
  })
}
