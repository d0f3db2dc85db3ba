import { allInside, childOf, elementsOf, parseXml, textInside, type XmlElement } from '../../../../shared/office/xml'
import type { Size } from '../../../../shared/slides/elements'
import { lengthOf, type Place, placesIn, type SlideStyles, said } from './slide-places'

/** How wide letters may be, beside what is reckoned here. Which typeface will be there nobody knows: words have to fit in all. */
const typefaces = [0.75, 0.8, 0.85, 0.9, 0.95, 1, 1.05, 1.1, 1.15]
const scales = [1, 0.95, 0.9, 0.85, 0.8, 0.75, 0.7, 0.65, 0.6]
/** In points: smaller letters can't be read on a slide. */
const leastSize = 9

/**
 * A slide whose words have changed. Where they need more room than there is, and than the old ones did, they become
 * smaller, and with them what looked like them. Those that would be too small stay as they are. `isGrown`: it may look
 * different.
 */
export function withRoom(before: string, after: string, styles: SlideStyles): { xml: string; isGrown: boolean } {
  const xml = after.replace(/<a:(?:r|fld)(?:\s[^<>]*)?>(?!\s*<a:rPr[\s/>])/g, '$&<a:rPr/>')
  const tree = parseXml(xml)
  const [old, now] = [placesIn(parseXml(before), styles), placesIn(tree, styles)]
  if (old.length !== now.length) return { xml: after, isGrown: true }
  const smaller = new Map<string, number>()
  let isGrown = false
  for (const [i, place] of now.entries()) {
    const was = old[i] as Place
    if (textInside(was.text) === textInside(place.text)) continue
    const row = was.row ? old.filter(({ row }) => row === was.row) : [was]
    // Among many lines, one more is no matter.
    const rooms = typefaces.map(typeface => {
      const had = row.map(one => neededBy(one, typeface))
      const { w } = neededBy(was, typeface)
      return { typeface, w: Math.max(was.room.w, w), h: 1.1 * Math.max(was.room.h, ...had.map(({ h }) => h)) }
    })
    const isFitting = (scale: number) =>
      rooms.every(({ typeface, ...room }) => {
        const { w, h } = neededBy(place, typeface, scale)
        return w <= room.w && h <= room.h
      })
    isGrown ||= !isFitting(1) || neededBy(place, 1).h > neededBy(was, 1).h
    const least = leastSize / Math.min(...looksIn(place).flatMap(({ text, size }) => (text.trim() ? size : [])))
    const scale = scales.find(scale => isFitting(scale) && (scale === 1 || scale >= least)) ?? 1
    smaller.set(kindOf(was), Math.min(scale, smaller.get(kindOf(was)) ?? 1))
  }
  const sizes = new Map<XmlElement | undefined, number>()
  for (const [i, place] of now.entries()) {
    const scale = smaller.get(kindOf(old[i] as Place)) ?? 1
    if (scale < 1) for (const { look, size } of looksIn(place)) sizes.set(look, (scale * size) / place.scale)
  }
  return { xml: sizes.size > 0 ? withSizes(xml, tree, sizes) : after, isGrown }
}

/** Written on the words: PowerPoint makes nothing smaller before somebody types there. */
function withSizes(xml: string, tree: XmlElement, sizes: ReadonlyMap<XmlElement | undefined, number>): string {
  return ['a:rPr', 'a:endParaRPr'].reduce((made, name) => {
    const looks = allInside(tree, name).values()
    return made.replace(new RegExp(`<${name}(?=[\\s/>])([^<>]*)`, 'g'), (tag, attributes: string) => {
      const size = sizes.get(looks.next().value)
      return size ? `<${name} sz="${50 * Math.floor(2 * size)}"${attributes.replace(/\ssz="\d*"/, '')}` : tag
    })
  }, xml)
}

/** What was as large, in places of the same kind, stays so. */
const kindOf = (place: Place) => `${place.kind}, ${Math.max(...looksIn(place).map(({ size }) => size))}`

