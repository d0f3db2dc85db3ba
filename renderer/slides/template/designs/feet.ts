import { contrast } from '../../../../shared/slides/colors'
import type { Box } from '../../../../shared/slides/elements'
import type { TemplateParts } from '../../../../shared/slides/template'
import type { DesignFrame, PlaceLook } from '../../../../shared/slides/template-designs'
import type { FrameBox, GroundColors, TemplateFrame } from '../../../../shared/slides/template-frames'
import { areaOf, boxOf, overlapOf } from '../../layouts/pieces/geometry'
import { forLargeWords } from '../../look/colors-on'
import type { Ground } from '../../look/ground'
import type { TemplateLayout } from '../layouts'
import { standingFooter } from '../old-slides/words/old-words'

/**
 * Who typed the old slides forgot the footer on some, or its number. `oldWords`: where words stood that new slides don't
 * have. On a cover or a last page, only that was a footer's place. `ownFoot`: where its layout has it, such as beside a
 * picture that covers the usual place.
 */
export function missingFeet(
  {
    places,
    number,
    oldWords = [],
    ownFoot,
  }: Pick<DesignFrame, 'places' | 'number'> & { oldWords?: Box[]; ownFoot?: FrameBox },
  { foot, num, date, looks = {}, colors }: Partial<TemplateFrame> = {},
  ground: Ground,
  isOuter = false,
): DesignFrame['usualFeet'] {
  const free = (place: FrameBox | undefined, look: PlaceLook | undefined) => {
    const [{ size = place?.size, color = place?.color } = {}] = look?.levels ?? []
    const box = place && { ...place, size, color }
    const isOld = !!box && oldWords.some(old => areaOf(overlapOf(old, box)) > 0.5 * Math.min(areaOf(old), areaOf(box)))
    const isFree = isOld || (!isOuter && !!box && ground.evenness(box) > 0.995)
    const isPlain = !!box && !box.turn && !box.isFilled && isFree
    const isSeen = isPlain && ground.readable(box.color ?? '#000000', box, leastFor(box.color, colors)) > 0.9
    return isSeen && places.every(place => areaOf(overlapOf(place.box, box)) < 0.3 * areaOf(box)) ? box : undefined
  }
  const beside = foot && ownFoot && { ...foot, ...boxOf(ownFoot), align: ownFoot.align, anchor: ownFoot.anchor }
  return {
    foot: free(foot, looks.footer) ?? free(beside, looks.footer),
    num: number ? undefined : free(num, looks.number),
    date: free(date, looks.date),
  }
}

/** A house may want them pale on its paper. What is clear there and no longer on a coloured strip was not forgotten here. */
function leastFor(color = '#000000', { background = '#FFFFFF' }: Partial<GroundColors> = {}): number {
  return Math.max(2, Math.min(forLargeWords, 0.9 * contrast(color, background)))
}

/**
 * Where only the layout that everybody uses has a place for it, the others were forgotten. `places`: those of a page amid
 * the talk, which has its number like all others if nothing else is there.
 */
export function usualNumber(
  { part, num }: Partial<TemplateFrame> = {},
  layouts: TemplateLayout[],
  media: TemplateParts['media'],
  ground: Ground,
  places?: PlaceLook[],
): PlaceLook | undefined {
  const isForgotten = layouts.filter(layout => layout.num).length < layouts.length / 2
  const usual = num?.isUnused ? undefined : layouts.find(layout => layout.part === part)
  const look = usual?.looksWith(media).number
  const isFree = (box: Box) =>
    ground.evenness(box) > 0.995 && !!places?.every(({ outer }) => areaOf(overlapOf(outer, box)) === 0)
  if (!look || !(isForgotten || isFree(look.box))) return undefined
  const isSeen = ground.readable(look.levels[0]?.color ?? '', look.box, forLargeWords) > 0.5
  return isSeen ? { ...look, isLoose: true } : undefined
}

/** None where the words are those of a talk that was given. */
export function standingWords(sample: string): string {
  const words = sample.replace(/\s+/g, ' ').trim()
  const standing = /^(©|\(c\))/i.test(words) ? words : standingFooter(words)
  return standing === words ? sample.trim() : (standing ?? '')
}
