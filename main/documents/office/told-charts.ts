/*
 * Turns the charts on the slides of a presentation into one line of text. From the package's root
 * link it finds the main part, then takes the slides in order and reads each chart part that they
 * link to. Within a series, names and values are two maps that meet by place. A file that can't be
 * opened, or has no main part, gives empty text, just like one without charts.
 */
import { ellipsize } from '../../../shared/basics/values'
import { allInside, attributeOf, childOf, parseXml, textInside, type XmlElement } from '../../../shared/office/xml'
import { OfficePackage } from '../../shell/disk/office-package'
import { slideParts } from './edit/edit-slides'

/**
 * The first limits how many charts are told, the second the title and rows of a single chart,
 * without its slide number.
 */
const [mostTold, longest] = [20, 300]

/** What the text of a PowerPoint file leaves out: `slide 2 "Staff" (Teachers: 2025 73, 2026 76)`. */
export async function toldCharts(bytes: Uint8Array): Promise<string> {
  const file = await OfficePackage.open(Buffer.from(bytes)).catch(() => null)
  const main = (await file?.linksOf(''))?.find(({ kind }) => kind === 'officeDocument')?.part
  if (!file || !main) return ''
  const told: string[] = []
  for (const [i, slide] of [...(await slideParts(file, main))].entries()) {
    const charts = (await file.linksOf(slide)).filter(({ kind }) => kind.startsWith('chart'))
    for (const { part } of charts) told.push(`slide ${i + 1}${ellipsize(shownBy(await file.text(part)), longest)}`)
  }
  const more = told.length > mostTold ? `; and ${told.length - mostTold} more` : ''
  return told.length > 0 ? `Charts, which edit_file can't change: ${told.slice(0, mostTold).join('; ')}${more}` : ''
}

function shownBy(xml: string): string {
  const chart = childOf(parseXml(xml), 'c:chartSpace', 'c:chart')
  const title = allInside(childOf(chart, 'c:title'), 'a:t').map(textInside).join('')
  const rows = allInside(chart, 'c:ser').map(row => {
    // Scatter charts have no categories, so their x and y values stand in.
    const names = valuesIn(childOf(row, 'c:cat') ?? childOf(row, 'c:xVal'))
    const values = valuesIn(childOf(row, 'c:val') ?? childOf(row, 'c:yVal'))
    // A value whose place has no name is told alone.
    const points = [...values].map(([place, value]) => [names.get(place), value].filter(Boolean).join(' '))
    return [...valuesIn(childOf(row, 'c:tx')).values(), points.join(', ')].join(': ')
  })
  return `${title && ` "${title}"`}${rows.length > 0 ? ` (${rows.join('; ')})` : ''}`
}

/** By their places. Of names in several levels, the first are the innermost. */
function valuesIn(element: XmlElement | undefined): Map<string, string> {
  const values = new Map<string, string>()
  for (const point of allInside(element, 'c:pt')) {
    const place = attributeOf(point.attributes, 'idx') ?? ''
    if (!values.has(place)) values.set(place, textInside(point).trim())
  }
  return values
}
