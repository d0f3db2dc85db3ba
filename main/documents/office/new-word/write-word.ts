/*
 * Turns a page that is already measured and split into blocks, edges and runs into a Word package.
 * The spaces between the body's paragraphs are settled first, because the looks are made from
 * them; then come styles, numbering and settings, the headers and footers, the notes and at last
 * the body. Each of these text parts gets a Writer of its own, which gathers links and pictures
 * while it writes, so its relationships are complete only once its markup is. The functions at the
 * end turn places on the page into table columns, fillers and sections.
 */
import type { Relationship } from '../../../../shared/office/relationships'
import { el, escapeXml, namespaces, schemas, wrap } from '../../../../shared/office/write-xml'
import { hasChinese } from '../../../../shared/slides/fonts'
import { OfficePackage, relationship } from '../../../shell/disk/office-package'
import type { Block, Cell, Edge, Kept, Paragraph, Row, Run, Table, WrittenPage } from '../../in-page/records'
import { bookmarkOf } from './word-contents'
import { writeLists } from './word-lists'
import { bordersOf, fontsOf, keepApart, Looks, type Space, shading, twips } from './word-looks'
import { takeNotes } from './word-notes'
import { writePicture } from './word-picture'

/** A picture's file; null for one that could not be had. */
export type PictureFile = { bytes: Uint8Array; type: 'png' | 'jpeg' } | null

const document = 'word/document.xml'
const prefixes = {
  'xmlns:w': `${schemas}/wordprocessingml/2006/main`,
  'xmlns:r': namespaces.r,
  'xmlns:v': 'urn:schemas-microsoft-com:vml',
  'xmlns:o': 'urn:schemas-microsoft-com:office:office',
}
/**
 * Each part is an XML file of its own, so each root has to declare the prefixes again.
 */
const root = (name: string, ...inner: (string | false | undefined)[]) => el(name, prefixes, ...inner)

/** Else Word opens it as a file of its older versions. */
const compatibility =
  '<w:compat><w:compatSetting w:name="compatibilityMode" w:uri="http://schemas.microsoft.com/office/word" w:val="15"/></w:compat>'

/**
 * Without the first element Word keeps the page's background hidden, and without evenAndOddHeaders
 * it passes over the edges for even pages. The schema fixes the order of the three.
 */
const settingsOf = ({ edges }: WrittenPage) =>
  `<w:displayBackgroundShape/>${edges.some(({ pages }) => pages === 'even') ? '<w:evenAndOddHeaders/>' : ''}${compatibility}`

/** A Word file that looks like a page. */
export function wordBytes([page, files]: [WrittenPage, readonly PictureFile[]]): Promise<Uint8Array> {
  return writeWord(page, files).bytes()
}

