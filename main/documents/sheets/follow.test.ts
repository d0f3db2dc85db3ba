/*
 * Builds a small workbook in memory as zipped XML, changes the text that is read from it, and
 * checks the raw XML that comes back. Each case makes a plain string replacement on that text,
 * hands the result to rewrite, and looks into one part of the new archive. The fixture is shared
 * and stays as it is, since every case opens it anew. Its sheets, table, defined name, link,
 * validation and pivot source refer to each other, so one edit has to show up in parts that the
 * text never mentions. A last test checks usualXml alone.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { xlsxText } from '../../../renderer/documents/sheets/xlsx'
import { WorkbookText } from './edit-workbook'
import { usualXml } from './workbook-file'

/**
 * Ids come from the position, r0 first, so the order of the arguments must match the r:id values
 * in the workbook: r0 is a.xml and r1 is b.xml.
 */
const links = (...kinds: [kind: string, target: string][]) =>
  `<Relationships>${kinds.map(([kind, target], i) => `<Relationship Id="r${i}" Type="x/${kind}" Target="${target}"/>`).join('')}</Relationships>`
/**
 * The string stands within the cell itself, so the fixture needs no part for shared strings. The
 * text is not escaped here.
 */
const text = (place: string, text: string) => `<c r="${place}" t="inlineStr"><is><t>${text}</t></is></c>`

/** A table as Excel has them, with all that may speak of it or of the cells below it. */
const book = zipSync(
  Object.fromEntries(
    Object.entries({
      '[Content_Types].xml':
        '<n:Types xmlns:n="http://schemas.openxmlformats.org/package/2006/content-types"><n:Override PartName="/xl/workbook.xml" ContentType="book"/></n:Types>',
      '_rels/.rels': links(['officeDocument', 'xl/workbook.xml']),
      'xl/workbook.xml':
        '<workbook><sheets><sheet name="List" r:id="r0"/><sheet name="Sum" r:id="r1"/></sheets><externalReferences><externalReference r:id="r9"/></externalReferences><definedNames><definedName name="Net">SUM(T[Net \'[£\']])</definedName></definedNames></workbook>',
      'xl/_rels/workbook.xml.rels': links(['worksheet', 'a.xml'], ['worksheet', 'b.xml']),
      'xl/a.xml': `<worksheet><sheetData><row r="1">${text('A1', 'Name')}${text('B1', 'Net [£]')}</row>
        <row r="2">${text('A2', 'Ann')}<c r="B2"><v>5</v></c></row><!-- <row> --><row r='3'><c r='A3' t='inlineStr'><is><t><![CDATA[Bob]]></t></is></c><c r='B3'><v>7</v></c></row>
        <row r="6"><c r="A6"><f>SUM(T[Net '[£']])*B6</f><v>24</v></c><c r="B6"><v>2</v></c></row>
        <row r="7"><c r="A7"><f t="shared" si="0" ref="A7:A8">[1]X!A1+B7</f><v>1</v></c></row><row r="8"><c r="A8"><f t="shared" si="0"/><v>2</v></c><c r="B8"><f>Net</f><v>12</v></c></row>
      </sheetData><mergeCells><mergeCell ref="D1:E1"/></mergeCells><dataValidations><dataValidation type="list" sqref="D1:D9"><formula1>F1:F3</formula1></dataValidation></dataValidations><hyperlinks><hyperlink ref="F1" location="List!A6"/></hyperlinks><tableParts/></worksheet>`,
      'xl/_rels/a.xml.rels': links(['table', 't.xml']),
      'xl/t.xml':
        '<x:table xmlns:x="x" displayName="T" ref="A1:B3"><x:autoFilter ref="A1:B3"/><x:tableColumns><x:tableColumn id="1" name="Name"/><x:tableColumn id="2" name="Net [£]"/></x:tableColumns></x:table>',
      'xl/b.xml': `<worksheet><sheetData><row r="1"><c r="A1"><f>SUM(List:Sum!B6)</f><v>2</v></c></row>${[2, 3, 4].map(row => `<row r="${row}"><c r="A${row}"><f>List!B${row}</f><v>${row}</v></c></row>`).join('')}</sheetData></worksheet>`,
      'xl/pivotCache/pivotCacheDefinition1.xml':
        '<pivotCacheDefinition id="r1"><worksheetSource ref="A1:B3" sheet="List"/></pivotCacheDefinition>',
    }).map(([name, text]) => [name, strToU8(text)]),
  ),
)

