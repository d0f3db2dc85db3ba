/** What is written on a slide, and what its speaker has to say. Kinds of files in which notes aren't read have none. */
export interface SlideLines {
  lines: string[]
  notes?: string[]
}

const headingOf = (number: number) => `--- 幻灯片 ${number} ---`
const notesHeading = '--- 备注 ---'

/** As models read a deck, and give it back with changes. A line may have breaks in it. */
export function slidesText(slides: readonly SlideLines[]): string {
  return slides
    .map(({ lines, notes }, i) => [headingOf(i + 1), ...lines, ...(notes ? [notesHeading, ...notes] : [])])
    .map(lines => writtenIn(lines.join('\n')).join('\n'))
    .join('\n\n')
}

/** Undefined for a text that doesn't begin with a slide. */
export function slidesIn(text: string): (Required<SlideLines> & { number: number })[] | undefined {
  const [start, ...pieces] = text.split(/^--- 幻灯片 (\d+) ---$/m)
  if (start?.trim()) return undefined
  return pieces.flatMap((number, i) => {
    if (i % 2) return []
    const [lines = [], ...notes] = (pieces[i + 1] ?? '').split(notesHeading).map(writtenIn)
    return [{ number: Number(number), lines, notes: notes.flat() }]
  })
}

const writtenIn = (text: string) => text.split('\n').filter(line => line.trim())

/** The shape on a page of notes that holds the words; others show the slide and its number. Empty without one. */
export function notesShape(xml: string): string {
  const shapes = xml.match(/<p:sp(?:\s[^<>]*)?>(?:(?!<p:sp[\s>]).)*?<\/p:sp>/gs) ?? []
  return (
    shapes.find(shape => /<p:ph\s[^<>]*type="body"/.test(shape)) ?? shapes.find(shape => !/<p:ph\b/.test(shape)) ?? ''
  )
}