function writeWord(page: WrittenPage, files: readonly PictureFile[]): OfficePackage {
  const notes = takeNotes(page)
  const spaces = new Map<Paragraph, Space>()
  // Fills the map in place, and has to be done before Looks is made from it.
  findSpaces(page.blocks, page.top, spaces)
  // With a single block, last is undefined, and a table among the two gives false; nothing is
  // changed then. The entry is changed inside the map, so Looks sees it.
  const [above, last] = page.blocks.slice(-2).map(block => block.kind === 'paragraph' && spaces.get(block))
  if (above && last) last.after = above.after // what is written below it looks like it
  const looks = new Looks(page, spaces)
  // Each key is at once a file name, the end of a content type and, further down, the id and kind
  // of a relationship. Renaming one changes all of these.
  const parts = {
    styles: root('w:styles', looks.write()),
    numbering: root('w:numbering', writeLists(page.lists)),
    settings: root('w:settings', settingsOf(page)),
  }
  const file = new OfficePackage()
  for (const [kind, xml] of Object.entries(parts)) file.putXml(`word/${kind}.xml`, xml, `wordprocessingml.${kind}+xml`)
  // A picture that could not be had leaves a gap in the numbers, so an index means the same
  // picture here, in page.pictures and in the relationships.
  files.forEach((picture, i) => {
    if (picture) file.put(pictureAt(i, picture), picture.bytes)
  })
  /** With what the part needs of others. */
  const put = (part: string, kind: string, write: (writer: Writer) => string, related: Relationship[] = []) => {
    const writer = new Writer(page, files, looks)
    const xml = write(writer)
    // The arguments are in order: write has already run, so the writer knows its links and
    // pictures. Ids such as link0 begin anew in each part, which does no harm, as a relationship
    // belongs to one part.
    file.putXml(part, xml, `wordprocessingml.${kind}+xml`, [...related, ...writer.relationships(part)])
  }
  const known = Object.keys(parts).map(kind => relationship(kind, kind, document, `word/${kind}.xml`))
  // The index ties the file, the relationship and the reference in sectionOf together. If the
  // second edge is a footer, it becomes word/footer1.xml with the id edge1.
  page.edges.forEach(({ kind, blocks }, i) => {
    const part = `word/${kind}${i}.xml`
    put(part, kind, writer => root(kind === 'header' ? 'w:hdr' : 'w:ftr', writer.blocks(blocks, 0)))
    known.push(relationship(`edge${i}`, kind, document, part))
  })
  if (notes.length > 0) {
    const part = 'word/footnotes.xml'
    // Notes count from 1, because the two separators take -1 and 0. The numbers must agree with
    // run.note in the text, which becomes the id of the reference.
    const write = (writer: Writer) => notes.map((note, i) => writer.note(note, i + 1))
    put(part, 'footnotes', writer => root('w:footnotes', ...separators, ...write(writer)))
    known.push(relationship('notes', 'footnotes', document, part))
  }
  const shade = page.shade && el('w:background', { 'w:color': page.shade })
  const write = (writer: Writer) => root('w:document', shade, wrap('w:body', ...sectionsOf(page, writer)))
  // The body comes last, since put copies known, which must by then hold the edges and the notes.
  put(document, 'document.main', write, known)
  file.setRelationships('', [relationship('document', 'officeDocument', '', document)])
  return file
}

/** The line above the notes. */
const separators = ['separator', 'continuationSeparator'].map((name, i) =>
  el('w:footnote', { 'w:type': name, 'w:id': i - 1 }, wrap('w:p', wrap('w:r', `<w:${name}/>`))),
)

/** What is left free below a block belongs to it, and above it only to the first and to what follows a table. */
function findSpaces(blocks: readonly Block[], top: number, spaces: Map<Paragraph, Space>): void {
  blocks.forEach((block, i) => {
    const [previous, next] = [blocks[i - 1], blocks[i + 1]]
    if (block.kind === 'table') {
      // Each cell is measured from its own top, as if it were a small page.
      for (const { cells } of block.rows) for (const cell of cells) findSpaces(cell.blocks, topOf(cell), spaces)
      return
    }
    if (previous?.kind === 'paragraph') keepApart(block, previous)
    const isNext = next && !(next.kind === 'paragraph' && next.onNewPage)
    // The room between two paragraphs is written once, as the space after the upper one: if one
    // ends at 100 and the next begins at 112, the first gets 12 after and the second 0 before. A
    // table can't carry such a space, so the paragraph below it takes the distance itself.
    const before = previous?.kind === 'paragraph' || block.onNewPage ? 0 : block.top - (previous?.bottom ?? top)
    // Blocks that overlap give negative distances, which become 0. isBelowList holds for a
    // paragraph that goes on with the item of the one before it, is the last of that item, and
    // begins less than 2 below.
    spaces.set(block, {
      before: Math.max(0, before),
      after: isNext ? Math.max(0, next.top - block.bottom) : 0,
      isBelowList: isItemOf(block, previous) && !isItemOf(block, next) && block.top - previous.bottom < 2,
    })
  })
}

/**
 * Two paragraphs without an item don't belong together, hence the check for undefined. The type
 * predicate lets findSpaces read the bottom of the previous block.
 */
const isItemOf = ({ item }: Paragraph, other: Block | undefined): other is Paragraph =>
  item !== undefined && other?.kind === 'paragraph' && other.item === item

