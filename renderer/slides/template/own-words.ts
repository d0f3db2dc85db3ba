/*
 * Measures the words on a template's slides and gives the boxes of their lines, one list per
 * slide, for the slides whose layout shares a master with the layout asked for.
 */
import type { Box } from '../../../shared/slides/elements'
import type { TemplateParts, TemplateSlide } from '../../../shared/slides/template'
import { layoutsOf } from './layouts'
import { readOnce } from './nodes'
import { measureWords } from './own-pages/fit-words'
import { openPage, shapesIn } from './own-pages/page-tree'

/** Where the company's people write: the lines of each of its slides on the master of that layout. */
export function ownLines(template: TemplateParts, layout: string): Box[][] {
  // A layout that isn't found has no master, so it matches slides whose layout is unknown as well.
  const masterOf = (part: string) => layoutsOf(template).find(one => one.part === part)?.master
  return template.slides.filter(one => masterOf(one.layout) === masterOf(layout)).map(linesOn(template))
}

const linesOn = readOnce((template: TemplateParts) =>
  readOnce((slide: TemplateSlide): Box[] => {
    const page = openPage(template, slide)
    const words = page && shapesIn(page.tree).flatMap(shape => measureWords(shape, page)?.lines ?? [])
    // A slide that can't be opened still has its list, an empty one.
    return words?.map(({ box }) => box) ?? []
  }),
)
