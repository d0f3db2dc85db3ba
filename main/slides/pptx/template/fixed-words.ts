// What masters say themselves is the company's motto, or the name of an old talk. Only the model can tell which.
import { bareLetters } from '../../../../shared/basics/values'
import { elementPattern, escapeXml } from '../../../../shared/office/write-xml'
import { decodeEntities, wordsOfRuns } from '../../../../shared/office/xml'
import type { DeckSpec } from '../../../../shared/slides/deck'
import type { TemplateDesign, TemplatePart, TemplateParts } from '../../../../shared/slides/template'

export function fixedWordsOf({ master, others }: TemplateParts): string[] {
  const shapes = [{ master }, ...others].flatMap(({ master }) => master.xml.match(elementPattern('p:sp')) ?? [])
  const written = shapes.filter(shape => !/<p:ph\b/.test(shape))
  // Numbers that PowerPoint writes itself are right on each slide.
  const said = written.flatMap(shape => wordsOfRuns(shape.replace(elementPattern('a:fld'), '')))
  return [...new Set(said)].filter(bareLetters)
}

export function withFixedWords(xml: string, anew: DeckSpec['fixedWords'] = {}): string {
  const words = new Map(Object.entries(anew).map(([old, next]) => [bareLetters(old), escapeXml(next)]))
  return xml.replace(/(?<=<a:t>)[^<]+/g, said => words.get(bareLetters(decodeEntities(said))) ?? said)
}

/** The same for what is drawn. Layouts may repeat what their master says. */
export function sayingAnew(parts: TemplateParts, anew: DeckSpec['fixedWords']): TemplateParts {
  const on = (part: TemplatePart) => ({ ...part, xml: withFixedWords(part.xml, anew) })
  const inAll = <Design extends TemplateDesign>(design: Design) => ({
    ...design,
    master: on(design.master),
    layouts: design.layouts.map(on),
  })
  return { ...inAll(parts), others: parts.others.map(inAll) }
}