/** Words in the middle of a cell have no room above them that is their own. */
const topOf = ({ align, top, blocks }: Cell) => (align === 'top' ? top : (blocks[0]?.top ?? top))

/**
 * Storing a file and relating to it both come through here, so the names agree: index 0 with type
 * png gives word/media/image1.png.
 */
const pictureAt = (index: number, { type }: NonNullable<PictureFile>) => `word/media/image${index + 1}.${type}`

/** Writes what stands in one part of the file. */
class Writer {
  /**
   * The place in this list is the number in the link's id. An address used twice stands here
   * twice.
   */
  private readonly links: string[] = []
  /**
   * A set, so a picture shown several times in a part gets one relationship.
   */
  private readonly pictures = new Set<number>()

  constructor(
    private readonly page: WrittenPage,
    private readonly files: readonly PictureFile[],
    private readonly looks: Looks,
  ) {}

  /** What the part needs of others. */
  relationships(part: string): Relationship[] {
    const pictures = [...this.pictures].flatMap(index => {
      const file = this.files[index]
      return file ? [relationship(`image${index}`, 'image', part, pictureAt(index, file))] : []
    })
    // Links are marked as external, or their targets would be taken for parts of the package.
    const type = `${namespaces.r}/hyperlink`
    return [...pictures, ...this.links.map((target, i) => ({ id: `link${i}`, type, target, external: true }))]
  }

  /** Two tables would become one without a paragraph between them, and every cell and page ends with a paragraph. */
  blocks(blocks: readonly Block[], top: number, end = filler(1)): string {
    const written = blocks.map((block, i) => {
      if (block.kind === 'paragraph') return this.paragraph(block)
      const previous = blocks[i - 1]
      // A paragraph above already carries the distance as its space after. A table above forces at
      // least 1, and a first table is measured from top: with top 50 and a table at 70, a filler
      // of 20 is written.
      const gap = previous?.kind === 'paragraph' ? 0 : Math.max(previous ? 1 : 0, block.top - (previous?.bottom ?? top))
      return (gap >= 1 ? filler(gap, previous) : '') + this.table(block)
    })
    // An empty list of blocks gets the end too, so an empty cell still has the paragraph that Word
    // demands.
    return written.join('') + (blocks.at(-1)?.kind === 'paragraph' ? '' : end)
  }

  note(paragraph: Paragraph, id: number): string {
    const [first] = paragraph.runs
    // The number 0 stands for the note's own mark, which run writes as a footnoteRef. It borrows
    // the look of the first words; a note without runs gets no mark.
    const number: Run[] = first ? [{ text: ' ', look: { ...first.look, raised: 'superscript' }, note: 0 }] : []
    return el('w:footnote', { 'w:id': id }, this.paragraph({ ...paragraph, runs: [...number, ...paragraph.runs] }))
  }

  private paragraph(paragraph: Paragraph): string {
    const runs = paragraph.runs.map(run => {
      const written = this.run(run, paragraph)
      // Names go through bookmarkOf both here and at the targets below. Changing only one of them
      // would break links within the document.
      if (run.link?.startsWith('#')) return el('w:hyperlink', { 'w:anchor': bookmarkOf(run.link.slice(1)) }, written)
      // push returns the new length, so one less is the place of this link, from which
      // relationships makes the same id.
      return run.link ? el('w:hyperlink', { 'r:id': `link${this.links.push(run.link) - 1}` }, written) : written
    })
    const { targets = [], opens, closes } = paragraph
    const marks = targets.map(
      target =>
        el('w:bookmarkStart', { 'w:id': target, 'w:name': bookmarkOf(target) }) +
        el('w:bookmarkEnd', { 'w:id': target }),
    )
    // A field may open in one paragraph and close in a later one, so the two marks don't depend on
    // each other. What stands between them is the result that Word shows until it updates the
    // field.
    const start =
      opens && fieldMark('begin') + wrap('w:r', wrap('w:instrText', escapeXml(opens))) + fieldMark('separate')
    return wrap('w:p', this.looks.paragraph(paragraph), ...marks, start, ...runs, closes && fieldMark('end'))
  }

