import { strToU8, zipSync } from 'fflate'

/** Office files as less common programs write them: with prefixes and file names of their own. */

export const archive = (entries: Record<string, string>) =>
  zipSync(Object.fromEntries(Object.entries(entries).map(([name, text]) => [name, strToU8(text)])))

/** An archive that names its one file many times. All that unpack it do so once, or never end. */
export function repeated(archive: Uint8Array, times: number): Uint8Array {
  const bytes = Buffer.from(archive)
  const end = Buffer.from(bytes.subarray(-22))
  const list = end.readUInt32LE(16)
  const entry = bytes.subarray(list, -22)
  for (const at of [8, 10]) end.writeUInt16LE(times, at)
  return Buffer.concat([bytes.subarray(0, list), ...Array(times).fill(entry), end])
}

const formats = 'http://schemas.openxmlformats.org'
const related = `${formats}/officeDocument/2006/relationships`

/** Each target gets its place in the list as its id. */
function relationships(...targets: [kind: string, target: string][]): string {
  const list = targets.map(([kind, to], i) => `<k:Relationship Id="${i}" Type="${related}/${kind}" Target="${to}"/>`)
  return `<k:Relationships xmlns:k="${formats}/package/2006/relationships">${list.join('')}</k:Relationships>`
}

/** Its one shared text stands in every cell that `sharedCell` makes. */
export function oddWorkbook(sharedText: string, rows: string): Uint8Array {
  const x = `xmlns:x="${formats}/spreadsheetml/2006/main"`
  const sheet = (rows: string) => `<x:worksheet ${x}><x:sheetData>${rows}</x:sheetData></x:worksheet>`
  const tabs = ['Chart', 'First', 'Last'].map(
    (name, i) => `<x:sheet name="${name}" rel:id="${i}" xmlns:rel="${related}"/>`,
  )
  return archive({
    '_rels/.rels': relationships(['officeDocument', '/book/main.xml']),
    'book/_rels/main.xml.rels': relationships(
      ['chartsheet', 'chart.xml'],
      ['worksheet', 'tabs/my%20sheet.xml'],
      ['worksheet', '/book/tabs/Sheet1.xml'],
      ['sharedStrings', '../texts.xml'],
    ),
    'book/main.xml': `<x:workbook ${x}><x:sheets>${tabs.join('')}</x:sheets></x:workbook>`,
    'book/chart.xml': '',
    'book/tabs/_rels/my sheet.xml.rels': relationships(['drawing', '../drawing.xml']),
    'book/_rels/drawing.xml.rels': relationships(['chart', 'chart.xml']),
    'book/drawing.xml': '',
    'book/tabs/sheet1.xml': sheet('<x:row><x:c r="B1" t="inlineStr"><x:is><x:t>End</x:t></x:is></x:c></x:row>'),
    'book/tabs/my sheet.xml': sheet(rows),
    'texts.xml': `<x:sst ${x}><x:si><x:t>${sharedText}</x:t></x:si></x:sst>`,
  })
}

export const sharedCell = '<x:c t="s"><x:v>0</x:v></x:c>'

/** 12 GB of text in a file of a few kB. */
export const endlessWorkbook = () => oddWorkbook('x'.repeat(1_000_000), `<x:row>${sharedCell.repeat(12_000)}</x:row>`)

/** A letter of 60 kB in fields within fields, each of which is looked at for each of millions of tabs: that takes hours. */
export const endlessLetter = () =>
  archive({
    'word/document.xml': `<w:document><w:body><w:p>${'<w:fldChar w:fldCharType="begin"/><w:fldChar w:fldCharType="separate"/>'.repeat(200_000)}${'<w:x/>'.repeat(3_000_000)}</w:p></w:body></w:document>`,
  })

/** In the strict form of the format: a heading, and a paragraph of these words. */
export function oddDocument(words: string): Uint8Array {
  const word = 'http://purl.oclc.org/ooxml/wordprocessingml/main'
  const heading = '<p><pPr><pStyle n:val="s1"/></pPr><r><t>Head</t></r></p>'
  const foreign = '<t xmlns="urn:other">Not a text</t>'
  return archive({
    '_rels/.rels': relationships(['officeDocument', 'word/document2.xml']),
    'word/_rels/document2.xml.rels': relationships(['styles', 'styles2.xml']),
    'word/document2.xml': `<document xmlns="${word}" xmlns:n='${word}'><body>${heading}<p><r>${foreign}<n:t>${words}</n:t></r></p></body></document>`,
    'word/styles2.xml': `<s:styles xmlns:s="${word}"><s:style s:styleId="s1"><s:name s:val="heading 1"/></s:style></s:styles>`,
  })
}

/** Its slides are shown in another order than that of their names, and one was taken out. */
export function oddDeck(): Uint8Array {
  const slide = (text: string) =>
    `<sld xmlns:d="${formats}/drawingml/2006/main"><d:p><d:r><d:t>${text}</d:t></d:r></d:p></sld>`
  return archive({
    '_rels/.rels': relationships(['officeDocument', 'ppt/deck.xml']),
    'ppt/_rels/deck.xml.rels': relationships(['slide', 'slides/slide1.xml'], ['slide', 'slides/slide.xml']),
    'ppt/deck.xml': `<presentation xmlns="${formats}/presentationml/2006/main" xmlns:q="${related}"><sldIdLst><sldId id="256" q:id="1"/><sldId id="257" q:id="0"/></sldIdLst></presentation>`,
    'ppt/slides/slide.xml': slide('Opening'),
    'ppt/slides/slide1.xml': slide('Closing'),
    'ppt/slides/slide2.xml': slide('Taken out'),
  })
}
