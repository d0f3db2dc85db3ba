import { isOfficeBlue } from '../../../../shared/slides/colors'
import type { SlideElement } from '../../../../shared/slides/elements'
import type { TemplateFrame } from '../../../../shared/slides/template-frames'
import type { Palette } from '../../look/colors-on'
import type { DrawGround } from '../../look/ground-painter'
import type { TemplateLayout } from '../layouts'
import { filledColors } from '../old-slides/content-colors'
import { headingOf } from '../old-slides/words/headings'
import {
  colorsOfFigures,
  drawnColors,
  drawnGrey,
  isLeftover,
  mutedColors,
  paletteOf,
  seenColors,
  usedFirst,
  withDrawn,
  withoutRare,
  writtenColors,
} from '../palette'
import type { House } from './house'

/** The colours for slides on each layout: those of its theme, as far as the house shows them on its cover and elsewhere. */
export async function colorsIn(
  { page, layouts, layoutOf, oldSlides, slides, examples, colored, isPlain }: House,
  usual: TemplateFrame,
  cover: TemplateFrame,
  draw: DrawGround,
): Promise<(layout: TemplateLayout) => Palette> {
  const chosen = layoutOf(usual.part)
  const ofMaster = layouts.filter(({ master }) => master === chosen.master)
  const paper = (await draw(usual.under)).main(page)
  // What a cover hides of its layout is in the house's colours all the same.
  const hidden = cover.copy?.instead ? layoutOf(cover.part).deco : []
  const opening = { ...cover, under: [...cover.under, ...hidden] }
  const [around, seen] = [drawnColors(layouts, slides), await seenColors([usual, opening], paper, draw)]
  const { accents } = paletteOf(chosen)
  const drawn = around.length + seen.length > 0 ? around : filledColors(oldSlides, accents)
  // What only one of many slides has may have come with a page of another deck.
  const filled = filledColors(oldSlides, accents, oldSlides.length < 8 ? 1 : 2)
  const [grey, written, ofFigures] = [drawnGrey(slides), writtenColors(slides), colorsOfFigures(slides)]
  const titles = examples.contents.flatMap(slide => headingOf(slide)?.box.color ?? [])
  const isWhite = (element: SlideElement) => element.t === 'rect' && element.fill === '#FFFFFF'
  const isDesigned = [usual, cover].some(({ under }) => !under.every(isWhite))
  return layout => {
    const own = paletteOf(layout)
    const isOffice = isOfficeBlue(own.accents[0]) || isOldOffice(own)
    const isMuted = isOffice && isDesigned
    const shown =
      !colored.has(layout.master) && (isOffice || isLeftover(own.accents, drawn, seen, paper))
        ? withDrawn(own, drawn, seen, paper, isMuted ? mutedColors(layouts, slides, own, paper) : [], grey, filled)
        : withoutRare(usedFirst(own, ofMaster), oldSlides, paper)
    return { ...shown, written, ofFigures, titles, isPlain }
  }
}

/** Slides of 2003 begin with a pale turquoise and a violet. */
const isOldOffice = ({ accents: [main, second] }: Palette) => main === '#BBE0E3' && second === '#333399'
