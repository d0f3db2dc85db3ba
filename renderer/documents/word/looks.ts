import { attributeOf, childOf, type XmlElement } from '../../../shared/office/xml'
import { isChineseFace, plainFaceName, resolveFont, sansFont, standIns } from '../../../shared/slides/fonts'
import { firstLineOf, type WordFaces, type WordStyle } from './styles'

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

/** What a paragraph says of its lines: how far they lie apart, and how far the first goes in. */
export function linesOf(properties: XmlElement | undefined, style: WordStyle): string[] {
  const spacing = childOf(properties, 'w:spacing')?.attributes ?? ''
  const line = Number(attributeOf(spacing, 'w:line'))
  const { firstLineChars = 0, firstLine = 0 } = { ...style, ...firstLineOf(properties) }
  return [
    line > 0 && (attributeOf(spacing, 'w:lineRule') ?? 'auto') === 'auto'
      ? `line-height:${(line / 200).toFixed(2)}` // a single line is 1.2 times the letters high
      : '',
    firstLineChars > 0
      ? `text-indent:${firstLineChars / 100}em`
      : firstLine > 0
        ? `text-indent:${firstLine / 20}pt`
        : '',
  ].filter(Boolean)
}

/** For a style sheet. */
export function facesOf({ ascii = '', eastAsia = '' }: WordFaces): string {
  const lists = [ascii, eastAsia]
    .map(plainFaceName)
    .map(name =>
      isChineseFace(name) ? resolveFont(name, sansFont).css : name && [`'${name}'`, ...standIns(name)].join(','),
    )
  return [...new Set(lists)].filter(Boolean).join(',').replaceAll('"', '')
}
