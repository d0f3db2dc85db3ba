import { type ListPlace, textLines, textOf } from '../../../../shared/office/text-lines'
import { type ListMark, readLists } from '../../../../shared/office/word-lists'
import { readStyles } from '../../../../shared/office/word-styles'
import { el, wrap } from '../../../../shared/office/write-xml'
import { childOf } from '../../../../shared/office/xml'
import { restart, writeList } from '../new-word/word-lists'
import { type Properties, settingsAt, withProperties } from '../restyle/word-properties'
import { hasNewEnd, type Revisions } from './revisions'
import { type Change, changed } from './text-pieces'

/** While a file is changed, its new paragraphs are known by this mark. Those of a copy have the number of that. */
export const asNew = (xml: string, copy: number | '' = '') =>
  xml.replace(/<w:p(?: new="")?(?=[\s>])/g, `<w:p new="${copy}"`)

export const withoutNews = (xml: string) => xml.replace(/(?<=<w:p) new="\d*"/g, '')

interface Paragraph {
  begins: ListPlace
  text: string
  /** Empty where it is in none. */
  list: string
  item: ListMark | undefined
  isTitle: boolean
  /** Where it is new, its place, and the copy in which it stands. */
  tag: number
  copy: string | undefined
}

/** Items with no other text between them, and the text above them. */
interface Section {
  list: string
  items: Paragraph[]
  above: Paragraph | undefined
}

function sectionsIn(paragraphs: readonly Paragraph[]): Section[] {
  const sections: Section[] = []
  const open = new Map<string, Section>()
  let above: Paragraph | undefined
  for (const one of paragraphs) {
    const section = open.get(one.list) ?? { list: one.list, items: [], above }
    if (one.text && (!one.list || one.isTitle)) {
      above = one
      open.clear()
    }
    if (!one.list) continue
    if (section.items.length === 0) sections.push(section)
    section.items.push(one)
    open.set(one.list, section)
  }
  return sections
}

/** Their ids and kinds. One that says nothing more is whole. */
const numbers = /<w:num\s[^<>]*w:numId="(\d+)"[^<>]*>\s*<w:abstractNumId w:val="(\d+)"\s*\/>(?:\s*<\/w:num>)?/g

interface Edit {
  styles: string
  numbering: string
  titles: ReadonlySet<string>
  /** New lines as they were written, by what is left of them without their numbers. */
  typed: ReadonlyMap<string, string>
  revisions: Revisions | undefined
}

/**
 * New items below a new line that is in no list begin a list of their own, as where one restarts numbering in Word. But where
 * the list goes on below such lines elsewhere in the file, these do, too. A number that was written tells it best.
 */
export function withNewLists(xml: string, { styles, numbering, titles, typed, revisions }: Edit) {
  if (!numbering.includes('</w:num>') || !xml.includes('<w:p new="')) return { xml, numbering }
  const known = readStyles(styles)
  const lists = readLists(numbering, known)
  let end = 0
  const paragraphs = textLines(xml, 'w').flatMap(({ pieces, begins, end: mark }): Paragraph[] => {
    const from = end
    end = mark?.start ?? end
    if (!begins) return []
    const inside = xml.slice(from, end)
    const tag = inside.lastIndexOf('<w:p new="')
    const copy = tag < 0 ? undefined : /"(\d*)"/.exec(inside.slice(tag, tag + 30))?.[1]
    const item = lists.next(begins)
    const list = item ? (begins.list ?? known.resolve(begins.style).list ?? '') : ''
    return [
      { begins, text: textOf(pieces), list, item, isTitle: titles.has(begins.style ?? ''), tag: from + tag, copy },
    ]
  })
  const old = sectionsIn(paragraphs.filter(({ copy }) => copy === undefined))
  const oldLists = old.map(({ list }) => list)
  const kindOf = ({ list, above }: Section) => `${list} ${above?.begins.style}`
  const goingOn = new Set(old.filter(({ list }, i) => oldLists.indexOf(list) < i).map(kindOf))
  const sections = new Map(sectionsIn(paragraphs).map(section => [section.items[0], section]))
  const written = new Map(
    Array.from(numbering.matchAll(numbers), ([markup, id = '', kind = '']) => [id, { markup, kind }]),
  )
  let last = [...written.keys()].reduce((most, id) => Math.max(most, Number(id)), 0)
  let made = numbering
  /** The new lists, by those whose items they have, and how many of these stand above. */
  const own = new Map<string, { id: number; before: number }>()
  const above = new Set<string>()
  let page: string | undefined
  const restarts = (section: Section, { list, item, text, isTitle, copy }: Paragraph) => {
    const { before } = own.get(list) ?? {}
    if (copy && before === undefined) return true
    if (isTitle || section.above?.copy === undefined) return false
    const written = numberIn(typed.get(text) ?? text)
    return written === 1 || (written !== numberIn(item?.text) - (before ?? 0) && !goingOn.has(kindOf(section)))
  }
  const changes = paragraphs.flatMap((one): Change[] => {
    const { begins, list, item, tag, copy } = one
    if (copy && copy !== page) own.clear()
    page = copy
    const section = sections.get(one)
    const goesWithOld = section?.items.some(({ copy }) => copy === undefined)
    if (copy === undefined) above.add(list)
    if (copy === undefined || goesWithOld) own.delete(list)
    if (copy === undefined || goesWithOld || !item || item.isBullet) return []
    if (section && restarts(section, one)) {
      const { markup, kind } = written.get(list) ?? {}
      if (!markup || !kind) return []
      const anew = restart(item.level)
      // What stands below would go on from the new one.
      if (!above.has(list) && oldLists.includes(list))
        made = made.replace(markup, markup.replace('</w:num>', `${anew}</w:num>`))
      const end = made.lastIndexOf('</w:num>') + '</w:num>'.length
      made = made.slice(0, end) + writeList(++last, kind, anew) + made.slice(end)
      own.set(list, { id: last, before: numberIn(item.text) - 1 })
    }
    const { id } = own.get(list) ?? {}
    if (id === undefined) return []
    const settings = settingsAt(xml, xml.indexOf('>', tag) + 1, 'pPr')
    const numPr = wrap('w:numPr', el('w:ilvl', { 'w:val': item.level }), el('w:numId', { 'w:val': id }))
    // Those of a list that is named here would else count more than those of the style.
    const indents = begins.list === undefined && childOf(known.elementOf(begins.style), 'w:pPr', 'w:ind')?.attributes
    const properties: Properties = { numPr }
    if (indents && !settings.xml.includes('<w:ind ')) properties.ind = `<w:ind ${indents.trim()}/>`
    const shown = hasNewEnd(settings.xml) ? undefined : revisions
    return [{ ...settings, markup: withProperties('pPr', settings.xml, properties, shown) }]
  })
  return { xml: changed(xml, changes), numbering: made }
}

/** The last one in the first word: 2 in "[1.2] Rent". */
const numberIn = (text = '') => Number(/^\S*?(\d+)[^\s\d]*(?:\s|$)/.exec(text)?.[1])
