import { randomInt } from 'node:crypto'
import { el } from '../../../../shared/office/write-xml'

/** Marks what changes as Word does it: the user sees each change there, and takes or refuses it. */
export class Revisions {
  /** No two marks in a file may have the same number. */
  private last = randomInt(2 ** 30)
  private readonly date = new Date().toISOString().replace(/\.\d+/, '')

  mark(kind: string, inner = ''): string {
    return el(`w:${kind}`, { 'w:id': ++this.last, 'w:author': 'Tavrin', 'w:date': this.date }, inner)
  }

  /** In the midst of a run with this look, which goes on behind it. */
  inRun(kind: 'ins' | 'del', content: string, look: string): string {
    const written = kind === 'del' ? content.replace(/(<\/?w:)t(?=[\s>])/g, '$1delText') : content
    return `</w:r>${this.mark(kind, `<w:r>${look}${written}</w:r>`)}<w:r>${look}`
  }

  /** What the settings of a text or paragraph were. */
  look(kind: string, before: string): string {
    return this.mark(`${kind}Change`, `<w:${kind}>${before}</w:${kind}>`)
  }

  /** The settings of a paragraph that comes or goes. */
  paragraph(kind: 'ins' | 'del', settings: string): string {
    const mark = this.mark(kind)
    if (!settings) return `<w:pPr><w:rPr>${mark}</w:rPr></w:pPr>`
    const rest = settings.search(/<w:(?:sectPr|pPrChange)\b|<\/w:pPr>$/)
    const [own, end] = [settings.slice(0, rest), settings.slice(rest)]
    const at = own.lastIndexOf('<w:rPr>') + '<w:rPr>'.length
    return at < '<w:rPr>'.length ? `${own}<w:rPr>${mark}</w:rPr>${end}` : own.slice(0, at) + mark + own.slice(at) + end
  }
}
