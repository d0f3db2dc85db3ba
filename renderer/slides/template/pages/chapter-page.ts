import { colorDistance } from '../../../../shared/slides/colors'
import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import { areaOf, bottomOf, grown, liesInside, overlapOf, seenBox } from '../../layouts/pieces/geometry'
import type { Ground } from '../../look/ground'
import { frameOf } from '../old-slides/example-frames'
import { type SlideLook, smallPicture } from '../old-slides/slide-look'
import { drawnOn, hiding } from '../old-slides/untitled'
import { filledWith } from '../settle/settle'
import type { House } from './house'
import { inMiddle } from './pages-beside'

/**
 * Where a company has no page for sections, or one that is as white as all others, they open on its cover without the
 * pictures, with its logo. The whole cover again would look like a new talk.
 */
export function chapterPage(
  { cover, section }: { cover?: TemplateFrame; section?: TemplateFrame },
  usual: TemplateFrame,
  house: House,
  ground: Ground,
): TemplateFrame | undefined {
  const { page } = ground
  if (!cover?.title || cover.title.turn) return undefined
  if (section && !(addsNothing(section, usual) && isBare(section, page))) return undefined
  const color = ground.main(seenBox(cover.title))
  // A bare page would be less than a tone of the cover's photograph, and the cover itself more.
  const paper = { color, isFine: !!section || ground.readable(color, seenBox(cover.title), 1.2) < 0.1 }
  const colored = withoutPictures(cover, paper, usual, house, ground)
  if (!colored) return undefined
  const x = Math.min(cover.title.x, 0.12 * page.w)
  const title = { ...cover.title, x, w: page.w - 2 * x }
  return { ...colored, role: 'section', isForLack: true, ...inMiddle(title, page) }
}

/** On a page that is nothing but a colour, the title of a section would be lost at its top. */
export function withTitleInMiddle(section: TemplateFrame, page: Box): TemplateFrame {
  const { title, mark } = section
  if (!title || title.turn || mark || bottomOf(title) > 0.25 * page.h || !isBare(section, page)) return section
  const x = Math.min(title.x, 0.12 * page.w)
  return { ...section, ...inMiddle({ ...title, x, w: page.w - 2 * x }, page) }
}

const addsNothing = ({ under }: TemplateFrame, usual: TemplateFrame) =>
  under.every(one => usual.under.some(other => JSON.stringify(other) === JSON.stringify(one)))

/** Nothing is drawn on its paper. */
export const isBare = ({ under }: Pick<TemplateFrame, 'under'>, page: Box) =>
  under.every(one => one.t === 'rect' && liesInside(page, one, 2))

/**
 * None without the logo of its other pages, which alone would make it the company's. Where they have none, its colour does.
 */
function withoutPictures(
  { copy, part, name, under, title }: TemplateFrame,
  { color, isFine }: { color: string; isFine: boolean },
  usual: TemplateFrame,
  house: House,
  ground: Ground,
): TemplateFrame | undefined {
  const { page } = ground
  if (colorDistance(color, usual.colors?.background ?? color) < 30) return undefined
  const slide = house.slides.find(one => one.part === copy?.slide)
  const drawn = slide?.hidesLayout ? [] : drawnOn(house.layoutOf(part))
  const own = slide?.looks ?? []
  const looks = [...own, ...drawn.flatMap(({ look }) => look ?? [])]
  const isOnColor = ({ box }: SlideLook) => colorDistance(ground.main(grown(box, 12)), color) < 45
  const small = looks.filter(look => isAtEdge(look, page) && isOnColor(look))
  const names = small.filter(({ hasPicture, els }) => hasPicture || els.some(({ t }) => t === 'text'))
  // Beside a name stands what is drawn for it.
  const isNear = (look: SlideLook) => names.some(one => areaOf(overlapOf(grown(one.box, 12), look.box)) > 0)
  const kept = small.filter(isNear)
  if (kept.length === 0 && !(isFine && isBare(usual, page))) return undefined
  const whole = slide ? frameOf({ ...slide, looks: own.filter(look => kept.includes(look)) }) : { under, copy }
  const gone = looks.filter(look => !kept.includes(look))
  const bare = hiding(whole, gone, drawn, { slide: part, id: `${copy?.id ?? part} without pictures` })
  const frame = { part, name, role: 'section' as const, ...bare }
  const isOnPanel = looks.some(({ box }) => !!title && areaOf(overlapOf(box, title)) > 0.5 * areaOf(title))
  return bare.under.some(isShaded) && !isOnPanel ? frame : filledWith(color, page, frame)
}

/** From one colour to another, or in a pattern: a single colour would be flat beside it. */
const isShaded = ({ t, name }: SlideElement) => t === 'draw' && name === 'Template Background'

/** Small, and near the head or the foot of the page. */
function isAtEdge({ box, share }: SlideLook, page: Box): boolean {
  return share < smallPicture && (bottomOf(box) < 0.25 * page.h || box.y > 0.8 * page.h)
}
