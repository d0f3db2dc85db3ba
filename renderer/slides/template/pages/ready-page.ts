import type { Box, SlideElement } from '../../../../shared/slides/elements'
import type { PlaceLook } from '../../../../shared/slides/template-designs'
import type { FrameLooks, TemplateFrame, TemplateFrames } from '../../../../shared/slides/template-frames'
import { areaOf, bottomOf, boxOf, liesInside, overlapOf } from '../../layouts/pieces/geometry'
import { forWords, type Palette } from '../../look/colors-on'
import type { DrawGround } from '../../look/ground-painter'
import { looksIn } from '../designs/frame-looks'
import { withTitleLike } from '../designs/inks'
import type { TemplateLayout } from '../layouts'
import { onGround } from '../old-slides/grounds/grounds'
import { withoutStrays } from '../old-slides/untitled'
import { inUsualRoom, usualRoom } from '../old-slides/usual-room'
import { usesCapitals } from '../old-slides/words/headings'
import { withStressedParts } from '../old-slides/words/stressed-parts'
import { allAsWritten, asWritten } from '../old-slides/words/typefaces'
import { filledWith, settle } from '../settle/settle'
import { isBare } from './chapter-page'
import { feetIn } from './feet'
import type { House } from './house'
import { withoutBand } from './without-band'

/** Makes a frame ready for slides: with the house's ground, colours and feet, and with places that are free there. */
export function readierOf(
  house: House,
  usual: TemplateFrame,
  { grounds, faces, titles, stressed }: NonNullable<TemplateFrames['habits']>,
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
    const isOfLayout = frame.role === 'content' && !frame.copy?.xml
    const isOwn = isInner && !frame.copy?.xml
    // A cover drawn on a slide has its title as that slide does.
    const isPlain = frame.role === 'section' && !frame.copy && isBare(frame, house.page)
    const isAsUsual = isInner || isPlain || (frame.part === usual.part && !frame.copy?.xml)
    const written = layout.pointsWith(house.parts.media)
    const points = isOfLayout ? pointsIn(settled, written && asWritten(written, faces)) : undefined
    const looks = allAsWritten(layout.looksWith(house.parts.media), faces)
    // Words in a layout's own place would stand where that has them.
    const under = await draw(settled.under)
    const styled = titles?.align ? { ...looks, title: undefined } : withTitleLike(titles, looks, under)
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
    return {
      ...settled,
      title: heading,
      points: points && withStressedParts(points, stressed, under),
      looks: withLine(
        frame.role === 'content' ? house.line : undefined,
        isOwn ? looksIn(settled, styled, under) : undefined,
      ),
    }
  }
}

/** A section may open with its words elsewhere than those of usual pages. */
function hasTitleElsewhere({ role, title }: TemplateFrame, { title: usual }: TemplateFrame): boolean {
  return role === 'section' && !!title && !!usual && areaOf(overlapOf(title, usual)) < 0.3 * areaOf(usual)
}

/** Where the layout has no place for it, a line under the title is as on the template's own slides. */
function withLine(line: PlaceLook | undefined, looks: FrameLooks | undefined): FrameLooks | undefined {
  return line && !looks?.subtitle ? { ...looks, subtitle: line } : looks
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

/** As the layout has them, unless their place is not as free and as readable there as its designer thought. */
function pointsIn({ body, title }: TemplateFrame, points: PlaceLook | undefined): PlaceLook | undefined {
  const [level] = points?.levels ?? []
  if (!body || body.plate || !points || !level || points.box.turn || level.size > (title?.size ?? Infinity))
    return undefined
  const isFree = liesInside(points.box, { ...body, h: Math.max(body.h, 0.8 * points.box.h) }, 12)
  const isAsWritten = level.color === body.color && level.size >= leastPoints
  return isFree && isAsWritten
    ? { ...points, box: { ...points.box, h: Math.min(points.box.h, bottomOf(body) - points.box.y) } }
    : undefined
}

/** Smaller ones are for papers, not for a room. */
const leastPoints = 14