  private run(run: Run, paragraph: Paragraph): string {
    if (run.mark) return wrap('w:r', watermark(run, run.mark))
    // Empty when the file is missing; the words of the run are still written then.
    const picture = run.picture === undefined ? '' : this.picture(run.picture)
    if (run.note !== undefined) {
      const mark =
        run.note > 0
          ? el('w:footnoteReference', { 'w:id': run.note })
          : '<w:footnoteRef/><w:t xml:space="preserve"> </w:t>'
      return wrap('w:r', this.looks.text({ ...run, look: { ...run.look, raised: 'superscript' } }, paragraph), mark)
    }
    // The brackets in the pattern keep the separators: a, tab, b gives three pieces, and the tab
    // becomes an element. Empty pieces beside a separator write nothing.
    const text = run.text.split(/([\n\t])/).map(piece => {
      if (piece === '\n') return '<w:br/>'
      return piece === '\t' ? '<w:tab/>' : piece && el('w:t', { 'xml:space': 'preserve' }, escapeXml(piece))
    })
    const written = picture || run.text ? wrap('w:r', this.looks.text(run, paragraph), picture, ...text) : ''
    return run.field ? el('w:fldSimple', { 'w:instr': run.field }, written) : written
  }

  private table({ left, right, rightToLeft, indent, rows }: Table): string {
    const edges = edgesOf(rows)
    // Each width is the distance to the edge on the left: edges at 0, 100 and 250 give columns of
    // 100 and 150.
    const columns = edges.slice(1).map((edge, i) => el('w:gridCol', { 'w:w': twips(edge - (edges[i] ?? 0)) }))
    // In a table marked bidiVisual, Word lays the first column at the right. Edges run from left
    // to right, so grid and cells must both be turned round, or widths and cells would no longer
    // match.
    const ordered = <Part>(parts: Part[]) => (rightToLeft ? parts.toReversed() : parts)
    const width = el('w:tblW', { 'w:w': twips(right - left), 'w:type': 'dxa' })
    const place = el('w:tblInd', { 'w:w': twips(indent), 'w:type': 'dxa' })
    return wrap(
      'w:tbl',
      wrap('w:tblPr', rightToLeft && '<w:bidiVisual/>', width, place, '<w:tblLayout w:type="fixed"/>'),
      wrap('w:tblGrid', ...ordered(columns)),
      ...rows.map(row => this.row({ ...row, cells: ordered(row.cells) }, edges)),
    )
  }

  private row(row: Row, edges: readonly number[]): string {
    const { cells, height, isHead, isWhole } = row
    const { size, margins } = this.page
    const lines = cells.map(({ borders }) => (borders.top?.width ?? 0) + (borders.bottom?.width ?? 0))
    // On a page 1000 high with margins of 100 and lines of 1 above and below, 792 is left. A row
    // without cells makes Math.max give -Infinity, so nothing is limited.
    const most = size.height - margins.top - margins.bottom - Math.max(...lines) - 6 // else an empty page would follow
    const least = height > 0 && el('w:trHeight', { 'w:val': twips(Math.min(height, most)), 'w:hRule': 'atLeast' })
    // A row that may not split must fit on a page. With 792 as the most, a row of 300 may break
    // across pages, as it is over a third, unless isWhole is set.
    const look = wrap(
      'w:trPr',
      height < (isWhole ? most : most / 3) && '<w:cantSplit/>',
      least,
      isHead && '<w:tblHeader/>',
    )
    // The closing paragraph takes withNext from the row, as Word keeps rows together by the
    // paragraphs in them.
    return wrap('w:tr', look, ...cells.map(cell => this.cell(cell, edges, filler(1, row))))
  }

