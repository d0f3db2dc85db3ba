import type { SlideElement, TableElement } from '../../../../shared/slides/elements'
import { comparesColumns } from '../../../../shared/slides/table-columns'
import { isTitle, wordsIn } from './measured'
import { namedInTitle } from './picked-bar'

/** Of options that stand beside each other, the one that the slide's title speaks of: "Option B lasts longest". */
export function columnThatCounts(table: TableElement, slide: SlideElement[]): number | undefined {
  const [first] = table.rows
  const names = first?.header ? first.cells.map(name => name.replaceAll('**', '').trim()) : []
  const lettered = names.filter(name => letterOf(name))
  const title = wordsIn(slide.filter(isTitle))
  if (lettered.length > 1 && lettered.length >= names.length - 1) {
    const said = lettered.filter(name => speaksOf(letterOf(name) ?? '', title))
    return said.length === 1 ? names.indexOf(said[0] ?? '') : undefined
  }
  const named = comparesColumns(table) ? namedInTitle(names, slide) : undefined
  return named ? names.indexOf(named) : undefined
}

/** "B Rock and piles", "C: Cable stay", "Option A" */
const letterOf = (name: string) => /^(\p{Lu})(?![\p{L}\p{Nd}’'])|\s(\p{Lu})$/u.exec(name)?.slice(1).find(Boolean)

/** An "A" that begins the title is no option. */
function speaksOf(letter: string, title: string): boolean {
  const words = title.match(/[\p{L}\p{Nd}’']+/gu) ?? []
  return words.some((word, i) => word === letter && (i > 0 || letter !== 'A'))
}
