import type { Paragraph, WrittenPage } from '../../in-page/records'
import { paragraphsIn } from './word-looks'

/** Of a target of links within a document. */
export const bookmarkOf = (target: number | string) => `_Ref${target}`

/** Of a print: how many there are, and on which the targets of links stand. */
export interface Pages {
  count: number
  targets: ReadonlyMap<string, number>
}

/** Word brings them up to date, but shows the file as it is first. */
export function writePageNumbers(page: WrittenPage, { count, targets }: Pages): void {
  const edges = paragraphsIn(page.edges.flatMap(({ blocks }) => blocks))
  for (const run of edges.flatMap(({ runs }) => runs)) if (run.field === 'NUMPAGES') run.text = `${count}`
  writeContents(page, targets)
}

/** Lines that lead to titles become a list of contents. */
function writeContents(page: WrittenPage, pages: Pages['targets']): void {
  const paragraphs = paragraphsIn(page.blocks)
  const titles = new Map<string, number>(
    paragraphs.flatMap(one => (one.targets ?? []).map(target => [`#${target}`, one.heading] as const)),
  )
  const levelOf = ({ runs }: Paragraph) => {
    const [link = '', ...others] = new Set(runs.flatMap(run => (run.text.trim() ? (run.link ?? '') : [])))
    return others.length === 0 ? (titles.get(link) ?? 0) : 0
  }
  const first = paragraphs.findIndex((one, i) => levelOf(one) > 0 && levelOf(paragraphs[i + 1] ?? one) > 0)
  const end = paragraphs.findIndex((one, i) => i > first && levelOf(one) === 0)
  const entries = first < 0 ? [] : paragraphs.slice(first, end < 0 ? undefined : end)
  if (entries.length < 2) return
  const levels = entries.map(levelOf)
  const width = page.size.width - page.margins.left - page.margins.right
  entries.forEach((entry, i) => {
    const last = entry.runs.at(-1)
    const target = last?.link?.slice(1) ?? ''
    const number = pages.get(page.targets[Number(target)] ?? '')
    if (!last || !number || entry.tabs) return
    Object.assign(entry, { tabs: { right: width }, dotted: true, align: 'left' })
    entry.runs.push({ ...last, text: '\t' }, { ...last, text: `${number}`, field: `PAGEREF ${bookmarkOf(target)} \\h` })
    if (i === 0) entry.opens = `TOC \\o "${Math.min(...levels)}-${Math.max(...levels)}" \\h \\z \\u`
    if (i === entries.length - 1) entry.closes = true
  })
  const above = paragraphs[first - 1]
  if (above) above.heading = 0 // else it would be in the list itself
}