  private cell(cell: Cell, edges: readonly number[], end: string): string {
    const { left, right, span, shade, borders, padding, align, blocks } = cell
    // Counted in grid columns: with edges at 0, 100 and 250, a cell from 0 to 250 gives 2 - 0 and
    // spans two.
    const columns = edgeAt(right, edges) - edgeAt(left, edges)
    const drawn = bordersOf(borders)
    // The schema wants the sides in this order, and likewise the elements of tcPr below in theirs.
    const free = (['top', 'left', 'bottom', 'right'] as const).map(side =>
      el(`w:${side}`, { 'w:w': twips(padding[side]), 'w:type': 'dxa' }),
    )
    const look = wrap(
      'w:tcPr',
      el('w:tcW', { 'w:w': twips(right - left), 'w:type': 'dxa' }),
      columns > 1 && el('w:gridSpan', { 'w:val': columns }),
      span && el('w:vMerge', { 'w:val': span === 'starts' && 'restart' }),
      drawn && wrap('w:tcBorders', drawn),
      shade && shading(shade),
      wrap('w:tcMar', ...free),
      el('w:vAlign', { 'w:val': align }),
    )
    return wrap('w:tc', look, this.blocks(blocks, topOf(cell), end))
  }

  private picture(index: number): string {
    const [picture, file] = [this.page.pictures[index], this.files[index]]
    if (!picture || !file) return ''
    // Noted only when both the picture and its file exist, so that no relationship points to
    // nothing. The link given to writePicture must equal the id made in relationships.
    this.pictures.add(index)
    return writePicture({ ...picture, id: index + 1, link: `image${index}` })
  }
}

/** As Word makes them itself, so that its menu takes them away. */
function watermark({ text, look }: Run, { width, height, turned }: NonNullable<Run['mark']>): string {
  const place = (['horizontal', 'vertical'] as const)
    .map(way => `mso-position-${way}:center;mso-position-${way}-relative:margin`)
    .join(';')
  // From 96 to 72 units an inch: a width of 400 becomes 300.0pt.
  const size = `width:${(width * 0.75).toFixed(1)}pt;height:${(height * 0.75).toFixed(1)}pt`
  // The words are stretched to fill the shape, so the size of 1pt has no effect on how large they
  // look.
  const face = `font-family:"${fontsOf(look.fonts)[hasChinese(text) ? 'ea' : 'latin']}";font-size:1pt`
  // The shape finds its type by the id text. Turning is brought into 0 to 359, so -45 becomes 315.
  return wrap(
    'w:pict',
    el(
      'v:shapetype',
      { id: 'text', coordsize: '21600,21600', 'o:spt': 136, path: 'm,l21600,m,21600l21600,21600e' },
      '<v:path textpathok="t"/><v:textpath on="t" fitshape="t"/>',
    ),
    el(
      'v:shape',
      {
        ...{ id: 'PowerPlusWaterMarkObject1', type: '#text', fillcolor: `#${look.color}`, stroked: 'f' },
        style: `position:absolute;${size};rotation:${(turned + 360) % 360};z-index:-1;${place}`,
      },
      el('v:textpath', { style: face + (look.bold ? ';font-weight:bold' : ''), string: text }),
    ),
  )
}

const fieldMark = (kind: string) => wrap('w:r', el('w:fldChar', { 'w:fldCharType': kind }))

/** A paragraph that only keeps a distance. */
function filler(height: number, { withNext }: Kept = {}, section = ''): string {
  // The exact line height makes the distance, whatever the font. A section goes last in the
  // paragraph's properties and ends with that paragraph.
  const spacing = el('w:spacing', { 'w:before': 0, 'w:after': 0, 'w:line': twips(height), 'w:lineRule': 'exact' })
  return wrap('w:p', wrap('w:pPr', withNext && '<w:keepNext/>', spacing, '<w:rPr><w:sz w:val="2"/></w:rPr>', section))
}

/** Where the columns of a table begin and end, in all its rows. */
function edgesOf(rows: readonly Row[]): number[] {
  const all = rows.flatMap(({ cells }) => cells.flatMap(({ left, right }) => [left, right])).sort((a, b) => a - b)
  // Edges at most 2 from their neighbour count as one: 0, 100, 101, 250 becomes 0, 100, 250.
  // Without this, uneven rows would make very thin columns.
  return all.filter((edge, i) => i === 0 || edge - (all[i - 1] ?? 0) > 2)
}

