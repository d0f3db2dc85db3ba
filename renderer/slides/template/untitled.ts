// Some of what a template draws goes with a title: the plate under it, the brackets and marks beside it, the line that
// parts it from the rest. A slide without a title does without them.
import type { Box, Size, SlideElement } from '../../../shared/slides/elements'
import type { TemplateFrame } from '../../../shared/slides/template'
import { areaOf, bottomOf, overlapOf, rightOf } from '../layouts/pieces/geometry'
import { lookOf, type SlideLook, type SlideWord, standingAlone } from './example-slide'
import type { TemplateLayout } from './layouts'
import { children, placeholderMark } from './nodes'

/** What is drawn around the title: no band across the page or along its side, which goes with any slide. */
export function plateOf(looks: SlideLook[], title: Pick<SlideWord, 'box'>, page: Size): SlideLook | undefined {
  const isAround = ({ held, box }: SlideLook) =>
    held.some(word => word === title) || areaOf(overlapOf(box, title.box)) >= 0.95 * areaOf(title.box)
  const isPlate = ({ share, box }: SlideLook) => share < 0.2 && box.w < 0.9 * page.w && box.h < 0.6 * page.h
  return looks.find(look => isPlate(look) && isAround(look))
}

/** What is left when there is no title. `others`: what is drawn besides. */
export function withoutTitle(
  looks: SlideLook[],
  title: Pick<SlideWord, 'box'>,
  page: Size,
  others: SlideElement[],
): SlideLook[] {
  const plate = plateOf(looks, title, page)
  const rest = looks.filter(look => look !== plate && !isOrnament(look, title.box))
  const drawn = [...rest.map(({ box }) => box), ...others.flatMap(one => ('x' in one ? one : []))]
  // A line parts the title from the rest, but a logo over it needs the line as well, and ruled paper has many.
  const isOver = (box: Box, line: Box) => bottomOf(box) <= line.y && box.x < rightOf(line) && rightOf(box) > line.x
  const isAlone = (line: Box) => !drawn.some(box => isOver(box, line) && box.w < 0.5 * page.w)
  const isOfPaper = (line: Box) => drawn.filter(box => Math.abs(box.w - line.w) < 1 && box.h <= 8).length > 4
  return rest.filter(({ box }) => !isRuleUnder(box, title.box) || !isAlone(box) || isOfPaper(box))
}

const bracketOrCorner = /prst="(halfFrame|corner|\w+Brac\w+)"/

/** A short stroke, a small mark, a bracket or that of a corner, beside the title or close over or under it. */
function isOrnament({ box, hasPicture, xml }: SlideLook, title: Box): boolean {
  const isNear =
    box.x <= rightOf(title) + 24 &&
    rightOf(box) >= title.x - 24 &&
    box.y >= title.y - 14 &&
    bottomOf(box) <= bottomOf(title) + 24
  const isSmall = Math.min(box.w, box.h) <= 16 || Math.max(box.w, box.h) <= 40
  return !hasPicture && isNear && Math.max(box.w, box.h) <= 200 && (isSmall || bracketOrCorner.test(xml))
}

function isRuleUnder({ y, w, h }: Box, title: Box): boolean {
  return y > title.y + title.h / 2 && y <= bottomOf(title) + 40 && w > 200 && h <= 8
}

/**
 * The frame for a slide without a title, where the master or the layout has drawn something for one: the slide then
 * hides what these draw, and has the rest itself.
 */
export function withoutTitleOfLayout(
  frame: TemplateFrame,
  { sheets, part, context }: TemplateLayout,
  title: Box | undefined,
): TemplateFrame {
  const { copy, untitled = frame } = frame
  const drawn = sheets.flatMap(sheet =>
    children(sheet.tree)
      .filter(node => !/^(nvGrpSpPr|grpSpPr|extLst)$/.test(node.localName) && !placeholderMark(node))
      .map(node => ({ sheet, node, look: lookOf(node, sheet.context) })),
  )
  const looks = drawn.flatMap(({ look }) => look ?? [])
  const kept = title ? withoutTitle(looks, { box: title }, context.page, []) : looks
  if (kept.length === looks.length) return frame
  const gone = looks.filter(look => !kept.includes(look))
  const lost = new Set(gone.flatMap(({ els }) => els.map(element => JSON.stringify(element))))
  return {
    ...frame,
    untitled: {
      under: untitled.under.filter(element => !lost.has(JSON.stringify(element))),
      copy: {
        slide: part,
        xml: '',
        ...untitled.copy,
        id: `${copy?.id ?? part} untitled`,
        instead: drawn
          .filter(({ look }) => !look || !gone.includes(look))
          .map(({ sheet, node }) => ({ part: sheet.part, xml: standingAlone(node.cloneNode(true) as Element, node) })),
      },
    },
  }
}
