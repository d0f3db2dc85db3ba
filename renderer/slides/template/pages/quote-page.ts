import type { Box, SlideElement } from '../../../../shared/slides/elements'
import { runsText } from '../../../../shared/slides/paragraphs'
import type { FrameBox, TemplateFrame } from '../../../../shared/slides/template'
import { areaOf, bottomOf, overlapOf, rightOf } from '../../layouts/pieces/geometry'
import { nodeBox, slideMapping } from '../drawing/placement'
import { farTip } from '../drawing/preset-path'
import { layoutFrame } from '../layout-roles'
import type { TemplateLayout } from '../layouts'
import { child, children } from '../nodes'
import type { DesignedSlide } from '../old-slides/designed-slide'

type Said = Required<Pick<TemplateFrame, 'title' | 'sub'>>

/** In the smallest letters that can still be read from the last row. */
const lettersIn = ({ w, h }: Box) => Math.floor(0.7 * (w / 13) * Math.floor(h / 27))

/** The first slide after the cover beneath which a speech bubble, or a pair of large quotation marks, is drawn for its words. */
export function drawnForQuotes(slides: DesignedSlide[]): TemplateFrame | undefined {
  const [found] = slides.slice(1).flatMap(({ layout, places: { title, body } }) => {
    const said = (title && inBubble(title, layout)) ?? (body && betweenMarks(body, layout.deco))
    return said ? [{ ...layoutFrame(layout, 'quote'), ...said, mostLetters: lettersIn(said.title) }] : []
  })
  return found
}

/** Who says it stands below the bubble, beside its tail. */
function inBubble(title: FrameBox, { sheets, context }: TemplateLayout): Said | undefined {
  const bubbles = sheets.flatMap(({ tree }) =>
    children(tree, 'sp').flatMap(sp => {
      const box = nodeBox(sp, slideMapping(context.k))
      const outline = child(sp, 'spPr', 'prstGeom')
      const [tip] = (box && outline && farTip(outline, box)) ?? []
      return box && tip !== undefined && areaOf(overlapOf(box, title)) > 0.8 * areaOf(title) ? [{ box, tip }] : []
    }),
  )
  const [bubble] = bubbles
  if (!bubble) return undefined
  const { box, tip } = bubble
  const [x, end] = tip < 0 ? [box.x + 0.46 * box.w, 0.96 * context.page.w] : [box.x, box.x + 0.54 * box.w]
  return { title, sub: { x, y: bottomOf(box) + 16, w: end - x, h: 60, align: 'l', anchor: 'top' } }
}

/** The words and who says them share the place. */
function betweenMarks(body: FrameBox, drawn: SlideElement[]): Said | undefined {
  const isMark = /^["\p{Pi}\p{Pf}„]$/u
  const marks = drawn.flatMap(one => {
    const isLarge =
      one.t === 'text' && one.size >= 36 && isMark.test(one.paras.map(para => runsText(para.runs)).join(''))
    return isLarge && isBeside(one, body) ? [one] : []
  })
  const [first, last] = marks.toSorted((one, other) => one.x - other.x)
  if (!first || !last || last.x < first.x + 0.5 * body.w) return undefined
  const x = Math.max(body.x, rightOf(first))
  const between: FrameBox = { ...body, x, w: Math.min(rightOf(body), last.x) - x, align: 'c' }
  const h = 0.45 * body.h
  return {
    title: { ...between, h, anchor: 'bottom' },
    sub: { ...between, y: body.y + h + 12, h: body.h - h - 12, size: undefined, anchor: 'top' },
  }
}

const isBeside = (mark: Box, body: Box) => mark.y < bottomOf(body) && bottomOf(mark) > body.y
