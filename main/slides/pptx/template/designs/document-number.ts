import { elementPattern } from '../../../../../shared/office/write-xml'
import { wordsOfRuns } from '../../../../../shared/office/xml'
import type { TemplateDesign } from '../../../../../shared/slides/template'

/** "QM-3381 / Rev. D", "AM-2417 / C", "Version 2.1", but not "ISO 9001". */
const number = /^\p{Lu}{1,5}[-–.]\d{3,}( ?\/ ?\w{1,3})?$/u
const revision = /\b(rev|revision|version|ausgabe|issue|édition|edición|edizione|wydanie)\b\.? ?(\d|[a-z]\b)/i

/** What a master or its layouts say on every slide, if that is the number of one document. Nobody knows the next one's. */
export function documentNumberIn({ master, layouts }: Pick<TemplateDesign, 'master' | 'layouts'>): string | undefined {
  const shapes = [master, ...layouts].flatMap(({ xml }) => xml.match(elementPattern('p:sp')) ?? [])
  const said = shapes.flatMap(shape => (shape.includes('<p:ph') ? [] : wordsOfRuns(shape).join('').trim()))
  return said.find(text => text.length <= 40 && (number.test(text) || revision.test(text)))
}
