import { allInside, attributeOf, parseXml } from '../../shared/office/xml'
import { paragraphLines } from './paragraph-lines'
import { mainEntry, numbered, relationshipsOf } from './relationships'
import { TextBudget } from './text-budget'
import { openZip, type Zip } from './zip'

/** The lines of each slide. Blank lines are left out, and so is all of the slides beyond the budget. */
export function pptxSlides(bytes: Uint8Array, budget = new TextBudget()): string[][] {
  const zip = openZip(bytes)
  return slideEntries(zip).map(entry =>
    budget.isSpent ? [] : paragraphLines(zip.text(entry) ?? '', 'a', budget).filter(line => line.trim()),
  )
}

export function pptxText(bytes: Uint8Array, budget?: TextBudget): { text: string; pages: number } {
  return slidesText(pptxSlides(bytes, budget))
}

export function slidesText(slides: string[][]): { text: string; pages: number } {
  const text = slides.map((lines, i) => `--- 幻灯片 ${i + 1} ---\n${lines.join('\n')}`).join('\n\n')
  return { text, pages: slides.length }
}

/** The slides' entries in the order in which they are shown. */
function slideEntries(zip: Zip): string[] {
  const main = mainEntry(zip, 'ppt/presentation.xml')
  const entries = new Map(relationshipsOf(zip, main).map(({ id, entry }) => [id, entry]))
  const listed = allInside(parseXml(zip.text(main) ?? ''), 'p:sldId').flatMap(
    ({ attributes }) => entries.get(attributeOf(attributes, 'r:id') ?? '') ?? [],
  )
  return listed.length > 0 ? [...new Set(listed)] : numbered(zip.names, /^ppt\/slides\/slide(\d+)\.xml$/)
}
