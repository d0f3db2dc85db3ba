import type { Box, SlideElement } from '../../../shared/slides/elements'
import { footTypes } from '../../../shared/slides/own-layouts'
import type { TemplateParts } from '../../../shared/slides/template'
import type { FrameBox } from '../../../shared/slides/template-frames'
import { areBeside, bottomOf, boxOf, grown, liesInside, rightOf, spanOf } from '../layouts/pieces/geometry'
import { pictureIn } from './drawing/paint'
import { nodeBox, slideMapping } from './drawing/placement'
import { nodeElements } from './drawing/shapes'
import { saidBy } from './drawing/text'
import { layoutsOf, type Places, placesOf, type TemplateLayout } from './layouts'
import { attribute, child, children, placeholderOf, placeholdersOf, readOnce } from './nodes'
import { inheritanceOf } from './own-pages/inherited'
import { isDiagram, type OpenPage, openPage, shapesIn } from './own-pages/page-tree'
import { anyNumber, countPage, isNumbered } from './sheet'
import { isAtFoot, wordBox } from './word-box'

/** One of a template's own slides, taken apart into what is said on it and what decorates it. */
export interface ExampleSlide extends OpenPage {
  layout: TemplateLayout
  looks: SlideLook[]
  words: SlideWord[]
  /** The footer, the slide's number and the day, as far as they are shown. */
  feet: SlideWord[]
  text: string
  /** The placeholders, filled or not. */
  places: Places
  /** Its words stand beside or around pictures of the old talk, and would look lost without them. */
  isTorn: boolean
}

export interface SlideLook {
  els: SlideElement[]
  node: Element
  box: Box
  /** A decoration that frames the page, and so suits any content. */
  edge: boolean
}

export interface SlideWord {
  shape: Element
  box: FrameBox
  text: string
  size: number
  /** The type of its placeholder; empty when it is none. What counts the slides is their number in any case. */
  ph: string
}

export const examplesOf = readOnce((template: TemplateParts): ExampleSlide[] =>
  withLastingFrames(
    template.slides.flatMap(({ part, layout }) => {
      const own = layoutsOf(template).find(one => one.part === layout)
      return (own && readExampleSlide(template, part, own)) ?? []
    }),
  ),
)

function readExampleSlide(template: TemplateParts, part: string, layout: TemplateLayout): ExampleSlide | undefined {
  const page = openPage(template, { part, layout: layout.part })
  if (!page) return undefined
  countPage(page.tree, anyNumber)
  const all = shapesIn(page.tree).flatMap(shape => wordsIn(shape, page) ?? [])
  const isFoot = ({ ph, box }: SlideWord) => footTypes.includes(ph) || isAtFoot(box, page.context.page)
  const words = all.filter(word => !isFoot(word) && /\p{L}|\p{N}/u.test(word.text))
  const places = placesOf(placeholdersOf(page.tree), page)
  const text = words.map(({ text }) => text).join(' ')
  const pictures = shapesIn(page.tree).filter(shape => shape.localName === 'pic' && isOfTalk(shape, page))
  const gone = pictures.flatMap(picture => inheritanceOf(picture, page).box ?? [])
  const whole = spanOf(words.map(({ box }) => box))
  const isTorn = gone.some(one => words.some(({ box }) => areBeside(box, one)) || (whole && liesInside(one, whole, 0)))
  const looks = isDiagram(page) ? [] : looksOn(page)
  return { ...page, layout, places, words, feet: all.filter(isFoot), text, isTorn, looks }
}

/** Only what stands at the same place of several slides frames them all, or of a few slides what reaches to the edge of one. */
function withLastingFrames(slides: ExampleSlide[]): ExampleSlide[] {
  const placeOf = ({ box }: SlideLook) => JSON.stringify([box.x, box.y, box.w, box.h].map(side => Math.round(side / 4)))
  const places = slides.flatMap(({ looks }) => [...new Set(looks.map(placeOf))])
  const isLasting = (look: SlideLook) => places.filter(place => place === placeOf(look)).length > 1
  const isLikely = ({ box }: SlideLook, { context: { page } }: ExampleSlide) =>
    slides.length < 8 && !liesInside(grown(box, 2), page, 0)
  return slides.map(slide => ({
    ...slide,
    looks: slide.looks.map(look => ({ ...look, edge: look.edge && (isLasting(look) || isLikely(look, slide)) })),
  }))
}

function wordsIn(shape: Element, page: OpenPage): SlideWord | undefined {
  const text = isLettering(shape, page) ? '' : saidBy(shape)
  const box = text ? wordBox(shape, page) : undefined
  const ph = isNumbered(shape) ? 'sldNum' : (placeholderOf(shape)?.type ?? '')
  return box && { shape, box, text, size: box.size ?? 0, ph }
}

/** What decorates a slide is left once its words, and the charts and pictures of the old talk, are taken out. */
function looksOn(page: OpenPage): SlideLook[] {
  const { tree, context } = page
  const isOld = (shape: Element) =>
    shape.localName === 'graphicFrame' || !!wordsIn(shape, page) || (shape.localName === 'pic' && isOfTalk(shape, page))
  for (const old of shapesIn(tree).filter(isOld)) old.remove()
  const mapping = slideMapping(context.k)
  return children(tree).flatMap(node => {
    const [box, els] = [nodeBox(node, mapping), nodeElements(node, mapping, context)]
    return box && els.length > 0 ? { els, node, box: boxOf(box), edge: isEdgeLook(box, context.page) } : []
  })
}

/**
 * A picture that belongs to the old talk, and not to the company: that one recurs as it is, is on a master, stands
 * in the head or foot of a page, or reaches three of its edges.
 */
export function isOfTalk(picture: Element, open: OpenPage): boolean {
  const { template, context } = open
  const { rels, page } = context
  const part = pictureIn(child(picture, 'blipFill'), rels)
  const { box } = inheritanceOf(picture, open)
  const ofMasters = [template, ...template.others].flatMap(({ master }) => Object.values(master.rels))
  if (!box || (part && ofMasters.includes(part))) return false
  if (bottomOf(box) < 0.2 * page.h || box.y > 0.8 * page.h) return false
  const [w, h] = ['cx', 'cy'].map(side => attribute(child(picture, 'spPr', 'xfrm', 'ext'), side))
  const shown = template.slides.flatMap(({ xml, rels }) =>
    Object.keys(rels).flatMap(id => (rels[id] === part ? xml.split(`:embed="${id}"`).slice(1) : [])),
  )
  const times = shown.filter(after => after.split('</p:pic>')[0]?.includes(` cx="${w}" cy="${h}"`))
  const gaps = [box.x, box.y, page.w - rightOf(box), page.h - bottomOf(box)]
  return times.length < 2 && gaps.filter(gap => gap < 4).length < 3
}

/** What the company has written beside its mark, in one group with that. */
export const isLettering = ({ parentElement: group }: Element, page: OpenPage) =>
  group?.localName === 'grpSp' && children(group, 'pic').some(picture => !isOfTalk(picture, page))

/** What frames a page covers nearly all of it, is a thin band, or lies near an edge. */
function isEdgeLook(box: Box, page: Box): boolean {
  const [w, h] = [box.w / page.w, box.h / page.h]
  const [x, y] = [box.x / page.w + w / 2, box.y / page.h + h / 2]
  const band = (h <= 0.06 && w >= 0.35) || (w <= 0.06 && h >= 0.35)
  return w * h >= 0.8 || band || y <= 0.2 || y >= 0.86 || x <= 0.08 || x >= 0.92
}
