import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { strToU8, zipSync } from 'fflate'
import { expect, test, vi } from 'vitest'
import { csvRows } from '../../shared/formats/separated-values'
import { oldDocument, oldShow, outlookItem } from '../../tests/documents/compound-file'
import {
  archive,
  endlessWorkbook,
  oddDeck,
  oddDocument,
  oddWorkbook,
  repeated,
  sharedCell,
} from '../../tests/documents/office-files'
import { fakeBridge } from '../../tests/fake-bridge'
import { escaped, pdfOf, pdfOfDrawings } from '../../tests/services/pdf'
import { processFile } from '../state/process-file'
import { getStoreState } from '../state/renderer-store'
import { withWholeCharacters } from './pdf'
import { readDocument } from './read-document'
import { xlsxSheets } from './sheets/xlsx'
import { docxToHtml } from './word/html'
import { numberText } from './word/lists'
import { openZip } from './zip'

// Outside a browser the PDF reader comes in another build, and finds its files on the disk.
const pdfFolder = join(import.meta.dirname, '../../node_modules/pdfjs-dist')
vi.mock('pdfjs-dist', () => import('pdfjs-dist/legacy/build/pdf.mjs'))
vi.mock('pdfjs-dist/build/pdf.worker.min.mjs?url', () => ({ default: `${pdfFolder}/legacy/build/pdf.worker.mjs` }))

const extractText = async (name: string, bytes: Uint8Array) => (await readDocument(name, bytes)).text

const documents = join(import.meta.dirname, '../../tests/documents')
const read = (name: string) => {
  const isPacked = /\.(?:ppt|msg)$/.test(name)
  const bytes = readFileSync(join(documents, isPacked ? `${name}.gz` : name))
  return new Uint8Array(isPacked ? gunzipSync(bytes) : bytes)
}

const reportText =
  '季度报告 Quarterly report\n收入 增长 12 < 15 %.\n[1.] 第一点 First\n[2.] 第二点 Second\n合并 merged\n高 tall\nb\n\nc\n[图片]'
const budgetText = '--- 工作表：预算 ---\n项目 Item\t价格\nA & B\t1.5\n\t3\n\n--- 工作表：Second ---\n\t只有 B1'
const talkText =
  '--- 幻灯片 1 ---\n标题 Title 1\n内容 Point 1\n--- 备注 ---\n备注 1\n\n--- 幻灯片 2 ---\n标题 Title 2\n内容 Point 2\n--- 备注 ---\n备注 2'
/** The second attachment is a mail with one of its own. */
const letterText = [
  'From: Ann Lee <ann@example.com>\nTo: Bo <bo@example.com>\nDate: Tue, 01 Dec 2026 10:00:00 GMT\nSubject: 发票 März',
  'Hallo,\r\nsiehe unten.',
  '附件（路径是这封邮件的路径加上文件名，比如 letter.msg/Sorten.csv）：',
  '--- Sorten.csv (19 B) ---\nSorte,Menge\nBrie,2',
  '--- Re Käse.eml (148 B) ---\nFrom: Zoë <zoe@example.com>\nDate: Mon, 28 Dec 2026 02:29:56 GMT\nSubject: Re: Käse\n\nGerne!',
  '--- Preise.csv (8 B) ---\nKäse,3',
].join('\n\n')

test.each([
  ['report.docx', reportText],
  ['report.doc', reportText.replace('高 tall\nb\n\nc', '高 tall\tb\n\tc').replace(/\[\d\.] /g, '')],
  ['budget.xlsx', budgetText],
  ['budget.xls', budgetText],
  ['talk.pptx', talkText],
  ['talk.ppt', talkText.replace(/\n--- 备注 ---\n备注 \d/g, '')],
  ['letter.msg', letterText],
  ['report.pdf', expect.stringMatching(/^--- 第 1 页 ---\n季度报告 Quarterly report\n收入 增长 12 < 15 %\.\n/)],
])('all that stands in %s is read', async (name, text) => {
  expect(await extractText(name, read(name))).toEqual(text)
})

test.each([
  [
    'odd.xlsx',
    oddWorkbook('Shared', `<x:row>${sharedCell}<x:c r="C1"><x:v>7</x:v></x:c></x:row>`),
    '--- 工作表：First ---\nShared\t\t7\n\n--- 工作表：Last ---\n\tEnd',
  ],
  [
    'bare.xlsx',
    archive({
      'xl/workbook.xml': '<workbook><sheet name="Only"/></workbook>',
      'xl\\worksheets\\Sheet1.xml': '<row><c><v>1</v></c></row>',
    }),
    '--- 工作表：Only ---\n1',
  ],
  ['odd.docx', oddDocument('Words'), 'Head\nWords'],
  ['odd.pptx', oddDeck(), '--- 幻灯片 1 ---\nOpening\n--- 备注 ---\n\n--- 幻灯片 2 ---\nClosing\n--- 备注 ---'],
])('%s is read, whatever its files and prefixes are called', async (name, bytes, text) => {
  expect(await extractText(name, bytes)).toBe(text)
})

test('old names may stand for other kinds of files, and old files may be broken', async () => {
  expect(await extractText('a.xls', read('budget.xlsx'))).toBe(budgetText)
  expect(await extractText('a.et', read('budget.xls'))).toBe(budgetText)
  expect(await extractText('a.doc', read('report.docx'))).toBe(reportText)
  expect(await extractText('a.doc', strToU8('{\\rtf1 Dear {\\b Ada}}'))).toBe('Dear Ada')
  expect(await extractText('a.doc', strToU8('<p>Dear Ada'))).toBe('<p>Dear Ada')
  for (const name of ['report.doc', 'budget.xls', 'talk.ppt']) {
    const circle = read(name)
    circle.fill(0, 512, 1024) // every part of the file is followed by the first
    for (const bytes of [circle, read(name).subarray(0, 2000)]) {
      await expect(extractText(name, bytes)).rejects.toThrow('文件已损坏')
    }
  }
  await expect(extractText('a.msg', strToU8('no mail'))).rejects.toThrow('文件已损坏')
})

test('old files that were made to stop their reader are done with soon', async () => {
  expect(await extractText('a.doc', oldDocument(`Dear${' '.repeat(400_000)}Ada`))).toMatch(/^Dear +Ada$/)
  expect(await extractText('a.ppt', oldShow('Title', 1))).toContain('Title')
  await expect(extractText('a.ppt', oldShow('T\r'.repeat(200_000), 20_000))).rejects.toThrow('文字太多')
  const smallSectors = new Uint8Array(50_000_000) // of one byte, in a circle
  smallSectors.set(oldDocument('').subarray(0, 512))
  smallSectors.fill(0, 30, 32).fill(0, 48, 52).fill(1, 76, 512)
  smallSectors.fill(0, 512)
  await expect(extractText('a.doc', smallSectors)).rejects.toThrow('Word')
})