function edgeAt(place: number, edges: readonly number[]): number {
  // Allows the same 2 as edgesOf, so a cell that begins at 99 still finds the edge at 100.
  return edges.findLastIndex(edge => edge <= place + 2)
}

/** Known by their names only when they are exact: A4, Letter, A5, A3. */
const portraits = [
  [11906, 16838],
  [12240, 15840],
  [8391, 11906],
  [16838, 23811],
]
const papers = [...portraits, ...portraits.map(sides => sides.toReversed())]

/** Each change between upright and lying paper begins a section. All but the last one end with a paragraph that has it. */
function sectionsOf(page: WrittenPage, writer: Writer): string[] {
  // Blocks that are upright, upright, turned, upright give the starts 0, 2 and 3.
  const starts = page.blocks.flatMap((block, i) => (i === 0 || block.turned !== page.blocks[i - 1]?.turned ? i : []))
  // A page without blocks still needs one section for its paper and margins.
  if (starts.length === 0) starts.push(0)
  const { size, margins, top } = page
  // The remainder tells how far the last page is filled. With room for 900, text that ends 1700
  // below the top fills 800 of it, more than 720, so the page counts as full and ends with a tiny
  // filler.
  const room = size.height - margins.top - margins.bottom
  // Below a last table people go on writing. On a full page, a whole line would begin another one.
  const isFull = ((page.blocks.at(-1)?.bottom ?? top) - top) % room > room * 0.8
  return starts.map((start, i) => {
    const blocks = page.blocks.slice(start, starts[i + 1])
    const section = sectionOf(page, blocks[0]?.turned === true, i === 0)
    const isLast = i === starts.length - 1
    // A later section begins on a new page, so it is measured from its own first block; measured
    // from the top of the document, a table there would get a huge filler above it.
    const written = writer.blocks(
      blocks,
      i === 0 ? top : (blocks[0]?.top ?? 0),
      isLast && !isFull ? '<w:p/>' : undefined,
    )
    return written + (isLast ? section : filler(1, {}, section))
  })
}

function sectionOf({ size, margins, edges }: WrittenPage, isTurned: boolean, isFirst: boolean): string {
  const [width, height] = isTurned ? [size.height, size.width] : [size.width, size.height]
  const sides = [width, height].map(twips)
  // Both sides must be less than 30 twentieths of a point off. Sides of 11910 and 16845 differ by
  // 4 and 7, so 11906 and 16838 are written; other paper keeps its own measure.
  const paper = papers.find(known => known.every((side, i) => Math.abs(side - (sides[i] ?? 0)) < 30)) ?? sides
  const [top, right, bottom, left] = [margins.top, margins.right, margins.bottom, margins.left].map(twips)
  // The first edge of this kind that has something in it decides for the section; without one, 30
  // is used.
  const distance = (of: Edge['kind']) =>
    Math.max(0, twips(edges.find(({ kind, blocks }) => kind === of && blocks.length > 0)?.distance ?? 30))
  // Word shows edges for a first page only where titlePg is set. It stands in the first section
  // alone, or each change of paper would bring the first page's edges again.
  return wrap(
    'w:sectPr',
    ...edges.map(({ kind, pages }, i) => el(`w:${kind}Reference`, { 'w:type': pages, 'r:id': `edge${i}` })),
    el('w:pgSz', { 'w:w': paper[0], 'w:h': paper[1], 'w:orient': width > height && 'landscape' }),
    el('w:pgMar', {
      ...{ 'w:top': top, 'w:right': right, 'w:bottom': bottom, 'w:left': left },
      ...{ 'w:header': distance('header'), 'w:footer': distance('footer'), 'w:gutter': 0 },
    }),
    isFirst && edges.some(({ pages }) => pages === 'first') && '<w:titlePg/>',
  )
}
