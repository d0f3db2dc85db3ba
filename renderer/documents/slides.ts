import { allInside, attributeOf, parseXml } from '../../shared/office/xml'
import { mainEntry, numbered, relationshipsOf } from './relationships'
import { TextBudget } from './text-budget'
import { textLines } from './text-lines'
import { openZip, type Zip } from './zip'

/** What is written on a slide, and what its speaker has to say. Kinds of files in which notes aren't read have none. */
export interface SlideLines {
  lines: string[]
  notes?: string[]
}

/** As models read a deck. A line may have breaks in it, but none is blank. */
export function slidesText(slides: readonly SlideLines[]): string {
  return slides
    .map(({ lines, notes }, i) => [`--- 幻灯片 ${i + 1} ---`, ...lines, ...(notes ? ['--- 备注 ---', ...notes] : [])])
    .map(lines => lines.flatMap(line => line.split('\n')).filter(line => line.trim()))
    .map(lines => lines.join('\n'))
    .join('\n\n')
}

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

/** The shape on a page of notes that holds the words; others show the slide and its number. Empty without one. */
function notesShape(xml: string): string {
  const shapes = xml.match(/<p:sp(?:\s[^<>]*)?>(?:(?!<p:sp[\s>]).)*?<\/p:sp>/gs) ?? []
  return (
    shapes.find(shape => /<p:ph\s[^<>]*type="body"/.test(shape)) ?? shapes.find(shape => !/<p:ph\b/.test(shape)) ?? ''
  )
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
