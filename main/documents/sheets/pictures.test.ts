import { expect, test } from 'vitest'
import { xlsxText } from '../../../renderer/documents/sheets/xlsx'
import { relationship } from '../../shell/disk/office-package'
import { WorkbookText } from './edit-workbook'
import { writeWorkbook } from './write-workbook'

/** `end`: the row and how far in it, or the height. */
const anchor = (name: string, row: number, end: [row: number, offset: number] | number, inner = '<xdr:pic/>') => {
  const place = (row: number, offset: number) =>
    `<xdr:col>2</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>${offset}</xdr:rowOff>`
  const kind = typeof end === 'number' ? 'xdr:oneCellAnchor' : 'xdr:twoCellAnchor'
  const size = typeof end === 'number' ? `<xdr:ext cx="9" cy="${end}"/>` : `<xdr:to>${place(...end)}</xdr:to>`
  return `<${kind}><xdr:from>${place(row, 9000)}</xdr:from>${size}<xdr:cNvPr name="${name}"/>${inner}</${kind}>`
}

test('pictures go where their rows go, and what stands beside several rows stays', async () => {
  const { file } = await writeWorkbook('Name\tPrice\nAnn\t1\nBob\t3\nCy\t2\nDee\t4')
  const [sheet, drawing] = ['xl/worksheets/sheet1.xml', 'xl/drawings/drawing1.xml']
  const anchors = [
    anchor('Ann', 1, 150_000),
    anchor('Bob', 2, [3, 20_000]), // a little too high
    anchor('Cy', 3, [3, 900_000], '<xdr:sp/>'), // its row has become lower since
    anchor('Dee', 4, [4, 150_000]),
    anchor('Tall', 1, [4, 9000]),
    anchor('Large', 2, 600_000),
    anchor('Chart', 1, [1, 90_000], '<c:chart r:id="r1"/>'),
  ]
  file.putXml(drawing, `<xdr:wsDr>${anchors.join('')}</xdr:wsDr>`, 'drawing+xml')
  file.setRelationships(sheet, [relationship('r1', 'drawing', sheet, drawing)])
  const bytes = Buffer.from(await file.bytes())
  const text = xlsxText(bytes)
  for (const [next, rows] of [
    [text.replace(' ---\n', ' ---\nsheet {sort: B desc}\n'), 'Ann4 Bob2 Cy3 Dee1 Tall1 Large2 Chart1'],
    [text.replace('Ann\t1\nBob\t3', 'Bob\t3\nAnn\t1'), 'Ann2 Bob1 Cy3 Dee4 Tall1 Large2 Chart1'],
    [text.replace('Bob\t3\n', ''), 'Ann1 Cy2 Dee3 Tall1 Large2 Chart1'],
    [text.replace('Bob', 'New\t5\nBob'), 'Ann1 Bob3 Cy4 Dee5 Tall1 Large3 Chart1'],
  ]) {
    const book = await WorkbookText.open(bytes, text)
    const xml = await (await book?.rewrite(next ?? ''))?.text(drawing)
    const found = [...(xml ?? '').matchAll(/<xdr:row>(\d+)<.*?name="(\w+)"/g)].map(([, row, name]) => `${name}${row}`)
    expect(found.join(' ')).toBe(rows)
  }
})
