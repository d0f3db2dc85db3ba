/*
 * Runs edits on a small hand-made Excel file through the edit_file tool, then reads the file back
 * as text and as raw XML. The first test chains its edits on one workspace, so each old_string has
 * to fit what the edits before it left behind. The other two put parts of their own in place of
 * some of the fixture's, and try a long chain of formulas and a file full of unclosed tags.
 */
import { readFileSync } from 'node:fs'
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { xlsxText } from '../../../renderer/documents/sheets'
import { Workspace } from '../workspace.fixture'

/**
 * Ids count from 0 over the whole list, whatever the kind. In the workbook's links the shared
 * strings take r2, which is why the sheet People asks for r3.
 */
const links = (...kinds: [kind: string, target: string][]) =>
  `<Relationships>${kinds.map(([kind, target], i) => `<Relationship Id="r${i}" Type="x/${kind}" Target="${target}"/>`).join('')}</Relationships>`

/** Electric and gas by month, with sums at the right and below. The second sheet has a cell of two lines. */
const workbook = zipSync(
  Object.fromEntries(
    Object.entries({
      '[Content_Types].xml': '<Types/>',
      '_rels/.rels': links(['officeDocument', 'xl/workbook.xml']),
      'xl/workbook.xml':
        '<workbook><sheets><sheet name="Bills" r:id="r0"/><sheet name="Notes" r:id="r1"/><sheet name="People" r:id="r3"/></sheets></workbook>',
      'xl/_rels/workbook.xml.rels': links(
        ['worksheet', 'a.xml'],
        ['worksheet', 'b.xml'],
        ['sharedStrings', 's.xml'],
        ['worksheet', 'c.xml'],
      ),
      'xl/s.xml': '<sst><si><t>Oct</t></si><si><r><t>Two</t></r><r><t>\nlines</t></r></si></sst>',
      'xl/a.xml': `<worksheet><cols/><sheetData>
        <row r="2" ht="20"><c r="A2" s="3" t="s"><v>0</v></c><c r="B2" s="4"><v>70</v></c><c r="C2" s="4"><v>5</v></c><c r="D2" s="5"><f t="shared" ref="D2:D3" si="0">SUM(B2:C2)</f><v>75</v></c></row>
        <row r="3"><c r="A3" t="inlineStr"><is><t>Nov</t></is></c><c r="B3" s="4"/><c r="D3" s="5"><f t="shared" si="0"/><v>0</v></c></row>
        <row r="5"><c r="A5" t="inlineStr"><is><t>All</t></is></c><c r="D5"><f>SUM(D2:D3)*2</f><v>150</v></c></row>
      </sheetData><mergeCells/></worksheet>`,
      'xl/c.xml': `<worksheet><sheetData>${['138', '138', '139'].map((phone, i) => `<row r="${i + 1}"><c r="A${i + 1}"><v>${phone}</v></c><c r="B${i + 1}" t="inlineStr"><is><t>${phone}</t></is></c></row>`).join('')}</sheetData></worksheet>`,
      'xl/b.xml':
        '<worksheet><sheetData><row r="1"><c r="A1" t="s"><v>1</v></c><c r="B1"><v>1</v></c><c r="D1"><f>Bills!D5*2</f><v>300</v></c></row></sheetData></worksheet>',
    }).map(([name, text]) => [name, strToU8(text)]),
  ),
)

