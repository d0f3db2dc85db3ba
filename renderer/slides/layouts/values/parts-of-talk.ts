import type { SlideOf, SlideSpec } from '../../../../shared/slides/deck'

/** What its agenda says, or else the titles of its sections, and which of these parts the section opens. */
export type PartsOfTalk = Pick<SlideOf<'agenda'>, 'items' | 'current'>

/** None where the agenda has no such part, or there is no other section. */
export function partsAt(section: SlideSpec, slides: SlideSpec[]): PartsOfTalk | undefined {
  if (section.layout !== 'section') return undefined
  const titles = slides.flatMap(slide => (slide.layout === 'section' ? [slide.title] : []))
  const own = slides.flatMap(slide => (slide.layout === 'agenda' ? [slide.items] : []))
  const said = own.find(items => items.some(item => isSame(item, section.title)))
  if (said) return { items: said, current: said.findIndex(item => isSame(item, section.title)) + 1 }
  const items = own.find(({ length }) => length === titles.length) ?? titles
  return items.length > 1 ? { items, current: titles.indexOf(section.title) + 1 } : undefined
}

/** An agenda may say a little more: "Transport: trams and bridges". */
function isSame(item: string, title: string): boolean {
  const [long, short] = [item, title].map(text =>
    text
      .toLowerCase()
      .replace(/[^\p{L}\p{N}]+/gu, ' ')
      .trim(),
  )
  return !!short && ` ${long} `.includes(` ${short} `)
}
