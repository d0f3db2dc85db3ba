// Has LibreOffice write the documents beside this script: node tests/documents/make.mjs. They are kept, so that tests
// need no LibreOffice. On Debian: apt install libreoffice-writer-nogui libreoffice-calc-nogui libreoffice-impress-nogui
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'

const here = import.meta.dirname
const work = mkdtempSync(join(tmpdir(), 'documents-'))

const dot = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

const report = `<html><body>
<h1>季度报告 Quarterly report</h1>
<p>收入 <b>增长</b> 12 &lt; 15 %.</p>
<ol><li>第一点 First</li><li>第二点 Second</li></ol>
<table border="1"><tr><td colspan="2">合并 merged</td></tr><tr><td rowspan="2">高 tall</td><td>b</td></tr><tr><td>c</td></tr></table>
<p><img width="40" height="20" src="data:image/png;base64,${dot}"/></p>
</body></html>`

const namespaces = ['office', 'table', 'text', 'draw', 'presentation', 'style']
  .map(name => `xmlns:${name}="urn:oasis:names:tc:opendocument:xmlns:${name === 'draw' ? 'drawing' : name}:1.0"`)
  .join(' ')

const flat = (kind, body) => `<?xml version="1.0" encoding="UTF-8"?>
<office:document ${namespaces} xmlns:of="urn:oasis:names:tc:opendocument:xmlns:of:1.2" xmlns:svg="urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0"
 office:version="1.3" office:mimetype="application/vnd.oasis.opendocument.${kind}"><office:body>${body}</office:body></office:document>`

const cell = text => `<table:table-cell office:value-type="string"><text:p>${text}</text:p></table:table-cell>`
const number = (value, formula = '') =>
  `<table:table-cell office:value-type="float" office:value="${value}"${formula && ` table:formula="${formula}"`}/>`
const row = (...cells) => `<table:table-row>${cells.join('')}</table:table-row>`
const sheet = (name, ...rows) => `<table:table table:name="${name}">${rows.join('')}</table:table>`

const budget = flat(
  'spreadsheet',
  `<office:spreadsheet>${sheet('预算', row(cell('项目 Item'), cell('价格')), row(cell('A &amp; B'), number(1.5)), row(cell(''), number(3, 'of:=[.B2]*2')))}${sheet(
    'Second',
    row('<table:table-cell/>', cell('只有 B1')),
  )}</office:spreadsheet>`,
)

const box = (y, text) =>
  `<draw:frame svg:x="2cm" svg:y="${y}cm" svg:width="20cm" svg:height="3cm"><draw:text-box><text:p>${text}</text:p></draw:text-box></draw:frame>`
const notes = text =>
  `<presentation:notes><draw:frame presentation:class="notes" svg:x="2cm" svg:y="14cm" svg:width="17cm" svg:height="10cm"><draw:text-box><text:p>${text}</text:p></draw:text-box></draw:frame></presentation:notes>`
const talk = flat(
  'presentation',
  `<office:presentation>${[1, 2]
    .map(
      n =>
        `<draw:page draw:name="p${n}">${box(2, `标题 Title ${n}`)}${box(6, `内容 Point ${n}`)}${notes(`备注 ${n}`)}</draw:page>`,
    )
    .join('')}</office:presentation>`,
)

const redDot = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAIAAACQd1PeAAAADElEQVR4nGP4z8AAAAMBAQDJ/pLvAAAAAElFTkSuQmCC'
const letter = `<?xml version="1.0" encoding="UTF-8"?>
<office:document ${namespaces} xmlns:fo="urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0" xmlns:svg="urn:oasis:names:tc:opendocument:xmlns:svg-compatible:1.0"
 office:version="1.3" office:mimetype="application/vnd.oasis.opendocument.text">
<office:automatic-styles><style:page-layout style:name="a5"><style:page-layout-properties fo:page-width="210mm" fo:page-height="148mm" fo:margin="15mm"/><style:header-style/></style:page-layout></office:automatic-styles>
<office:master-styles><style:master-page style:name="Standard" style:page-layout-name="a5"><style:header>
<text:p><draw:frame text:anchor-type="as-char" svg:width="120mm" svg:height="25mm"><draw:image><office:binary-data>${redDot}</office:binary-data></draw:image></draw:frame></text:p>
<text:p>Bakery Lane 4</text:p></style:header></style:master-page></office:master-styles>
<office:body><office:text><text:h text:outline-level="1">Opening hours</text:h><text:p>Dear Ada, we are open.</text:p>
${sheet('t', '<table:table-column/><table:table-column/>', row(cell('Monday'), cell('9 to 5')), row(cell('Tuesday'), cell('closed')))}</office:text></office:body></office:document>`

const sources = { 'letter.fodt': letter, 'report.html': report, 'budget.fods': budget, 'talk.fodp': talk }
for (const [name, source] of Object.entries(sources)) writeFileSync(join(work, name), source)
const profile = `-env:UserInstallation=file://${work}/profile`
for (const [from, format] of [
  ['letter.fodt', 'docx:Office Open XML Text'],
  ['report.html', 'docx:Office Open XML Text'],
  ['report.docx', 'pdf'],
  ['report.docx', 'doc:MS Word 97'],
  ['budget.fods', 'xlsx'],
  ['budget.fods', 'xls:MS Excel 97'],
  ['talk.fodp', 'pptx'],
  ['talk.fodp', 'ppt:MS PowerPoint 97'],
]) {
  execFileSync('soffice', [profile, '--headless', '--convert-to', format, '--outdir', work, join(work, from)])
  const made = from.replace(/\w+$/, format.split(':')[0])
  if (made.endsWith('.ppt'))
    writeFileSync(join(here, `${made}.gz`), gzipSync(readFileSync(join(work, made)))) // nearly empty
  else copyFileSync(join(work, made), join(here, made))
}
rmSync(work, { recursive: true })
