import { numberText } from '../../../shared/office/word-lists'
import { valueIn } from '../../../shared/office/word-styles'
import { attributeOf, childOf, type XmlElement } from '../../../shared/office/xml'

/** With the way in which they are counted, unless a document names another. */
const kinds = { footnote: 'decimal', endnote: 'lowerRoman' }
type NoteKind = keyof typeof kinds

/** The notes that a text refers to. A browser prints none at the foot of a page, so that all stand below the text. */
export class WordNotes {
  private readonly counts = { footnote: 0, endnote: 0 }
  private readonly named: { kind: NoteKind; id: string; number: string }[] = []

  constructor(private readonly section: XmlElement | undefined) {}

  /** Answers the number that stands in the text. */
  refer({ name, attributes }: XmlElement): string {
    const kind = name === 'w:endnoteReference' ? 'endnote' : 'footnote'
    const format = valueIn(childOf(this.section, `w:${kind}Pr`, 'w:numFmt')) ?? kinds[kind]
    const hasOwnSign = attributeOf(attributes, 'w:customMarkFollows') !== undefined // both here and in the note
    const number = hasOwnSign ? '' : numberText(++this.counts[kind], format)
    this.named.push({ kind, id: attributeOf(attributes, 'w:id') ?? '', number })
    return number
  }

  /** `notesOf` gives the HTML of each note of a kind, by its id. */
  html(notesOf: (kind: NoteKind) => (id: string) => string): string {
    const lines = (['footnote', 'endnote'] as const).flatMap(kind => {
      const named = this.named.filter(note => note.kind === kind)
      const textOf = named.length > 0 ? notesOf(kind) : String
      return named.map(
        ({ id, number }) =>
          `<div class="doc-li"><span class="doc-mark">${number}</span><div class="doc-li-body">${textOf(id)}</div></div>`,
      )
    })
    return lines.length > 0 ? `<section class="doc-notes">${lines.join('')}</section>` : ''
  }
}