test.each([
  [
    'IPM.Appointment',
    0x62002,
    { '8208': 'Hafen', '820d': new Date(2026, 6, 3, 15), '820e': new Date(2026, 6, 3, 16, 30) },
    /^Starts: 2026-07-03 Friday 15:00, UTC\S+\nEnds: 2026-07-03 Friday 16:30, UTC\S+\nPlace: Hafen$/,
  ],
  [
    'IPM.Schedule.Meeting.Request', // for two days in Berlin
    0x62002,
    { '8215': true, '820d': new Date('2026-07-03T22:00Z'), '820e': new Date('2026-07-05T22:00Z') },
    /^Starts: 2026-07-04, all day\nEnds: 2026-07-05$/,
  ],
  [
    'IPM.Contact',
    0x62004,
    {
      '3001': 'Ann',
      '3a1c': '0171 5',
      '3a42': new Date('1960-02-29T11:59Z'),
      '8083': '/o=A',
      '8084': 'ann@example.com',
    },
    /^Contact: Ann\nMobile: 0171 5\nMail: ann@example.com\nBirthday: 1960-02-29$/,
  ],
  [
    'IPM.Task',
    0x62003,
    { '8104': new Date('4501-01-01'), '8105': new Date('2026-03-10'), '1000': 'Jump' },
    /^Due: 2026-03-10\n\nJump$/,
  ],
])('what Outlook saves of %s is read', async (kind, set, facts, text) => {
  expect(await extractText('a.msg', outlookItem(kind, set, facts))).toMatch(text)
})

test('formulas are read, too', async () => {
  const part = (name: string, content: string) => `<m:${name}>${content}</m:${name}>`
  const of = (text: string) => part('r', part('t', text))
  const square = part('sSup', part('e', of('x')) + part('sup', of('2')))
  const half = part('f', part('num', of('1')) + part('den', of('2')))
  const sum = part('nary', `<m:naryPr><m:chr m:val="∑"/></m:naryPr>${part('sub', of('i'))}${part('e', of('i'))}`)
  const area = part('nary', `<m:naryPr/>${part('e', part('d', part('e', of('x'))))}`)
  const formula = `${half + square}<w:r><w:t> and </w:t></w:r>${sum}${area}`
  const bytes = archive({ 'word/document.xml': `<w:document><w:p>${part('oMath', formula)}</w:p></w:document>` })
  expect(await extractText('a.docx', bytes)).toBe(String.raw`\frac{1}{2}{x}^{2} and ∑_{i}{i}∫{({x})}`)
})

test('an electronic invoice from China is read as it stands on the page, with its form', async () => {
  const text = (place: string, words: string) =>
    `<ofd:TextObject Boundary="${place} 50 6"><ofd:TextCode X="0" Y="4">${words}</ofd:TextCode></ofd:TextObject>`
  const bytes = archive({
    'OFD.xml': '<ofd:OFD/>',
    'Doc_0/Document.xml':
      '<ofd:Document><ofd:TemplatePage ID="7" BaseLoc="Tpls/Form.xml"/><ofd:Page ID="1" BaseLoc="/Doc_0/Pages/One.xml"/></ofd:Document>',
    'Doc_0/Tpls/Form.xml': `<ofd:Page>${text('10 60', '价税合计')}${text('10 20', '电子发票')}</ofd:Page>`,
    'Doc_0/Pages/One.xml': `<ofd:Page><ofd:Template TemplateID="7"/>${text('60 60.4', '¥486.00')}</ofd:Page>`,
  })
  expect(await extractText('a.ofd', bytes)).toBe('电子发票\n价税合计\t¥486.00')
})

test('of an archive, all names are told, and what the files say', async () => {
  const inner = zipSync({ 'b.txt': strToU8('deep') })
  const photo = new Uint8Array(5)
  const bytes = zipSync({ 'beach.jpg': photo, 'old/a.csv': strToU8('x,1'), 'c.zip': inner, '__MACOSX/c': photo })
  expect(await extractText('all.zip', bytes)).toBe(
    [
      '压缩包里的文件（路径是压缩包的路径加上文件名，比如 all.zip/beach.jpg）：',
      '--- beach.jpg (5 B) ---',
      '--- old/a.csv (3 B) ---\nx,1',
      `--- c.zip (${inner.length} B) ---\n--- c.zip/b.txt (4 B) ---\ndeep`,
    ].join('\n\n'),
  )
})

test('a book is read chapter by chapter, and a document that has lost its ending by what it holds', async () => {
  const book = archive({
    'OEBPS/b.xhtml': '<p>The end</p>',
    'Text/a 1%.xhtml': '<head><title/><script src="a.js"/></head><h1>One</h1><p>It began.</p>',
    'OEBPS/book.opf':
      '<package><item id="b" href="b.xhtml"/><item id="a" href="../Text/a 1%.xhtml"/><itemref idref="a"/><itemref idref="a"/><itemref idref="b"/></package>',
  })
  expect(await extractText('a.epub', book)).toBe('One\nIt began.\n\nThe end')
  const bought = archive({
    'a.opf': '<package><item id="a" href="a.xhtml"/><itemref idref="a"/></package>',
    'a.xhtml': 'q9!x',
    'META-INF/encryption.xml': '<enc:CipherReference URI="a.xhtml"/>',
  })
  await expect(extractText('a.epub', bought)).rejects.toThrow('有密码保护')
  const manifest = '<manifest:file-entry><manifest:encryption-data/></manifest:file-entry>'
  const secret = archive({ 'META-INF/manifest.xml': manifest, 'content.xml': 'q9!x' })
  await expect(extractText('a.odt', secret)).rejects.toThrow('有密码保护')
  expect(await extractText('report.docx.download', read('report.docx'))).toBe(reportText)
  const locked = zipSync({ 'a.txt': strToU8('secret') })
  locked[6] = 1
  await expect(extractText('a.zip', locked)).rejects.toThrow('密码')
})

