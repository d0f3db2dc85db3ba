import { randomInt } from 'node:crypto'
import { el } from '../../../../shared/office/write-xml'
import { joined } from './clean-word'

const author = 'Tavrin'

/** Marks what changes as Word does it: the user sees each change there, and takes or refuses it. */
export class Revisions {
  /** No two marks in a file may have the same number. */
  private last = randomInt(2 ** 30)
  private readonly date = new Date().toISOString().replace(/\.\d+/, '')

  mark(kind: string, inner = ''): string {
    return el(`w:${kind}`, { 'w:id': ++this.last, 'w:author': author, 'w:date': this.date }, inner)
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
    if (new RegExp(`<w:rPr>(?:<w:ins\\s[^<>]*/>)?<w:${kind}\\s`).test(settings)) return settings
    const mark = this.mark(kind)
    if (!settings) return `<w:pPr><w:rPr>${mark}</w:rPr></w:pPr>`
    const rest = settings.search(/<w:(?:sectPr|pPrChange)\b|<\/w:pPr>$/)
    const [own, end] = [settings.slice(0, rest), settings.slice(rest)]
    const look = own.lastIndexOf('<w:rPr>')
    if (look < 0) return `${own}<w:rPr>${mark}</w:rPr>${end}`
    return own.slice(0, look) + own.slice(look).replace(/^<w:rPr>(?:<w:ins\s[^<>]*>)?/, start => start + mark) + end
  }
}

const [came, went] = [`<w:ins\\s[^<>]*w:author="${author}"[^<>]*/>`, `<w:del\\s[^<>]*w:author="${author}"[^<>]*/>`]
const rowTakenBack = new RegExp(`^<w:tr(?:\\s[^<>]*)?>(?:(?!<w:tc[ >])[\\s\\S])*${came}${went}</w:trPr>`)
const endTakenBack = new RegExp(`<w:rPr>${came}${went}`)

/** Whether the end of a paragraph with these settings came with an edit of ours, and the user may still refuse it. */
export const hasNewEnd = (settings: string) => new RegExp(`<w:rPr>${came}`).test(settings)

const emptyRuns = /(?:<w:r>(?:<w:rPr>(?:(?!<\/?w:rPr>)[\s\S])*<\/w:rPr>)?<\/w:r>)+/g
const isMark = /^<\/?w:(?:ins|del)[ >]|<\/?w:(?:ins|del)(?:\s[^<>]*)?>$/
const longestMark = 300
const [comes, goes] = [came, went].map(mark => mark.replace('/>', '>'))
const inside = '(?:(?!</?w:(?:ins|del)[ >])[\\s\\S])*'
const wrongOrder = new RegExp(`(${comes}${inside}</w:ins>)(${goes}${inside}</w:del>)`, 'g')
const noChange = new RegExp(
  `${comes}</w:ins>|${goes}<w:r>((?:<w:rPr>(?:(?!</?w:rPr>)[\\s\\S])*</w:rPr>)?)<w:delText[^<>]*>([^<>]*)</w:delText></w:r></w:del>${comes}<w:r>\\1<w:t[^<>]*>\\2</w:t></w:r></w:ins>`,
  'g',
)

/**
 * What was only going to come, and is taken out again, was never there; what was going to go, and is written again, stays.
 * Changes don't lie in each other, and what went stands before what came.
 */
export function withoutTakenBack(xml: string): string {
  const rows = xml.replace(/<w:tr[ >](?:(?!<w:tr[ >]|<\/w:tr>)[\s\S])*<\/w:tr>/g, row =>
    rowTakenBack.test(row) ? '' : row,
  )
  const whole = joined(rows, endTakenBack)
  let [written, from, outer, inner] = ['', 0, '', '']
  for (const { index, 0: tag, 1: closes, 2: kind = '' } of whole.matchAll(/<(\/?)w:(ins|del)(?:\s[^<>]*[^<>/])?>/g)) {
    const isOwn = outer.includes(`w:author="${author}"`)
    const end = index + tag.length
    if (!closes && !outer) outer = kind === 'ins' ? tag : ''
    else if (closes && !inner) outer = ''
    else if (outer) {
      const isGone = isOwn && inner === 'del'
      if (isOwn || kind === 'ins') {
        written += isGone ? '' : whole.slice(from, index)
        if (!isOwn) written += closes ? `${tag}${again(outer)}` : `</w:ins>${tag}`
        from = end
      }
      inner = closes ? '' : kind
    }
  }
  return (written + whole.slice(from))
    .replace(emptyRuns, (runs, at: number, xml: string) => {
      const end = at + runs.length
      return isMark.test(xml.slice(Math.max(0, at - longestMark), at)) || isMark.test(xml.slice(end, end + 8))
        ? ''
        : runs
    })
    .replace(wrongOrder, '$2$1')
    .replace(noChange, (_, look?: string, words?: string) =>
      words ? `<w:r>${look}<w:t xml:space="preserve">${words}</w:t></w:r>` : '',
    )
}

/** The same mark once more. No two have the same number. */
export const again = (tag: string) => tag.replace(/(?<=w:id=")\d+/, () => `${randomInt(2 ** 30)}`)
