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

/** The shape on a page of notes that holds the words; others show the slide and its number. Empty without one. */
export function notesShape(xml: string): string {
  const shapes = xml.match(/<p:sp(?:\s[^<>]*)?>(?:(?!<p:sp[\s>]).)*?<\/p:sp>/gs) ?? []
  return (
    shapes.find(shape => /<p:ph\s[^<>]*type="body"/.test(shape)) ?? shapes.find(shape => !/<p:ph\b/.test(shape)) ?? ''
  )
}