test('what is struck out or revised in a Word document is told to be', async () => {
  const run = (text: string, look = '') => `<w:r><w:rPr>${look}</w:rPr><w:t>${text}</w:t></w:r>`
  const old = run('12', '<w:strike/>') + run(' €', '<w:dstrike w:val="true"/>')
  const price = (more: string) =>
    `<w:document><w:p>${old + run(' 9 €', '<w:strike w:val="0"/>')}${more}</w:p></w:document>`
  const read = (more = '') => extractText('a.docx', archive({ 'word/document.xml': price(more) }))
  expect(await read()).toBe('~~12 €~~ 9 €')
  const revised = `<w:del w:id="1"><w:r><w:delText> net</w:delText></w:r></w:del><w:ins w:id="2">${run(' gross')}</w:ins>`
  expect(await read(revised)).toBe('[文档里有修订：这是接受全部修订后的文字]\n~~12 €~~ 9 € gross')
  const shown = docxToHtml(
    archive({ 'word/document.xml': `<w:document><w:body><w:p>${revised}</w:p></w:body></w:document>` }),
  )
  expect(shown).toBe('<p><del> net</del><ins> gross</ins></p>')
})

test('the preview of a Word document has its spacing, and the faces that its words name', () => {
  const look = '<w:pPr><w:spacing w:line="480" w:lineRule="auto"/><w:ind w:firstLineChars="200"/></w:pPr>'
  const face = '<w:rFonts w:ascii="Georgia"/>'
  const shown = docxToHtml(
    archive({
      'word/document.xml': `<w:document><w:body><w:p>${look}<w:r><w:rPr>${face}</w:rPr><w:t>a</w:t></w:r></w:p></w:body></w:document>`,
    }),
  )
  expect(shown).toMatch(
    /^<p style="line-height:2.40;text-indent:2em"><span style="font-family:'Georgia',[^";]*">a<\/span><\/p>$/,
  )
})

test('the preview of a Word document has the faces and first lines of its styles', () => {
  const style = (id: string, face: string, indent: string) =>
    `<w:style w:styleId="${id}"><w:name w:val="${id}"/><w:pPr><w:ind w:firstLineChars="${indent}"/></w:pPr><w:rPr><w:rFonts w:eastAsia="${face}"/></w:rPr></w:style>`
  const text = (settings: string, words: string) =>
    `<w:p><w:pPr>${settings}</w:pPr><w:r><w:t>${words}</w:t></w:r></w:p>`
  const shown = docxToHtml(
    archive({
      'word/styles.xml': `<w:styles>${style('Normal', '宋体', '200')}${style('heading 1', '黑体', '0')}</w:styles>`,
      'word/document.xml': `<w:document><w:body>${text('<w:pStyle w:val="heading 1"/>', '一')}${text('', '二')}${text('<w:ind w:hanging="20"/>', '三')}</w:body></w:document>`,
    }),
  )
  expect(shown).toMatch(
    /^<h1 style="font-family:[^"]*SimHei[^"]*">一<\/h1>\n<p style="text-indent:2em;font-family:[^"]*SimSun[^"]*">二<\/p>\n<p style="font-family:[^"]*">三<\/p>$/,
  )
})

test('a table in a Word document has the look of its style, and whole words where there is room', () => {
  const part = (type: string, fill: string, run = '') =>
    `<w:tblStylePr w:type="${type}"><w:rPr>${run}</w:rPr><w:tcPr><w:shd w:fill="${fill}"/></w:tcPr></w:tblStylePr>`
  const lines = '<w:tblPr><w:tblBorders><w:insideH w:color="4F81BD"/></w:tblBorders></w:tblPr>'
  const style = `<w:style w:type="table" w:styleId="Grid">${lines}${part('firstRow', '203050', '<w:b/>')}${part('band1Horz', 'D3DFEE')}${part('firstCol', 'auto', '<w:b/>')}</w:style>`
  const row = '<w:tr><w:tc><w:p/></w:tc><w:tc><w:p/></w:tc></w:tr>'
  const looksWith = (look: string) => {
    const table = `<w:tbl><w:tblPr><w:tblStyle w:val="Grid"/>${look}</w:tblPr>${row.repeat(3)}</w:tbl>`
    const body = `<w:document><w:body>${table}</w:body></w:document>`
    const html = docxToHtml(archive({ 'word/styles.xml': `<w:styles>${style}</w:styles>`, 'word/document.xml': body }))
    return [...html.matchAll(/<td style="border-color:#4F81BD;?([^"]*)"/g)].map(([, css]) => css)
  }
  const head = 'background:#203050;color:#fff;font-weight:bold'
  const bold = 'font-weight:bold'
  expect(looksWith('')).toEqual([`${bold};${head}`, head, `background:#D3DFEE;${bold}`, 'background:#D3DFEE', bold, ''])
  const tableOf = (...words: string[]) => {
    const cells = words.map(word => `<w:tc><w:p><w:r><w:t>${word}</w:t></w:r></w:p></w:tc>`).join('')
    const body = `<w:document><w:body><w:tbl><w:tr>${cells}</w:tr></w:tbl></w:body></w:document>`
    return docxToHtml(archive({ 'word/document.xml': body }))
  }
  expect(tableOf('Descripción del tablero de roble macizo para el dormitorio', '1.316,00 €')).toMatch(
    /^<table class="whole-words">/,
  )
  for (const many of [Array(12).fill('Cantidad'), [`https://a.b/${'c'.repeat(80)}`]])
    expect(tableOf(...many)).toMatch(/^<table>/)
  expect(looksWith('<w:tblLook w:val="0200"/>')).toEqual(Array(6).fill(''))
  expect(looksWith('<w:tblLook w:firstRow="1" w:firstColumn="0" w:noHBand="1"/>')).toEqual([head, head, '', '', '', ''])
})

test('Hebrew and Arabic in a Word document run from the right, as their paragraph or its style says', () => {
  const p = (properties: string) => `<w:p><w:pPr>${properties}</w:pPr><w:r><w:t>שלום</w:t></w:r></w:p>`
  const html = docxToHtml(
    archive({
      'word/styles.xml':
        '<w:styles><w:style w:styleId="a"><w:name w:val="heading 1"/><w:pPr><w:bidi/></w:pPr></w:style></w:styles>',
      'word/document.xml': `<w:document><w:body>${p('<w:pStyle w:val="a"/>')}${p('<w:bidi/><w:jc w:val="right"/>')}${p('')}</w:body></w:document>`,
    }),
  )
  expect(html.split('\n')).toEqual([
    '<h1 dir="rtl">שלום</h1>',
    '<p dir="rtl" style="text-align:left">שלום</p>',
    '<p>שלום</p>',
  ])
})