interface Look {
  /** The element that says it. */
  look: XmlElement | undefined
  size: number
  isBold: boolean
  isCapital: boolean
  text: string
}

const wordsIn = (run: XmlElement) => allInside(run, 'a:t').map(textInside).join('')

const looksIn = (place: Place) => paragraphsIn(place).flatMap(({ looks }) => looks)

function paragraphsIn({ text, styles, scale }: Place) {
  return elementsOf(text)
    .filter(({ name }) => name === 'a:p')
    .map(paragraph => {
      const own = childOf(paragraph, 'a:pPr')
      const level = `a:lvl${1 + Number(said([own], 'lvl') ?? 0)}pPr`
      const levels = [own, ...styles.map(style => childOf(style, level))]
      const runs = elementsOf(paragraph).filter(({ name }) => /^a:(?:r|fld|br)$/.test(name))
      const lookOf = (look: XmlElement | undefined, text: string): Look => {
        const all = [look, ...levels.map(one => childOf(one, 'a:defRPr'))]
        return {
          look,
          text,
          size: (scale * Number(said(all, 'sz') ?? 1800)) / 100,
          isBold: /^(?:1|true)$/.test(said(all, 'b') ?? ''),
          isCapital: said(all, 'cap') === 'all',
        }
      }
      const looks = runs.map(run => lookOf(childOf(run, 'a:rPr'), run.name === 'a:br' ? '\n' : wordsIn(run)))
      return { levels, looks: looks.length > 0 ? looks : [lookOf(childOf(paragraph, 'a:endParaRPr'), '')] }
    })
}

/** The widest word and all lines, when the letters are that much smaller. */
function neededBy(place: Place, typeface: number, scale = 1): Size {
  let [widest, height] = [0, 0]
  for (const [i, { levels, looks }] of paragraphsIn(place).entries()) {
    const size = scale * Math.max(...looks.map(({ size }) => size))
    const indent = lengthOf(
      levels.find(level => said([level], 'marL')),
      'marL',
    )
    const space = (name: string, usual: number) => {
      const found = levels.map(level => childOf(level, name)).find(Boolean)
      const points = said([childOf(found, 'a:spcPts')], 'val')
      const share = said([childOf(found, 'a:spcPct')], 'val')
      return points ? Number(points) / 100 : 1.2 * size * (share ? Number.parseFloat(share) / 100_000 : usual)
    }
    let [lines, line, word] = [1, 0, 0]
    for (const { text, isBold, isCapital, size } of looks) {
      for (const letter of isCapital ? text.toUpperCase() : text) {
        const width = scale * size * (isWide(letter) ? 1 : typeface * widthOf(letter) * (isBold ? 1.1 : 1))
        if (letter === '\n') [lines, line, word] = [lines + 1, 0, 0]
        else if (!place.isUnwrapped && /\s/.test(letter)) [line, word] = [line + width, 0]
        else {
          word = width + (place.isUnwrapped || !isWide(letter) ? word : 0)
          line += width
          widest = Math.max(widest, word + indent)
          if (place.isUnwrapped || line <= place.room.w - indent) continue
          lines++
          line = word <= place.room.w - indent ? word : width
        }
      }
    }
    height += lines * space('a:lnSpc', 1) + (i > 0 ? space('a:spcBef', 0) + space('a:spcAft', 0) : 0)
  }
  return { w: widest, h: height }
}

/** Chinese and the like, between which a line may end. */
const isWide = (letter: string) => /[\u2e80-\ud7ff\uf900-\uffef]/.test(letter)

/** About what most typefaces have, as a share of the letters' size: which of them will be there, nobody knows. */
function widthOf(letter: string): number {
  if (/\p{M}/u.test(letter)) return 0
  if (/[fijlrtI\s.,:;'"!|()[\]/\\-]/.test(letter)) return 0.3
  if (/[mwMW%@—]/.test(letter)) return 0.87
  return /[\p{Lu}&+=<>]/u.test(letter) ? 0.69 : 0.56
}
