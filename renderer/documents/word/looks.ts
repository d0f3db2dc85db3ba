import { attributeOf, childOf, type XmlElement } from '../../../shared/office/xml'
import { isChineseFace, plainFaceName, resolveFont, sansFont, standIns } from '../../../shared/slides/fonts'

/** Sizes are in half points. */
export interface RunLook {
  size?: number
  color?: string
  highlight?: string
  faces?: string
}

/** As a style sheet has it. `defaultSize` is that of the page. */
export function lookOf({ size, color, highlight, faces }: RunLook, defaultSize: number): string {
  const scale = size && Math.abs(size - defaultSize) >= 1 ? Math.min(3.2, Math.max(0.55, size / defaultSize)) : 0
  const marked = highlight !== 'none' && /^[a-z]+$/i.test(highlight ?? '')
  return [
    faces && `font-family:${faces}`,
    scale && `font-size:${scale.toFixed(3)}em`,
    isReadable(color) && `color:#${color}`,
    marked && `background:${highlight === 'darkYellow' ? '#b8a100' : highlight}`, // the one that CSS doesn't know
  ]
    .filter(Boolean)
    .join(';')
}

/** White words stand on a coloured ground, in the head of most tables. The page here is white. */
function isReadable(color = ''): boolean {
  return /^(?!000000|([ef].){3})[\da-f]{6}$/i.test(color)
}

/** What a paragraph itself says of its lines. */
export function linesOf(properties: XmlElement | undefined): string[] {
  const of = (element: string, name: string) =>
    Number(attributeOf(childOf(properties, element)?.attributes ?? '', `w:${name}`))
  const rule = attributeOf(childOf(properties, 'w:spacing')?.attributes ?? '', 'w:lineRule') ?? 'auto'
  const [line, letters, first] = [
    of('w:spacing', 'line'),
    of('w:ind', 'firstLineChars') / 100,
    of('w:ind', 'firstLine'),
  ]
  return [
    line > 0 && rule === 'auto' ? `line-height:${(line / 200).toFixed(2)}` : '', // a single line is 1.2 times the letters high
    letters > 0 ? `text-indent:${letters}em` : first > 0 ? `text-indent:${first / 20}pt` : '',
  ].filter(Boolean)
}

/** The faces that the words themselves name, for a style sheet. */
export function facesOf(fonts: XmlElement | undefined): string {
  const names = ['w:ascii', 'w:eastAsia'].map(name => plainFaceName(attributeOf(fonts?.attributes ?? '', name) ?? ''))
  const lists = names.map(name =>
    isChineseFace(name) ? resolveFont(name, sansFont).css : name && [`'${name}'`, ...standIns(name)].join(','),
  )
  return [...new Set(lists)].filter(Boolean).join(',').replaceAll('"', '')
}
