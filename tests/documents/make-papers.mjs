// Has LibreOffice write the papers beside this script: node tests/documents/make-papers.mjs. Every figure is a block of
// one colour and of known proportions, so a test can tell whether it was cut out whole, and alone.
import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'

const work = mkdtempSync(join(tmpdir(), 'papers-'))

const namespaces = Object.entries({
  office: 'office',
  text: 'text',
  table: 'table',
  style: 'style',
  draw: 'drawing',
  svg: 'svg-compatible',
  fo: 'xsl-fo-compatible',
})
  .map(([prefix, name]) => `xmlns:${prefix}="urn:oasis:names:tc:opendocument:xmlns:${name}:1.0"`)
  .join(' ')

const paragraphStyle = (name, size, properties) =>
  `<style:style style:name="${name}" style:family="paragraph"><style:paragraph-properties ${properties}/><style:text-properties fo:font-family="DejaVu Serif" fo:font-size="${size}pt" style:font-family-asian="Noto Sans CJK SC" style:font-size-asian="${size}pt"/></style:style>`

const paper = (...body) => `<?xml version="1.0" encoding="UTF-8"?>
<office:document ${namespaces} office:version="1.3" office:mimetype="application/vnd.oasis.opendocument.text"><office:automatic-styles>
${paragraphStyle('body', 10, 'fo:text-align="justify" fo:margin-bottom="0.2cm"')}
${paragraphStyle('caption', 9, 'fo:text-align="center" fo:margin-top="0.2cm" fo:margin-bottom="0.2cm"')}
${paragraphStyle('cell', 9, 'fo:text-align="center"')}
<style:style style:name="two" style:family="section"><style:section-properties><style:columns fo:column-count="2" fo:column-gap="0.8cm"/></style:section-properties></style:style>
<style:style style:name="grid" style:family="table"><style:table-properties fo:margin-bottom="0.5cm" table:align="margins"/></style:style>
<style:style style:name="ruled" style:family="table-cell"><style:table-cell-properties fo:padding="0.08cm" fo:border="0.5pt solid #000000"/></style:style>
</office:automatic-styles><office:body><office:text>${body.join('')}</office:text></office:body></office:document>`

const p = (style, text) => `<text:p text:style-name="${style}">${text}</text:p>`
const columns = (name, ...body) =>
  `<text:section text:name="${name}" text:style-name="two">${body.join('')}</text:section>`

async function picture(background, width, height) {
  const png = await sharp({ create: { width: 8, height: 8, channels: 3, background } })
    .png()
    .toBuffer()
  const image = `<draw:image><office:binary-data>${png.toString('base64')}</office:binary-data></draw:image>`
  return p(
    'caption',
    `<draw:frame text:anchor-type="as-char" svg:width="${width}cm" svg:height="${height}cm">${image}</draw:frame>`,
  )
}

function table(...rows) {
  const cells = row =>
    row.map(text => `<table:table-cell table:style-name="ruled">${p('cell', text)}</table:table-cell>`).join('')
  const lines = rows.map(row => `<table:table-row>${cells(row)}</table:table-row>`).join('')
  return `<table:table table:style-name="grid"><table:table-column table:number-columns-repeated="${rows[0].length}"/>${lines}</table:table>`
}

const english = p(
  'body',
  'The keepers counted every ship that passed the light, and wrote the weather beside it. '.repeat(4),
)
const chinese = p('body', '守塔人记录了每一艘经过灯塔的船，并在旁边写下当天的天气与海况。'.repeat(5))

const twoColumns = paper(
  await picture('#d02020', 16, 4),
  p('caption', 'Fig 1. The coast, across both columns of the page, from the harbour to the cape.'),
  columns(
    'text',
    english,
    await picture('#2040d0', 6, 4),
    p('caption', 'Figure 2: Ships in each year.'),
    p('body', 'Fig. 3 shows nothing, as this is a sentence and not a caption of any figure.'),
    english,
    english,
    p('caption', 'Table 1. Ships by kind.'),
    table(
      ['Kind', 'Ships', 'Tons'],
      ['Schooner', '120', '9,000'],
      ['Tug', '45', '800'],
      ['Fishing boat', '310', '2,400'],
    ),
    english,
    english,
  ),
)

const oneColumn = paper(
  chinese,
  await picture('#20a040', 10, 5),
  p('caption', '图1每年经过的船只'),
  chinese,
  p('caption', '表 1 船只种类'),
  table(['种类', '数量'], ['纵帆船', '120'], ['拖船', '45'], ['远洋捕鱼船', '310']),
  chinese,
)

const locked = {
  EncryptFile: { type: 'boolean', value: 'true' },
  DocumentOpenPassword: { type: 'string', value: 'harbour' },
}
for (const [name, source, options] of [
  ['paper-two-columns', twoColumns, {}],
  ['paper-chinese', oneColumn, {}],
  ['paper-scanned', paper(await picture('#c8c0b0', 16, 22)), {}],
  ['paper-locked', paper(await picture('#c8c0b0', 4, 4)), locked],
]) {
  const file = join(work, `${name}.fodt`)
  writeFileSync(file, source)
  const format = `pdf:writer_pdf_Export:${JSON.stringify(options)}`
  execFileSync('soffice', [
    `-env:UserInstallation=file://${work}/profile`,
    '--headless',
    '--convert-to',
    format,
    '--outdir',
    work,
    file,
  ])
  copyFileSync(join(work, `${name}.pdf`), join(import.meta.dirname, `${name}.pdf`))
}
rmSync(work, { recursive: true })
