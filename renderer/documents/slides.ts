import { notesShape, type SlideLines } from '../../shared/office/slides-text'
import { textLines } from '../../shared/office/text-lines'
import { allInside, attributeOf, parseXml } from '../../shared/office/xml'
import { mainEntry, numbered, relationshipsOf } from './relationships'
import { TextBudget } from './text-budget'
import { openZip, type Zip } from './zip'

/** Blank lines are left out, and so is all of the slides beyond the budget. */
export function pptxSlides(bytes: Uint8Array, budget = new TextBudget()): SlideLines[] {
  const zip = openZip(bytes)
  return slideEntries(zip).map(entry => {
    const notes = relationshipsOf(zip, entry).find(({ kind }) => kind === 'notesSlide')?.entry
    return {
      lines: linesIn(zip.text(entry), budget),
      notes: linesIn(notes && notesShape(zip.text(notes) ?? ''), budget),
    }
  })
}

function linesIn(xml: string | undefined, budget: TextBudget): string[] {
  if (budget.isSpent || !xml) return []
  return textLines(xml, 'a', budget)
    .map(({ text }) => text)
    .filter(line => line.trim())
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