// A new row above Bob shows most of it at once. The sum grows from 5 + 7 to 5 + 1 + 7, so times 2
// the result goes from 24 to 26, and B6 becomes B7. The shared formula is spelled out in each
// cell, where B7 moves on to B8 but [1]X!A1 stays, as it points into another workbook. Among the
// other cases, a list laid over D1:D4 leaves D5:D9 to the older one, whose relative source F1:F3
// moves by the same four rows to F5:F7.
test.each<[what: string, change: (text: string) => string, part: string, found: (string | RegExp)[]]>([
  [
    'a new row',
    text => text.replace('Bob', 'Cem\t1\nBob'),
    'a',
    ['SUM(T[Net &apos;[£&apos;]])*B7</f><v>26', '"A8"><f>[1]X!A1+B8', '"A9"><f>[1]X!A2+B9', 'location="List!A7"'],
  ],
  [
    'what is written in another way',
    text => text.replace('Bob', 'Bo'),
    'a',
    ['<row r="3"><c r="A3" t="inlineStr"><is><t xml:space="preserve">Bo</t></is></c><c r="B3"><v>7<'],
  ],
  ['its table', text => text.replace('Bob', 'Cem\t1\nBob'), 't', ['displayName="T" ref="A1:B4"']],
  [
    'a new column of its table',
    text => text.replace('Name\t', 'Name\tTel\t').replace('Ann\t', 'Ann\t138\t').replace('Bob\t', 'Bob\t139\t'),
    't',
    ['ref="A1:C3"', /count="3"><tableColumn id="1" name="Name"\/><tableColumn id="3" name="Tel"\/><tableColumn id="2"/],
  ],
  ['a new title', text => text.replace('Net [£]', "Ann's"), 't', [' name="Ann&apos;s"']],
  ['its formulas', text => text.replace('Net [£]', "Ann's"), 'a', ['SUM(T[Ann&apos;&apos;s])*B6</f><v>24']],
  ['a title that is a number', text => text.replace('Name', '2027'), 'a', [/"A1" t="inlineStr"><is><t[^>]*>2027/]],
  [
    'a new name of the sheet',
    text => text.replace('List ---', "It's ---"),
    'b',
    ['SUM(&apos;It&apos;&apos;s:Sum&apos;!B6)'],
  ],
  [
    'a row among copies of another sheet',
    text => text.replace('\n3\n', '\n9\n3\n'),
    'b',
    ['"A4"><f>List!B3<', '"A5"><f>List!B4<'],
  ],
  [
    'the kinds of all parts',
    text => text.replace('Bob', 'Bo'),
    '[Content_Types].xml',
    ['"/xl/workbook.xml" ContentType="book"'],
  ],
  ['its links', text => text.replace('List ---', 'New ---'), 'a', ['location="&apos;New&apos;!A6"']],
  [
    'its pivot tables',
    text => text.replace('List ---', 'New ---'),
    'pivotCache/pivotCacheDefinition1',
    ['sheet="New"'],
  ],
  [
    'what its pivot tables show',
    text => text.replace('Bob\t7', 'Bob\t8'),
    'pivotCache/pivotCacheDefinition1',
    ['<pivotCacheDefinition refreshOnLoad="1" id="r1">'],
  ],
  [
    'a new last row',
    text => text.replace('Bob\t7', 'Bob\t7\nCem\t1'),
    'pivotCache/pivotCacheDefinition1',
    ['<worksheetSource ref="A1:B4"'],
  ],
  ['a name for its sum', text => text.replace('Bob\t7', 'Bob\t8'), 'a', ['<f>Net</f><v>13<']],
  [
    'merged cells that meet others',
    text => text.replace('List ---', 'List ---\nE1:F2 {merge}'),
    'a',
    ['<mergeCells><mergeCell ref="E1:F2"/></mergeCells>'],
  ],
  [
    'a list over another one',
    text => text.replace('List ---', 'List ---\nD1:D4 {list: x, y}'),
    'a',
    ['sqref="D5:D9"><formula1>F5:F7<', 'sqref="D1:D4"><formula1>&quot;x,y'],
  ],
  [
    'a filter over a table',
    text => text.replace('List ---', 'List ---\nA1 {bold}\nsheet {filter}'),
    'a',
    [/^(?!.*<autoFilter)/s],
  ],
  [
    'the notes around its table',
    text => text.replace('Name\t', 'Title\tof\nName\t').replace('List ---', 'List ---\nsheet {sort: A}'),
    'a',
    [/Title.*Name.*Ann.*Bob.*"A7"><f>SUM/s],
  ],
  ['the order of the workbook', text => text.replace('Ann', 'Eve'), 'workbook', ['</definedNames><calcPr']],
])('%s is followed by all that speaks of it', async (_, change, part, found) => {
  // The changes are made on this very text, and replace takes only the first place that fits, so a
  // case must name something that comes first where it means it.
  const old = xlsxText(book)
  // Should open answer null, the bytes end up as an empty array, which unzipSync refuses, so the
  // case fails there.
  const changed = await (await WorkbookText.open(Buffer.from(book), old))?.rewrite(change(old))
  const files = unzipSync((await changed?.bytes()) ?? new Uint8Array())
  // Cases give the short name of a part: "a" becomes xl/a.xml, while a name that begins with a
  // bracket lies at the root and is taken as it is.
  const xml = strFromU8(files[part.startsWith('[') ? part : `xl/${part}.xml`] ?? new Uint8Array())
  // Strings are escaped to be matched literally, as they are full of brackets and dots. Regular
  // expressions serve where an order, or the absence of something, is to be shown.
  for (const one of found)
    expect(xml).toMatch(one instanceof RegExp ? one : new RegExp(one.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')))
})

// The fixture's table has a prefix on its root, and the cases above expect its columns without
// one. Here the prefix is declared further inside and belongs to another namespace, so the text
// must come back unchanged.
test('what a later Excel adds to a table keeps its namespace', () => {
  const table = '<?xml version="1.0"?><table xmlns="a"><ext xmlns:x14="b"><x14:table altText="Costs"/></ext></table>'
  expect(usualXml(table)).toBe(table)
})
