import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { TemplateFrame, TemplateFrames } from '../../../../shared/slides/template-frames'
import { areaOf, boxOf, liesInside, overlapOf } from '../../layouts/pieces/geometry'
import { forWords, type Palette } from '../../look/colors-on'
import type { DrawGround } from '../../look/ground-painter'
import type { TemplateLayout } from '../layouts'
import { onGround } from '../old-slides/grounds/grounds'
import { withoutStrays } from '../old-slides/untitled'
import { inUsualRoom, usualRoom } from '../old-slides/usual-room'
import { usesCapitals } from '../old-slides/words/headings'
import { filledWith, settle } from '../settle/settle'
import { isBare } from './chapter-page'
import { feetIn } from './feet'
import type { House } from './house'
import { withoutBand } from './without-band'

/** Makes a frame ready for slides: with the house's ground, colours and feet, and with places that are free there. */
export function readierOf(
  house: House,
  usual: TemplateFrame,
  { grounds, titles }: NonNullable<TemplateFrames['habits']>,
  colorsOf: (layout: TemplateLayout) => Palette,
  draw: DrawGround,
): (plain: TemplateFrame) => Promise<TemplateFrame> {
  const feetOf = feetIn(house)
  const room = usualRoom(house.examples.contents, house.oldSlides, house.page)
  const isInCapitals = usesCapitals(house.examples.contents)
  return async plain => {
    const layout = house.layoutOf(plain.part)
    const own = onGround(plain, layout, grounds[layout.part])
    const frame = hasTitleElsewhere(own, usual) ? withoutBand(own, layout, usual, await draw(own.under)) : own
    const palette = colorsOf(layout)
    const ground = frame.isBare ? filledWith(palette.accents[0] ?? '#444444', house.page, frame) : frame
    const { title = usual.title } = frame
    const roomy = inUsualRoom(ground, layout, room)
    const ready = {
      ...roomy,
      body: onOwnPlate(roomy, layout),
      sub: lineOnPlate(roomy, layout, house.page),
      ...feetOf(frame, layout),
      places: layout.texts,
      plate: plateIn(frame, title, layout),
    }
    const isInner = frame.role === 'content' || frame.role === 'blank'
    const settled = await settle(withoutStrays(ready, layout, isInner ? title : undefined), palette, draw)
    // A cover drawn on a slide has its title as that slide does.
    const isPlain = frame.role === 'section' && !frame.copy && isBare(frame, house.page)
    const isAsUsual = isInner || isPlain || (frame.part === usual.part && !frame.copy?.xml)
    const under = await draw(settled.under)
    const isRead = (color: string | undefined, place: Box) => !!color && under.readable(color, place, forWords) > 0.85
    const heading =
      settled.title && isAsUsual
        ? {
            ...settled.title,
            ...titles,
            color: isRead(titles?.color, settled.title) ? titles?.color : settled.title.color,
            ...(isInCapitals && { caps: true }),
          }
        : settled.title
    return { ...settled, title: heading }
  }
}

/** A section may open with its words elsewhere than those of usual pages. */
function hasTitleElsewhere({ role, title }: TemplateFrame, { title: usual }: TemplateFrame): boolean {
  return role === 'section' && !!title && !!usual && areaOf(overlapOf(title, usual)) < 0.3 * areaOf(usual)
}

/** What its layout draws behind a title, while that stands where the layout has it. */
function plateIn(frame: TemplateFrame, title: TemplateFrame['title'], layout: TemplateLayout): TemplateFrame['plate'] {
  const place = frame.title && layout.title
  const isInPlace = !!title && !!place && liesInside(title, place, 0.5) && liesInside(place, title, 0.5)
  return frame.role !== 'quote' && isInPlace ? layout.plate : undefined
}

/** Words on a slide stand on what the layout has in their place. */
function onOwnPlate({ role, body }: TemplateFrame, layout: TemplateLayout): TemplateFrame['body'] {
  const { plate } = layout.body ?? {}
  return role === 'content' && body && plate && liesInside(body, boxOf(plate), 2) ? { ...body, plate } : body
}

/** What goes with the title of a cover or a section, too, unless that is a panel for points. */
function lineOnPlate({ role, sub }: TemplateFrame, layout: TemplateLayout, page: Box): TemplateFrame['sub'] {
  const fits = (plate: SlideElement) => !!sub && liesInside(sub, boxOf(plate), 2) && boxOf(plate).h < 0.3 * page.h
  const plate = role === 'content' ? undefined : [...layout.plates, ...layout.subPlates].find(fits)
  return sub && plate ? { ...sub, plate } : sub
}
