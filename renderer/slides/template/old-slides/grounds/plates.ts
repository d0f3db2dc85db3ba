import { commonest } from '../../../../../shared/basics/commonest'
import { colorDistance, contrast } from '../../../../../shared/slides/colors'
import type { Size, SlideElement } from '../../../../../shared/slides/elements'
import type { NumberPlate, Plate } from '../../../../../shared/slides/house/box-looks'
import type { FrameLabel } from '../../../../../shared/slides/template-frames'
import { boxOf, liesInside } from '../../../layouts/pieces/geometry'
import { parsePathData } from '../../../layouts/values/path-data'
import type { TemplateLayout } from '../../layouts'
import type { ExampleSlide, SlidePiece } from '../example-slide'
import type { SlideWord } from '../slide-word'

interface Filled {
  plate: Plate
  fill?: string
  word: SlideWord
  /** Where it begins. */
  top: number
}

/** None for a shape that isn't filled with one colour, or holds other than one text. */
function filledIn(piece: SlidePiece): Filled | undefined {
  const [[word, ...others], [element, ...more]] = [piece.words, piece.look?.els ?? []]
  const found = word && element && others.length + more.length === 0 ? plateOf(element) : undefined
  return found && word && { ...found, word, top: piece.look?.box.y ?? 0 }
}

/** The layout may have a filled place for each number. */
function filledPlace({ words: [word, ...others], look }: SlidePiece, { plates }: TemplateLayout): Filled | undefined {
  if (!word?.ph || others.length > 0 || look) return undefined
  const place = plates.find(one => liesInside(word.box, boxOf(one), 2))
  const found = place && plateOf(place)
  return found && { ...found, word, top: boxOf(place).y }
}

function plateOf(element: SlideElement): Omit<Filled, 'word' | 'top'> | undefined {
  if (element.t === 'rect' && (element.fill || element.stroke) && !element.alpha) {
    const { w, h, radius, fill, stroke, strokeW } = element
    return { plate: { w, h, radius, stroke, strokeW }, fill }
  }
  if (element.t === 'ellipse' && element.fill) {
    const { w, h, fill } = element
    const half = `A ${w / 2} ${h / 2} 0 1 1`
    const outline = parsePathData(`M 0 ${h / 2} ${half} ${w} ${h / 2} ${half} 0 ${h / 2} Z`) ?? []
    return { plate: { w, h, outline }, fill }
  }
  if (element.t !== 'draw') return undefined
  const { w, h, code = '' } = element
  const [, data = ''] = / d="([^"]+)"/.exec(code) ?? []
  const [, fill] = / fill="(#[\dA-F]{6})"/.exec(code) ?? []
  const isPlain = /rotate\( 0 \) scale\( 1 1 \)/.test(code) && !code.includes('stroke=')
  const outline = isPlain ? parsePathData(data) : null
  return outline && fill ? { plate: { w, h, outline }, fill } : undefined
}

const isNumber = /^(0?\d|[一二三四五六七八九])$/
const isChineseNumber = /\p{Script=Han}/u

/**
 * What most numbers beside points and parts stand on. `paper`: of the usual page, where it has to be seen. Of several
 * colours, it has that which is most like the house's `main` one: others say something of their part.
 */
export function numberPlate(slides: ExampleSlide[], paper: string, main = ''): NumberPlate | undefined {
  const numbers = slides.flatMap(({ pieces, layout }) => {
    const { page } = layout.context
    const isSmall = ({ plate, top }: Filled) =>
      plate.w < 0.12 * page.w && plate.h < 0.15 * page.h && top > 0.15 * page.h
    return pieces
      .flatMap(piece => filledIn(piece) ?? filledPlace(piece, layout) ?? [])
      .filter(one => isNumber.test(one.word.text) && !one.word.isField && isSmall(one))
  })
  const kindOf = ({ plate: { outline, radius } }: Filled) =>
    `${outline?.map(([letter]) => letter).join('')} ${!!radius}`
  const ofKind = commonest(numbers, kindOf)
  const [first] = ofKind
  if (!first || ofKind.length < 3) return undefined
  const isClear = (one: Filled) =>
    !!one.fill && contrast(inkOf(one), one.fill) >= 1.5 && colorDistance(one.fill, paper) > 8
  const alike = ofKind.filter(isClear)
  const looksLike = (one: Filled) => alike.filter(other => other.fill === one.fill && inkOf(other) === inkOf(one))
  const most = Math.max(...alike.map(one => looksLike(one).length))
  const fromMain = ({ fill = '' }: Filled) => (main ? colorDistance(fill, main) : 0)
  const [usual] = alike
    .filter(one => looksLike(one).length > most / 4)
    .toSorted((a, b) => fromMain(a) - fromMain(b) || looksLike(b).length - looksLike(a).length)
  if (!usual?.fill) return undefined
  const color = inkOf(usual)
  const { text } = first.word
  const one = isChineseNumber.test(text) ? '一' : text.startsWith('0') ? '01' : '1'
  return { ...first.plate, fills: inTurns(alike.filter(one => inkOf(one) === color)) ?? [usual.fill], color, one }
}

const inkOf = ({ word }: Filled) => word.box.color ?? '#FFFFFF'

/** The colour of all odd numbers, and that of all even ones. Any other change of colour says something of its part. */
function inTurns(numbers: Filled[]): string[] | undefined {
  const fillsOf = (rest: number) => [
    ...new Set(numbers.flatMap(({ word, fill }) => (Number(word.text) % 2 === rest && fill ? fill : []))),
  ]
  const [[odd, ...otherOdd], [even, ...otherEven]] = [fillsOf(1), fillsOf(0)]
  return odd && even && odd !== even && otherOdd.length + otherEven.length === 0 ? [odd, even] : undefined
}

/** The speaker and the day on a cover may each stand in a small field of their own. */
export function labelsOf(pieces: SlidePiece[], page: Size): FrameLabel[] {
  return pieces.flatMap(piece => {
    const found = filledIn(piece)
    const box = piece.look?.box
    const isLabel = box && box.h < 0.12 * page.h && box.w > 2 * box.h && box.w < 0.5 * page.w
    return found && isLabel ? { words: found.word.box, box, plate: found.plate, fill: found.fill } : []
  })
}
