import type { Box, SlideElement } from '../../../../shared/slides/elements'
import { named } from '../../../../shared/slides/layout-names'
import { footTypes } from '../../../../shared/slides/own-layouts'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template-frames'
import {
  areaOf,
  bottomOf,
  liesInside,
  middleAcross,
  middleDown,
  overlapOf,
  rightOf,
} from '../../layouts/pieces/geometry'
import { nodeBox, slideMapping } from '../drawing/placement'
import { farTip } from '../drawing/preset-path'
import { layoutFrame } from '../layout-roles'
import type { TemplateLayout } from '../layouts'
import { child, children } from '../nodes'
import type { DesignedSlide } from '../old-slides/designed-slide'
import { isGeneric } from '../old-slides/sort-examples'

type Said = Pick<TemplateFrame, 'sub' | 'isShared' | 'heading'> & { title: FrameBox; mostLetters?: number }

/** In the smallest letters that can still be read from the last row. */
const lettersIn = ({ w, h }: Box) => Math.floor(0.7 * (w / 13) * Math.floor(h / 27))

/** Who has no page for quotes shows them on the one for a single sentence, with the speaker under the words. */
export function sentencePage(layouts: TemplateLayout[]): TemplateFrame | undefined {
  const layout = layouts.find(
    ({ name, title, texts, pictures }) =>
      named.statement.test(name) &&
      !!title &&
      !title.turn &&
      title.w > 320 &&
      title.h > 140 &&
      texts.length + pictures.length === 1,
  )
  const title = layout?.title
  return title && { ...layoutFrame(layout, 'quote'), sub: undefined, isShared: true, mostLetters: lettersIn(title) }
}

/**
 * The first slide after the cover beneath which a speech bubble, or a pair of large quotation marks, is drawn for its words,
 * or else the one that has a single statement in its middle.
 */
export function drawnForQuotes(slides: DesignedSlide[]): TemplateFrame | undefined {
  const inner = slides.slice(1)
  const framed = (saidOn: (slide: DesignedSlide) => Said | undefined) =>
    inner.flatMap(slide => {
      const said = saidOn(slide)
      return said ? [{ ...layoutFrame(slide.layout, 'quote'), mostLetters: lettersIn(said.title), ...said }] : []
    })
  const [found] = [...framed(slide => inBubble(slide) ?? betweenMarks(slide)), ...framed(alone)]
  return found
}

/** Who says it stands below the bubble, beside its tail. */
function inBubble({ places: { title }, layout: { sheets, context } }: DesignedSlide): Said | undefined {
  const bubbles = sheets.flatMap(({ tree }) =>
    children(tree, 'sp').flatMap(sp => {
      const box = nodeBox(sp, slideMapping(context.k))
      const outline = child(sp, 'spPr', 'prstGeom')
      const [tip] = (box && outline && farTip(outline, box)) ?? []
      const isAround = !!title && !!box && areaOf(overlapOf(box, title)) > 0.8 * areaOf(title)
      return isAround && tip !== undefined ? [{ box, tip }] : []
    }),
  )
  const [bubble] = bubbles
  if (!bubble || !title) return undefined
  const { box, tip } = bubble
  const [x, end] = tip < 0 ? [box.x + 0.46 * box.w, 0.96 * context.page.w] : [box.x, box.x + 0.54 * box.w]
  return { title, sub: { x, y: bottomOf(box) + 16, w: end - x, h: 60, align: 'l', anchor: 'top' } }
}

/** The words stand in the middle of what is drawn around both marks. */
function betweenMarks({ places: { title, body }, layout: { deco, context } }: DesignedSlide): Said | undefined {
  if (!body) return undefined
  const isMark = /^["\p{Pi}\p{Pf}„]$/u
  const marks = deco.flatMap(one => {
    const isLarge =
      one.t === 'text' && one.size >= 36 && isMark.test(one.paras.map(para => runsText(para.runs)).join(''))
    return isLarge && isBeside(one, body) ? [one] : []
  })
  const [first, last] = marks.toSorted((one, other) => one.x - other.x)
  if (!first || !last || last.x < first.x + 0.5 * body.w) return undefined
  const x = Math.max(body.x, rightOf(first))
  const field = fieldAround(body, deco, context.page) ?? body
  // It may slant.
  const h = 0.6 * body.h
  return {
    title: {
      ...body,
      x,
      y: middleDown(field) - h / 2,
      w: Math.min(rightOf(body), last.x) - x,
      h,
      size: undefined,
      align: 'c',
    },
    sub: undefined,
    isShared: true,
    heading: title && bottomOf(title) <= body.y ? title : undefined,
  }
}

const isBeside = (mark: Box, body: Box) => mark.y < bottomOf(body) && bottomOf(mark) > body.y

function fieldAround(words: Box, drawn: SlideElement[], page: Box): Box | undefined {
  const fields = drawn.flatMap(one => ('w' in one && 'x' in one && one.t !== 'text' ? one : []))
  return fields.find(box => liesInside(words, box, 8) && areaOf(box) < 0.9 * areaOf(page))
}

/** Where layouts are made up by a program, only its slides tell that a page is for one statement. */
function alone({ places, words, layout }: DesignedSlide): Said | undefined {
  const said = words.filter(({ isField, ph }) => !isField && !footTypes.includes(ph))
  const free = [places.title, places.body, places.sub].flatMap(place => place ?? [])
  const [word] = said
  const place = word?.box ?? free[0]
  if (!isGeneric(layout) || !place || said.length > 1 || free.some(one => !liesInside(one, place, 1))) return undefined
  // A few words are the title of a part, as is a title that nobody has written yet.
  const letters = word?.text.length ?? 0
  const isStatement = word ? letters > 40 && letters < 200 : !places.title
  const own = layout.title
  const title = own && liesInside(place, own, 4) ? { ...place, x: own.x, w: own.w, size: own.size } : place
  if (!isStatement || !isInMiddle(title, layout.context.page)) return undefined
  return { title, sub: undefined, isShared: true, mostLetters: Math.max(lettersIn(title), Math.floor(0.6 * letters)) }
}

const isInMiddle = (place: FrameBox, page: Box) =>
  place.align === 'c' &&
  !place.turn &&
  Math.abs(middleDown(place) - middleDown(page)) < 0.1 * page.h &&
  Math.abs(middleAcross(place) - middleAcross(page)) < 0.04 * page.w
