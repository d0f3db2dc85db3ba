import type { SlideLayout, SlideSpec } from '../../../shared/slides/deck'
import type { DesignFrame, TemplateFrames } from '../../../shared/slides/template'
import { numbersIn, withNumber } from './values/title-count'

/** They stand before or after what is counted, or between its parts. */
const uncounted: SlideLayout[] = ['title', 'agenda', 'section', 'statement', 'image', 'quote', 'references', 'end']

/** Numbers the titles of one deck after another, as the company does. Numbers that the model wrote itself stay. */
export function titleNumbers({ count, ...frames }: TemplateFrames, slides: SlideSpec[]) {
  const signOf = (after = '') => after.normalize('NFKC').trim()
  const isCounted = ({ title = '' }: SlideSpec) =>
    numbersIn(title).some(
      ({ counting, after }) => counting === count?.counting && signOf(after) === signOf(count.after),
    )
  const isDone = slides.filter(isCounted).length >= 3
  const ends = [frames.cover, frames.section, frames.quote, frames.end].flatMap(frame => frame?.part ?? [])
  let number = 0
  return (slide: SlideSpec, part: number, design: DesignFrame | undefined): SlideSpec => {
    const isEnd = !!design && design.frame.part !== frames.content.part && ends.includes(design.frame.part)
    const hasTitle = !design || design.places[0]?.kind === 'title'
    if (!count || isDone || !slide.title || !hasTitle || isEnd || uncounted.includes(slide.layout)) return slide
    number++
    const own = count.isByPart && part > 0 ? part : number
    return isCounted(slide) ? slide : { ...slide, title: withNumber(slide.title, own, count) }
  }
}