test("the user's own Excel file gets new cells and rows, and all else in it stays", async () => {
  const space = new Workspace({ 'bills.xlsx': workbook })
  space.context.extract = async path => xlsxText(readFileSync(path))
  const edit = (old_string: string, new_string: string) =>
    space.run('edit_file', { path: 'bills.xlsx', old_string, new_string })
  const text = () => xlsxText(readFileSync(space.path('bills.xlsx')))
  // B3 becomes 80.5 and C3 70/7 = 10, so the shared formula in D3 gives 90.5 and D5 gives (75 +
  // 90.5) * 2 = 331. The 0 for D3 is the old result unchanged, so its formula stays. Notes follows
  // with 331 * 2 = 662, which the third edit looks for.
  expect((await edit('Nov\t\t\t0', 'Nov\t£80.50\t=B2/7\t0')).meta).toMatchObject({ added: 1, removed: 1 })
  expect((await edit('lines\t1', 'rows & more\t2')).ok).toBe(true)
  expect((await edit('more\t2\t\t662', 'more\t2\t\t662\nNew\t=B1+1')).ok).toBe(true)
  expect(text()).toBe(
    '--- 工作表：Bills ---\nOct\t70\t5\t75\nNov\t80.5\t10\t90.5\nAll\t\t\t331\n\n--- 工作表：Notes ---\nTwo\nrows & more\t2\t\t662\nNew\t3\n\n--- 工作表：People ---\n138\t138\n138\t138\n139\t139',
  )
  const sheet = strFromU8(unzipSync(readFileSync(space.path('bills.xlsx')))['xl/a.xml'] ?? new Uint8Array())
  expect(sheet).toMatch(/<cols\/>.*ht="20".*<c r="B3" s="4"><v>80.5<\/v>.*<mergeCells\/>/s)
  // One of two like rows goes: 139 moves up into row 2, and row 3 keeps its cells, emptied. Column
  // B holds digits as text, so 139 stays a text there while A gets a number.
  expect((await edit('138\t138\n138\t138', '138\t138')).ok).toBe(true)
  const people = strFromU8(unzipSync(readFileSync(space.path('bills.xlsx')))['xl/c.xml'] ?? new Uint8Array())
  expect(people).toMatch(/"A2"><v>139<.*"B2" t="inlineStr"><is><t[^>]*>139<.*"A3"><\/c><c r="B3"><\/c>/s)
  // Refused are a row put in above others in a sheet with formulas, a number typed over a
  // formula's result, and a row taken out of that sheet.
  const refused = [await edit('Nov\t', 'Mid\t1\nNov\t'), await edit('90.5', '91'), await edit('Oct\t70\t5\t75\n', '')]
  expect(refused.map(({ ok }) => ok)).toEqual([false, false, false])
})

test('a balance of many rows is soon worked out again', async () => {
  const rows = Array.from(
    { length: 2000 },
    (_, i) => `<row><c><v>1</v></c><c><f>A${i + 1}${i ? `+B${i}` : ''}</f><v>${i + 1}</v></c></row>`,
  )
  // Neither rows nor cells carry a reference, so their places come from counting.
  const sheet = { 'xl/a.xml': strToU8(`<sheetData>${rows.join('')}</sheetData>`) }
  const space = new Workspace({ 'a.xlsx': zipSync({ ...unzipSync(workbook), ...sheet }) })
  space.context.extract = async path => xlsxText(readFileSync(path))
  // A1 goes up by 4. Each B adds the one above it, so the last goes from 2000 to 2004 after a
  // chain through 2000 formulas.
  await space.run('edit_file', { path: 'a.xlsx', old_string: '1\t1\n', new_string: '5\t1\n' })
  expect(xlsxText(readFileSync(space.path('a.xlsx')))).toContain('1\t2004\n')
})

test('an Excel file that was made to stop the program is done with soon', async () => {
  const parts = Object.entries({
    'xl/s.xml': '<si>'.repeat(300_000),
    'xl/a.xml': `<sheetData><row><c><v>70</v></c><c><f>SUM(A1:XFD1048576)</f></c></row>${'<row><c>'.repeat(100_000)}</sheetData>`,
  }).map(([name, text]) => [name, strToU8(text)])
  const space = new Workspace({ 'a.xlsx': zipSync({ ...unzipSync(workbook), ...Object.fromEntries(parts) }) })
  // A fixed text keeps xlsxText out of it: what is tried here is how the edit itself gets through
  // the parts.
  space.context.extract = async () =>
    '--- 工作表：Bills ---\n70\n\n--- 工作表：Notes ---\n\n\n--- 工作表：People ---\n138'
  expect((await space.run('edit_file', { path: 'a.xlsx', old_string: '70', new_string: '80' })).ok).toBe(true)
})