test('the preview of a Word document has the footer of its pages below the text', () => {
  const p = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`
  const bytes = archive({
    'word/document.xml': `<w:document><w:body>${p('Dear Ada')}<w:sectPr><w:footerReference w:type="default" r:id="f"/></w:sectPr></w:body></w:document>`,
    'word/_rels/document.xml.rels':
      '<Relationships><Relationship Id="f" Type="x/footer" Target="f.xml"/></Relationships>',
    'word/f.xml': `<w:ftr>${p('Page')}</w:ftr>`,
  })
  expect(docxToHtml(bytes)).toBe('<p>Dear Ada</p>\n<footer class="doc-edge"><p>Page</p></footer>')
})

test('comments and footnotes of a Word document are read below its text', async () => {
  const p = (text: string) => `<w:p><w:r><w:t>${text}</w:t></w:r></w:p>`
  const range = (words: string) => `<w:commentRangeStart w:id="4"/>${words}<w:commentRangeEnd w:id="4"/>`
  const bytes = archive({
    'word/document.xml': `<w:document>${range(p('I like bees.'))}${p('Bye.')}</w:document>`,
    'word/comments.xml': `<w:comments><w:comment w:id="4" w:author="Ms Hill">${p('Why?')}</w:comment><w:comment w:author="Jo">${p('Good')}</w:comment></w:comments>`,
    'word/footnotes.xml': `<w:footnotes><w:footnote w:type="separator">${p('')}</w:footnote><w:footnote>${p('See p. 3')}</w:footnote></w:footnotes>`,
  })
  expect(await extractText('a.docx', bytes)).toBe(
    'I like bees.\nBye.\n--- 脚注 ---\nSee p. 3\n--- 批注 ---\nMs Hill（对「I like bees.」）: Why?\nJo: Good',
  )
})

test('an old price on a slide is told to be struck out', async () => {
  const run = (text: string, look: string) => `<a:r><a:rPr ${look}/><a:t>${text}</a:t></a:r>`
  const price = run('12', 'strike="sngStrike"') + run(' €', 'strike="dblStrike"') + run(' 9 €', 'strike="noStrike"')
  const bytes = archive({ 'ppt/slides/slide1.xml': `<p:sld><a:p>${price}</a:p></p:sld>` })
  expect(await extractText('a.pptx', bytes)).toBe('--- 幻灯片 1 ---\n~~12 €~~ 9 €\n--- 备注 ---')
})

test('an old price in a workbook is told to be struck out', async () => {
  const fonts = '<fonts><font/><font><strike/></font><font><strike val="0"/></font></fonts>'
  const formats =
    '<cellStyleXfs><xf fontId="1"/></cellStyleXfs><cellXfs><xf fontId="0"/><xf fontId="2"/><xf fontId="1"/></cellXfs>'
  const cells = '<c r="A1" s="2"><v>12</v></c><c r="B1" s="1"><v>9</v></c><c r="C1"><v>1</v></c>'
  const bytes = archive({
    'xl/workbook.xml': '<workbook><sheets><sheet name="Prices"/></sheets></workbook>',
    'xl/worksheets/sheet1.xml': `<worksheet><sheetData><row r="1">${cells}</row></sheetData></worksheet>`,
    'xl/styles.xml': `<styleSheet>${fonts}${formats}</styleSheet>`,
  })
  expect(await extractText('a.xlsx', bytes)).toBe('--- 工作表：Prices ---\n~~12~~\t9\t1')
})

test('a date in a workbook is read as one, and a number as it is stored', async () => {
  const codes = ['General', 'yyyy"年"m"月"', '[$-409]d\\-mmm h:mm;@', '[h]:mm', '"paid" 0.00 [Red]', 'mmm', 'mm:ss']
  const cells = [14, 0, ...codes.keys()].map((_, i) => `<c r="${'ABCDEFGHI'[i]}1" s="${i}"><v>46268.5</v></c>`)
  const sheet = (from1904: string) =>
    archive({
      'xl/workbook.xml': `<workbook>${from1904}<sheets><sheet name="Spent"/></sheets></workbook>`,
      'xl/worksheets/sheet1.xml': `<worksheet><row r="1">${cells.join('')}<c s="0"><v>1</v></c><c t="str" s="0"><v>9</v></c></row></worksheet>`,
      'xl/styles.xml': `<styleSheet><numFmts>${codes.map((code, i) => `<numFmt numFmtId="${164 + i}" formatCode="${code.replaceAll('"', '&quot;')}"/>`).join('')}</numFmts>
        <cellXfs>${[14, 0, ...codes.keys()].map((id, i) => `<xf numFmtId="${i < 2 ? id : 164 + id}"/>`).join('')}</cellXfs></styleSheet>`,
    })
  const [day, number] = ['2026-09-03', '46268.5']
  const row = [day, number, number, day, `${day} 12:00`, '1110444:00', number, day, '12:00', '1900-01-01', '9']
  expect(xlsxSheets(sheet(''))[0]?.rows).toEqual([row])
  expect(xlsxSheets(sheet('<workbookPr date1904="1"/>'))[0]?.rows[0]?.[0]).toBe('2030-09-04')
})

test('a formula without a stored result reads as the formula, and the zeros that a program writes until Excel reckons are no results', () => {
  const rows = [
    '<c><v>3</v></c><c><f t="shared" ref="B1:B2" si="0">A1*2</f></c><c><f>A1-3</f><v>0</v></c>',
    '<c><v>4</v></c><c><f t="shared" si="0"/><v></v></c><c><f>SUM(A1:A2)</f><v>7</v></c>',
  ]
  const read = (more = '') =>
    xlsxSheets(
      archive({
        'xl/workbook.xml': `<workbook><sheets><sheet name="Pay"/></sheets>${more}</workbook>`,
        'xl/worksheets/sheet1.xml': `<worksheet>${rows.map(row => `<row>${row}</row>`).join('')}</worksheet>`,
      }),
    )[0]?.rows
  const last = ['4', '=A2*2', '7']
  expect(read()).toEqual([['3', '=A1*2', '0'], last])
  expect(read('<calcPr fullCalcOnLoad="1"/>')).toEqual([['3', '=A1*2', '=A1-3'], last])
})

test('numbers in a workbook have no more digits than Excel shows', () => {
  const stored = ['75.29000000000001', '7.5290000000000012E-2', '-0.30000000000000004', '12.5', '4400123456789012345']
  const cells = stored.map(value => `<c><v>${value}</v></c>`).join('')
  const bytes = archive({
    'xl/workbook.xml': '<workbook><sheet name="Spent"/></workbook>',
    'xl/worksheets/sheet1.xml': `<row>${cells}</row>`,
  })
  expect(xlsxSheets(bytes)[0]?.rows).toEqual([['75.29', '0.07529', '-0.3', '12.5', '4400123456789012345']])
})

test.each([
  // Programs draw a sign that only another font has before the words around it.
  [
    'signs of another font',
    '1 0 0 1 60 700',
    [
      ['F2', 0, 'SS<9 mg/L'],
      ['F1', 102, '>>'],
      ['F2', 54, ', killed'],
      ['F2', 114, '95%'],
    ],
    'SS<9 mg/L, killed>>95%',
  ],
  [
    'an exponent over an index',
    '1 0 0 1 60 700',
    [
      ['F2', 0, 'x'],
      ['F2', 7, '2', 2],
      ['F2', 6, 'i', -2],
      ['F2', 13, '= 4'],
    ],
    'x2i= 4',
  ],
  [
    'an accent on its letter',
    '1 0 0 1 60 700',
    [
      ['F2', 0, 'R'],
      ['F1', 7, '^'],
      ['F2', 6, 'e'],
      ['F2', 12, 've'],
    ],
    'R^eve',
  ],
  [
    'words over others',
    '1 0 0 1 60 700',
    [
      ['F2', 0, 'get'],
      ['F1', 24, 'it'],
      ['F2', 0, 'put'],
      ['F1', 24, 'on'],
    ],
    'get itput on',
  ],
  [
    'text upside down',
    '-1 0 0 -1 400 700',
    [
      ['F2', 0, 'one'],
      ['F1', 30, 'two'],
      ['F2', 60, 'three'],
    ],
    'one two three',
  ],
] as const)('the words of a line in a PDF are read by their places: %s', async (_name, matrix, words, text) => {
  const drawn = words.map(([font, x, word, y = 0]) => `BT /${font} 10 Tf ${x} ${y} Td (${escaped(word)}) Tj ET`)
  const page = pdfOfDrawings([`${matrix} cm ${drawn.join(' ')}`])
  expect((await extractText('a.pdf', new Uint8Array(page))).split('\n').slice(1)).toEqual([text])
})

/** A spreadsheet draws the cells that mix letters with digits after all others. */
const lateCells = [
  [60, 700, 'Item'],
  [200, 700, 'Price'],
  [300, 700, 'Note'],
  [60, 685, 'Ladle'],
  [200, 685, '1.18'],
  [200, 670, '0.93'],
  [250, 670, '72'],
  [60, 655, 'Grater'],
  [200, 655, '1.98'],
  [60, 671, 'Whisk 12"'],
  [300, 656, '45 days'],
] as const

/** The first lines stand equally high, and the page's head reaches over both columns. */
const columns = [
  [60, 700, 'Harbour News'],
  [400, 700, 'Page 7'],
  [60, 670, '2'],
  [80, 670, 'Ships'],
  [60, 656, 'The keepers counted'],
  [60, 644, 'every ship.'],
  [300, 670, 'They wrote the'],
  [300, 658, 'weather beside it'],
  [300, 646, 'each night.'],
] as const

test.each([
  ['rows', lateCells, ['Item Price Note', 'Ladle 1.18', 'Whisk 12" 0.93 72', 'Grater 1.98 45 days']],
  ['columns', columns, ['Harbour News Page 7', '2 Ships', ...columns.slice(4).map(([, , text]) => text)]],
])('a page of a PDF is read by its %s', async (_name, words, lines) => {
  const drawn = words.map(([x, y, text]) => `BT /F1 10 Tf ${x} ${y} Td (${escaped(text)}) Tj ET`)
  const text = await extractText('a.pdf', new Uint8Array(pdfOfDrawings([drawn.join(' ')])))
  expect(text.split('\n').slice(1)).toEqual(lines)
})

test('characters that a browser wrote into a PDF as parts of others are whole again', () => {
  expect(withWholeCharacters('⽇⼆⻋⽅⻘ ⻓⻔ 二 A')).toBe('日二车方青 长门 二 A')
})

test('ligatures, dashes and quotes are read where LaTeX drew its letters as pictures', async () => {
  const font = `/Subtype /Type3 /FontBBox [0 0 1 1] /FontMatrix [1 0 0 1 0 0] /CharProcs << >> /Encoding << >>`
  const widths = `/FirstChar 0 /LastChar 127 /Widths [${'0.5 '.repeat(128)}]`
  const text = 'BT /F1 11 Tf 60 760 Td (Groups 1\x153 di\x1ber: \x10\x1cgures\x11, \x1dat e\x1bects) Tj ET'
  const page = pdfOfDrawings([text], 792, `/Resources << /Font << /F1 << ${font} ${widths} >> >> >>`)
  expect(await extractText('a.pdf', new Uint8Array(page))).toContain('Groups 1–3 differ: “figures”, flat effects')
})

test.each([
  [
    'lease.odt',
    '<office:text><text:tracked-changes><text:p>old</text:p></text:tracked-changes><text:h>Lease</text:h><text:p>Rent<text:s text:c="2"/>is <text:span>850</text:span><office:annotation><text:p>why?</text:p></office:annotation></text:p></office:text>',
    'Lease\nRent  is 850',
  ],
  [
    'letter.odt',
    '<office:text><text:p>Prices<text:note><text:note-citation>1</text:note-citation><text:note-body><text:p>without VAT</text:p></text:note-body></text:note> until May<draw:text-box><text:p>New!</text:p><table:table><table:table-row><table:table-cell><text:p>Tap</text:p></table:table-cell><table:table-cell><text:p>9</text:p></table:table-cell></table:table-row></table:table></draw:text-box>.</text:p><text:p>Yours</text:p></office:text>',
    'Tap\t9\nPrices until May.\nwithout VAT\nNew!\nYours',
  ],
  [
    'money.ods',
    `<office:spreadsheet><table:table table:name="May"><table:table-row><table:table-cell table:number-columns-repeated="2"><text:p>a</text:p></table:table-cell><table:table-cell table:number-columns-repeated="16000"/></table:table-row><table:table-row table:number-rows-repeated="2"><table:table-cell><text:p>b</text:p></table:table-cell></table:table-row><table:table-row table:number-rows-repeated="1000000"><table:table-cell/></table:table-row></table:table></office:spreadsheet>`,
    '--- 工作表：May ---\na\ta\nb\nb',
  ],
  [
    'sales.ods',
    '<office:spreadsheet><table:table table:name="May"><table:table-row><table:table-cell office:value="1200"><text:p>1.200</text:p></table:table-cell><table:table-cell office:value="0.5"><text:p>0,500 kg</text:p></table:table-cell><table:table-cell office:value="1067"><text:p>01067</text:p></table:table-cell><table:table-cell office:date-value="2026-05-03"><text:p>03.05.26</text:p></table:table-cell><table:table-cell office:date-value="2026-05-03T14:30:00"><text:p>14.30</text:p></table:table-cell></table:table-row></table:table></office:spreadsheet>',
    '--- 工作表：May ---\n1200\t0.5\t01067\t2026-05-03\t2026-05-03 14:30',
  ],
  [
    'talk.odp',
    '<office:presentation><draw:page><text:p>Bees</text:p><presentation:notes><text:p>slow</text:p></presentation:notes></draw:page><draw:page/></office:presentation>',
    '--- 幻灯片 1 ---\nBees\n\n--- 幻灯片 2 ---',
  ],
])("LibreOffice's own %s is read", async (name, body, text) => {
  expect(await extractText(name, archive({ 'content.xml': `<office:body>${body}</office:body>` }))).toBe(text)
})

test.each([
  ['a page', '<table><tr><th colspan=2>Wer<th>Netto<tr><td>Groß &amp; Co<td><td>1.200<tr><td>A<td><td>950</table>'],
  ['text with tabs', 'Wer\t\tNetto\r\nGroß & Co\t\t1.200\r\nA\t\t950\r\n'],
  [
    'XML',
    '<?xml version="1.0"?><Workbook xmlns="urn:schemas-microsoft-com:office:spreadsheet"><Worksheet ss:Name="Sheet1"><Table><Row><Cell><Data>Wer</Data></Cell><Cell ss:Index="3"><Data>Netto</Data></Cell></Row><Row><Cell><Data>Groß &amp; Co</Data></Cell><Cell ss:Index="3"><Data>1200</Data></Cell></Row><Row><Cell><Data>A</Data></Cell><Cell/><Cell><Data>950</Data></Cell></Row></Table></Worksheet></Workbook>',
  ],
])('what a bookkeeping program calls an Excel file is read as one, though it is %s', async (_, text) => {
  expect(await extractText('a.xls', new TextEncoder().encode(text))).toBe(
    '--- 工作表：Sheet1 ---\nWer\t\tNetto\nGroß & Co\t\t1200\nA\t\t950',
  )
})

test('a saved mail is read in its own words, and so is what is attached', async () => {
  const base64 = (text: string) => Buffer.from(text).toString('base64')
  const mail = [
    `From: =?utf-8?B?${base64('李雷')}?= <a@b.c>`,
    'Subject: =?iso-8859-1?Q?M=E4rz_?=',
    ' =?utf-8?Q?=E2=82=AC?=',
    'Content-Type: multipart/mixed; boundary="x"',
    '',
    '--x',
    'Content-Type: multipart/alternative; boundary=y',
    '',
    '--y',
    'Content-Type: text/plain; charset=utf-8',
    'Content-Transfer-Encoding: base64',
    '',
    base64('明天停水'),
    '--y',
    'Content-Type: text/html',
    '',
    '<p>other</p>',
    '--y--',
    '--x',
    "Content-Disposition: attachment; filename=old.csv; filename*0*=utf-8''M%C3%A4; filename*1*=rz.csv",
    '',
    'a,b',
    '--x',
    'Content-Disposition: attachment; filename="../../a.png"',
    '',
    '\0\x01',
    '--x--',
  ].join('\r\n')
  expect(await extractText('a.eml', strToU8(mail))).toBe(
    'From: 李雷 <a@b.c>\nSubject: März €\n\n明天停水\n\n附件（路径是这封邮件的路径加上文件名，比如 a.eml/März.csv）：\n\n--- März.csv (3 B) ---\na,b\n\n--- a.png (2 B) ---',
  )
  const shop =
    'Content-Type: multipart/mixed; boundary=a\n\n--a\nContent-Type: multipart/alternative; boundary=ab\n\n--ab\nContent-Type: text/plain\n\n \n--ab\nContent-Type: text/html\n\n<p>Your order</p><table><tr><td>Lamps</td><td>2</td><td>80 €</td></tr></table>\n--ab--\n--a--'
  expect(await extractText('c.eml', strToU8(shop))).toBe('Your order\nLamps 2 80 €')
  const page =
    'Content-Transfer-Encoding: quoted-printable\nContent-Type: text/html; charset=gb18030\n\n<style>a</style><p>=C4=E3=\n here</p><p>Now</p>'
  expect(await extractText('b.eml', strToU8(page))).toBe('你 here\nNow')
})

test('links of a mail that is only a page keep their addresses, unless they are their words', async () => {
  const links = [
    '<a href="https://meet.example/j/8?pwd=a&amp;b=c"><b>Join</b></a>',
    '<a href="https://shop.example/"><img src="a.png" alt="Shop"></a>',
    '<a href="https://x.example/">x.example</a>',
    '<a href="mailto:zoe@x.example">zoe@x.example</a>',
    '<a href="#top">Up</a><img src="https://track.example/1.gif">',
  ]
  const mail = `Content-Type: text/html\n\n${links.map(link => `<p>${link}</p>`).join('')}`
  expect(await extractText('a.eml', strToU8(mail))).toBe(
    'Join <https://meet.example/j/8?pwd=a&b=c>\nShop <https://shop.example/>\nx.example\nzoe@x.example\nUp',
  )
})

test('a letter in RTF is read without its code', async () => {
  const rtf = String.raw`{\rtf1\ansi\ansicpg936{\fonttbl{\f0 Arial;}}{\*\generator X;}\f0\b Dear\b0  Mr \{X\},\par
\uc1 \u8364?5 \'c4\'e3\tab {\deleted\revauthdel1 old}{\revised new} e\_mail{\footer 1}}`
  expect(await extractText('a.rtf', strToU8(rtf))).toBe('Dear Mr {X},\n€5 你\tnew e-mail')
})

test('no nesting holds up the reader', async () => {
  const nested = (name: string, levels: number, inner: string) =>
    `<${name}>`.repeat(levels) + inner + `</${name}>`.repeat(levels)
  const document = (body: string) =>
    archive({ 'word/document.xml': `<w:document><w:body>${body}</w:body></w:document>` })
  const choice = nested('mc:AlternateContent', 60, '<w:t>a</w:t>')
  expect(docxToHtml(document(`<w:p><w:r>${choice}</w:r></w:p>`))).toContain('a')
  expect(() => docxToHtml(document(nested('w:sdt', 3000, '<w:p/>')))).toThrow('文件已损坏')
  const sheets = nested('sheets', 250, '<sheet/>'.repeat(60_000))
  const started = performance.now()
  await extractText('a.xlsx', archive({ 'xl/workbook.xml': `<workbook>${sheets}</workbook>` })).catch(() => {})
  expect(performance.now() - started).toBeLessThan(5000)
})

test('a file that an archive names thousands of times is unpacked once', () => {
  const text = new Uint8Array(10_000_000).fill(32)
  expect(openZip(repeated(zipSync({ 'a.xml': text }), 5000)).bytes('a.xml')).toHaveLength(text.length)
})

test('a workbook in which no sheet is found does not count as read', async () => {
  await expect(extractText('a.xlsx', archive({ 'xl/workbook.bin': '' }))).rejects.toThrow('无法读取这个表格')
})

test.each([
  ['one long text in every cell.xlsx', endlessWorkbook],
  [
    'cells at the far right.xlsx',
    () => oddWorkbook('', '<x:row><x:c r="XFD1"><x:v>1</x:v></x:c></x:row>'.repeat(50_000)),
  ],
  ['long.docx', () => oddDocument('x'.repeat(20_000_001))],
])('of %s the beginning attaches, and all of it is refused', async (name, make) => {
  const bytes = make()
  fakeBridge({ saveAttachment: () => 'stored' })
  const { text, truncated } = await processFile(new File([bytes as BlobPart], name))
  expect([text?.length, truncated]).toEqual([150_000, true])
  await expect(extractText(name, bytes)).rejects.toThrow('文字太多')
})

test('coloured cells without a text cost a later sheet none of its room', async () => {
  fakeBridge({ saveAttachment: () => 'stored' })
  const bytes = oddWorkbook('Top', `<x:row>${sharedCell}</x:row>${'<x:row><x:c r="XFD1" s="1"/></x:row>'.repeat(99)}`)
  expect(await processFile(new File([bytes as BlobPart], 'a.xlsx'))).toMatchObject({
    text: expect.stringMatching(/Top\n\n.*\n\tEnd$/),
    truncated: false,
  })
})

test('PDFs of different lengths are read at the same time', async () => {
  const books = [9, 4, 1].map(length => Array.from({ length }, (_, i) => `Page ${i + 1} of ${length}`))
  const texts = await Promise.all(books.map(pages => extractText('a.pdf', new Uint8Array(pdfOf(pages)))))
  expect(texts.map(text => text.match(/Page \d of \d/g))).toEqual(books)
})

test('the text of a PDF tells which numbers are printed on its pages', async () => {
  const labels = '/Type /Catalog /PageLabels << /Nums [0 << /S /r >> 1 << /S /D /St 2 >> 2 << /S /D >>] >>'
  const pages = Buffer.from(pdfOf(['Preface', 'Second', 'Words'])).toString('latin1')
  const text = await extractText(
    'a.pdf',
    new Uint8Array(Buffer.from(pages.replace('/Type /Catalog', labels), 'latin1')),
  )
  expect(text.match(/^---.*/gm)).toEqual(['--- 第 1 页（印着 i） ---', '--- 第 2 页 ---', '--- 第 3 页（印着 1） ---'])
})

test('a page that is only a picture says so: behind a cover sheet, a scanned paper is not empty', async () => {
  const scan = 'q 200 0 0 200 60 400 cm BI /W 1 /H 1 /CS /G /BPC 8 ID \x00 EI Q'
  const cover = 'BT /F1 11 Tf 60 760 Td (Harbour Library) Tj ET'
  expect(await extractText('a.pdf', new Uint8Array(pdfOfDrawings([cover, scan])))).toBe(
    '--- 第 1 页 ---\nHarbour Library\n\n--- 第 2 页 ---\n[这一页没有文字：是空白页，或者是扫描的图片]',
  )
})

test('of a long PDF the beginning attaches, and a tool reads it to its end', async () => {
  fakeBridge({ saveAttachment: () => 'stored' })
  const full = `\n${'x'.repeat(90)}`.repeat(50)
  const bytes = new Uint8Array(pdfOf(Array.from({ length: 45 }, (_, i) => `Page ${i + 1} of 45${full}`)))
  const attached = await processFile(new File([bytes], 'a.pdf'))
  expect([attached.text?.length, attached.truncated, attached.pages]).toEqual([150_000, true, 45])
  expect(await extractText('a.pdf', bytes)).toContain('\nPage 45 of 45\n')
})

test('a Word document is shown with its list, merged cells and picture', () => {
  const page = document.createElement('div')
  page.innerHTML = docxToHtml(read('report.docx'))
  expect(page.querySelector('h1')?.textContent).toBe('季度报告 Quarterly report')
  expect([...page.querySelectorAll('.doc-li')].map(item => item.textContent)).toEqual([
    '1.第一点 First',
    '2.第二点 Second',
  ])
  expect([...page.querySelectorAll('td')].map(({ colSpan, rowSpan }) => [colSpan, rowSpan])).toEqual([
    [2, 1],
    [1, 2],
    [1, 1],
    [1, 1],
  ])
  expect(page.querySelector('img')?.getAttribute('src')).toMatch(/^data:image\/png;base64,iVBOR/)
  expect(docxToHtml(oddDocument('Words'))).toBe('<h1>Head</h1>\n<p>Words</p>')
})

test('of a Word document all is shown once: moved words, cells of a form, white words, a picture in a text box', () => {
  const words = (text: string) => `<w:r><w:t>${text}</w:t></w:r>`
  const cell = (text: string) => `<w:tc><w:p>${words(text)}</w:p></w:tc>`
  const form = (content: string) => `<w:sdt><w:sdtPr/><w:sdtContent>${content}</w:sdtContent></w:sdt>`
  const picture = '<w:r><w:drawing><a:blip r:embed="p"/></w:drawing></w:r>'
  const body = [
    `<w:p><w:moveFrom>${words('Moved')}</w:moveFrom></w:p><w:p><w:moveTo>${words('Moved')}</w:moveTo></w:p>`,
    `<w:tbl>${form(`<w:tr>${cell('Name')}${form(cell('Ada'))}</w:tr>`)}</w:tbl>`,
    `<w:p><w:r><w:drawing><w:txbxContent><w:p>${picture}</w:p></w:txbxContent></w:drawing></w:r></w:p>`,
    `<w:p><w:r><w:pict><v:rect><w:txbxContent><w:p>${words('Boxed')}</w:p></w:txbxContent></v:rect></w:pict></w:r></w:p>`,
    '<w:p><w:r><w:rPr><w:color w:val="FFFFFF"/></w:rPr><w:t>555</w:t><w:noBreakHyphen/><w:t>0199</w:t></w:r></w:p>',
  ]
  const bytes = archive({
    'word/document.xml': `<w:document><w:body>${body.join('')}</w:body></w:document>`,
    'word/_rels/document.xml.rels':
      '<Relationships><Relationship Id="p" Type="/image" Target="a.png"/></Relationships>',
    'word/a.png': 'png',
  })
  const page = document.createElement('div')
  page.innerHTML = docxToHtml(bytes)
  expect([...page.querySelectorAll('p, td')].map(({ textContent }) => textContent).filter(Boolean)).toEqual([
    'Moved',
    'Name',
    'Name',
    'Ada',
    'Ada',
    'Boxed',
    '555-0199',
  ])
  expect(page.querySelectorAll('img')).toHaveLength(1)
  expect(page.querySelectorAll('[style*=color]')).toHaveLength(0)
})

/** A document whose paragraphs are list items: each is its list and level. */
function listDocument(items: [list: number, level: number][]): Uint8Array {
  const level = (n: number, format: string, text: string) =>
    `<w:lvl w:ilvl="${n}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl>`
  const kind = level(0, 'decimal', '%1.') + level(1, 'lowerLetter', '%1.%2)') + level(2, 'bullet', '\uf0b7')
  const anew = '<w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride>'
  const lists = ['', '', anew].map(
    (start, i) => `<w:num w:numId="${i + 1}"><w:abstractNumId w:val="7"/>${start}</w:num>`,
  )
  const paragraphs = items.map(
    ([list, depth]) =>
      `<w:p><w:pPr><w:numPr><w:ilvl w:val="${depth}"/><w:numId w:val="${list}"/></w:numPr></w:pPr><w:r><w:t>x</w:t></w:r></w:p>`,
  )
  return archive({
    'word/document.xml': `<w:document><w:body>${paragraphs.join('')}</w:body></w:document>`,
    'word/numbering.xml': `<w:numbering><w:abstractNum w:abstractNumId="7">${kind}</w:abstractNum>${lists.join('')}</w:numbering>`,
  })
}

test('list items are numbered as in Word', () => {
  const page = document.createElement('div')
  const items: [number, number][] = [
    [1, 0],
    [1, 0],
    [1, 1],
    [1, 1],
    [2, 0],
    [3, 0],
    [1, 0],
    [1, 1],
    [1, 2],
  ]
  page.innerHTML = docxToHtml(listDocument(items))
  const marks = [...page.querySelectorAll('.doc-mark')].map(
    mark => mark.textContent || mark.firstElementChild?.className,
  )
  expect(marks).toEqual(['1.', '2.', '2.a)', '2.b)', '3.', '1.', '2.', '2.a)', 'dot'])
})

test.each([
  [28, 'lowerLetter', 'ab'],
  [1994, 'upperRoman', 'MCMXCIV'],
  [2_000_000_000, 'lowerRoman', '2000000000'],
  [20, 'chineseCounting', '二十'],
  [11, 'japaneseCounting', '十一'],
  [21, 'decimalEnclosedCircle', '(21)'],
  [9, 'decimalZero', '09'],
  [3, 'constructor', '3'],
])('%d in the format %s is "%s"', (n, format, text) => {
  expect(numberText(n, format)).toBe(text)
})

test.each([
  ['a,"b ""c"", d"\r\n,\n\ne', [['a', 'b "c", d'], ['', ''], [''], ['e']]],
  [
    '4" pipe,5\n6" pipe, "7, 8"',
    [
      ['4" pipe', '5'],
      ['6" pipe', '7, 8'],
    ],
  ],
  ['a\n', [['a']]],
])('rows of %j', (text, rows) => {
  expect(csvRows(text)).toEqual(rows)
})

/** An archive of 300 kB that unpacks to 290 MB, as far as its list of entries says. */
function bomb(): Uint8Array {
  const bytes = zipSync({ 'word/document.xml': Uint8Array.from({ length: 300_000 }, () => Math.random() * 256) })
  const view = new DataView(bytes.buffer, bytes.byteOffset)
  const entry = bytes.length - 22 - 46 - 'word/document.xml'.length
  view.setUint32(entry + 24, 290_000_000, true)
  return bytes
}

/** As much of it as says what it is. */
function lockedDocument(): Uint8Array {
  return new Uint8Array([0xd0, 0xcf, 0x11, 0xe0, ...Buffer.from('..EncryptedPackage', 'utf16le')])
}

test.each<[string, Uint8Array, RegExp]>([
  ['a Word document without its main part', archive({ 'word/other.xml': '' }), /无法读取这个 Word 文档/],
  ['one that would fill the memory', bomb(), /文件太大，无法提取文字/],
  ['one that is none', strToU8('hello'), /文件已损坏/],
  ['one with a password', lockedDocument(), /密码保护/],
])('%s fails with a message, and still attaches as a file', async (_, bytes, message) => {
  await expect(extractText('a.docx', bytes)).rejects.toThrow(message)
  const main = fakeBridge({ saveAttachment: () => 'stored.docx' })
  const attachment = await processFile(new File([bytes as BlobPart], 'a.docx'))
  expect(attachment).toMatchObject({ kind: 'file', name: 'a.docx', file: 'stored.docx' })
  const isClosed = /损坏|密码|太大/.test(message.source)
  expect(attachment.text).toEqual(isClosed ? expect.stringMatching(message) : undefined) // the model can say why
  expect(main.callsOf('saveAttachment')).toHaveLength(1)
  await expect.poll(() => getStoreState().toasts.at(-1)?.text ?? '').toMatch(message)
})

test("a form's fields are read beside their labels", async () => {
  expect((await extractText('a.pdf', read('form.pdf'))).split('\n').slice(2)).toEqual([
    'Full name [name=] (100 letters)',
    'Postcode [postcode=] (8 letters)',
    'Size [size=☐ S] small [size=☐ M] medium [size=☐ L] large',
    'Country [country=France (United Kingdom | France)]',
    '[news=☐] Send me the newsletter',
    'Number A-17',
  ])
})
