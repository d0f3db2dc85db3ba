import { isOfficeBlue } from '../../../../shared/slides/colors'
import type { SlideElement } from '../../../../shared/slides/elements'
import type { TemplateFrame } from '../../../../shared/slides/template'
import type { Palette } from '../../look/colors-on'
import type { DrawGround } from '../../look/ground'
import type { TemplateLayout } from '../layouts'
import { headingOf } from '../old-slides/headings'
import {
  colorsOfFigures,
  drawnColors,
  drawnGrey,
  mutedColors,
  paletteOf,
  seenColors,
  usedFirst,
  withDrawn,
  withoutLeftovers,
  withoutRare,
  writtenColors,
} from '../palette'
import type { House } from './house'

/** The colours for slides on each layout: those of its theme, as far as the house shows them on its cover and elsewhere. */
export async function colorsIn(
  { page, layouts, layoutOf, oldSlides, slides, examples }: House,
  usual: TemplateFrame,
  cover: TemplateFrame,
  draw: DrawGround,
  /** The colour over the columns of its tables. */
  tableHead?: string,
): Promise<(layout: TemplateLayout) => Palette> {
  const chosen = layoutOf(usual.part)
  const ofMaster = layouts.filter(({ master }) => master === chosen.master)
  const paper = (await draw(usual.under)).main(page)
  // What a cover hides of its layout is in the house's colours all the same.
  const hidden = cover.copy?.instead ? layoutOf(cover.part).deco : []
  const opening = { ...cover, under: [...cover.under, ...hidden] }
  const [drawn, seen] = [drawnColors(layouts, slides), await seenColors([usual, opening], paper, draw)]
  const [grey, written, ofFigures] = [drawnGrey(slides), writtenColors(slides), colorsOfFigures(slides)]
  const titles = examples.contents.flatMap(slide => headingOf(slide)?.box.color ?? [])
  const bullets = (chosen.marks ?? []).flatMap(mark => mark?.color ?? [])
  const isWhite = (element: SlideElement) => element.t === 'rect' && element.fill === '#FFFFFF'
  const isDesigned = [usual, cover].some(({ under }) => !under.every(isWhite))
  return layout => {
    const own = paletteOf(layout)
    // Who has tables in Office's blue, and draws in no other colour, has chosen that.
    const isMuted = isDesigned && tableHead !== own.accents[0]
    const shown = isOfficeBlue(own.accents[0])
      ? withDrawn(own, drawn, seen, paper, isMuted ? mutedColors(layouts, slides, own, paper) : [], grey)
      : withoutRare(withoutLeftovers(usedFirst(own, ofMaster), drawn, [...seen, ...bullets], paper), oldSlides, paper)
    return { ...shown, written, ofFigures, titles }
  }
}
