/*
 * Writes a measured page as a Word package: body, styles, lists, settings, pictures and links.
 * writeWord first works out the space around each paragraph, then lets Writer turn blocks, tables
 * and cells into XML, calling itself for the blocks inside cells. While it writes, Writer collects
 * link targets and asks Looks for the properties of paragraphs and runs, so the body has to be
 * finished before the styles and relationships are put together. Pictures, links and lists are
 * tied to their definitions by ids made from their index.
 */
import { el, escapeXml, namespaces, schemas, wrap } from '../../../shared/office/write-xml'
import { OfficePackage, relationship } from '../../shell/disk/office-package'
import type { Block, Cell, List, Paragraph, Row, Run, Table, WrittenPage } from '../in-page/records'
import { bordersOf, Looks, type Space, shading, twips } from './word-looks'

/** A picture's file; null for one that could not be had. */
export type PictureFile = { bytes: Uint8Array; type: 'png' | 'jpeg' } | null

const document = 'word/document.xml'
const prefixes = {
  'xmlns:w': `${schemas}/wordprocessingml/2006/main`,
  'xmlns:r': namespaces.r,
  'xmlns:wp': `${schemas}/drawingml/2006/wordprocessingDrawing`,
}
/**
 * Every part gets the same prefixes; those for drawings are declared inside each picture instead.
 */
const root = (name: string, ...inner: (string | false | undefined)[]) => el(name, prefixes, ...inner)

/** Else Word opens it as a file of its older versions. */
const settings =
  '<w:displayBackgroundShape/><w:compat><w:compatSetting w:name="compatibilityMode" w:uri="http://schemas.microsoft.com/office/word" w:val="15"/></w:compat>'

/**
 * An entry of files belongs to the entry of page.pictures with the same index, so a picture that
 * failed must stay in the list as null.
 */
export function writeWord(page: WrittenPage, files: readonly PictureFile[]): OfficePackage {
  const spaces = new Map<Paragraph, Space>()
  findSpaces(page.blocks, page.margins.top, spaces)
  const looks = new Looks(page, spaces)
  const writer = new Writer(page, files, looks)
  // Keep this before looks.write() and writer.links: writing the body calls looks for its
  // paragraphs and runs, and fills links.
  const body = writer.blocks(page.blocks, page.margins.top)
  // Each key serves as file name, content type and relationship id and type, so it must be Word's
  // own name for that part.
  const parts = {
    styles: root('w:styles', looks.write()),
    numbering: root('w:numbering', writeLists(page.lists)),
    settings: root('w:settings', settings),
  }
  const file = new OfficePackage()
  for (const [kind, xml] of Object.entries(parts)) file.putXml(`word/${kind}.xml`, xml, `wordprocessingml.${kind}+xml`)
  // Null entries are skipped without moving the others: with files 0 and 2 present, the ids are
  // image0 and image2, which is what Writer puts into r:embed.
  const pictures = files.flatMap((picture, i) => {
    if (!picture) return []
    const part = `word/media/image${i + 1}.${picture.type}`
    file.put(part, picture.bytes)
    return [relationship(`image${i}`, 'image', document, part)]
  })
  const links = writer.links.map((target, i) => ({
    ...{ id: `link${i}`, type: `${namespaces.r}/hyperlink` },
    ...{ target, external: true },
  }))
  // Word shows the page's color only together with displayBackgroundShape, which stands in the
  // settings.
  const xml = root(
    'w:document',
    page.shade && el('w:background', { 'w:color': page.shade }),
    wrap('w:body', body, sectionOf(page)),
  )
  const known = Object.keys(parts).map(kind => relationship(kind, kind, document, `word/${kind}.xml`))
  file.putXml(document, xml, 'wordprocessingml.document.main+xml', [...known, ...pictures, ...links])
  // The empty source is the package itself; this relationship tells Word which part is the main
  // document.
  file.setRelationships('', [relationship('document', 'officeDocument', '', document)])
  return file
}

/** What is left free below a block belongs to it, and above it only to the first and to what follows a table. */
function findSpaces(blocks: readonly Block[], top: number, spaces: Map<Paragraph, Space>): void {
  // With a paragraph ending at 100 and the next starting at 112, the first gets 12 after and the
  // second 0 before, so no gap counts twice. Overlaps are cut to 0, and nothing is left free ahead
  // of a paragraph that opens a new page. The map is keyed by the Paragraph objects themselves, so
  // they mustn't be copied on the way to Looks.
  blocks.forEach((block, i) => {
    const [previous, next] = [blocks[i - 1], blocks[i + 1]]
    if (block.kind === 'table') {
      for (const { cells } of block.rows) for (const cell of cells) findSpaces(cell.blocks, topOf(cell), spaces)
      return
    }
    const isNext = next && !(next.kind === 'paragraph' && next.onNewPage)
    const before = previous?.kind === 'paragraph' || block.onNewPage ? 0 : block.top - (previous?.bottom ?? top)
    spaces.set(block, { before: Math.max(0, before), after: isNext ? Math.max(0, next.top - block.bottom) : 0 })
  })
}

/** Words in the middle of a cell have no room above them that is their own. */
const topOf = ({ align, top, blocks }: Cell) => (align === 'top' ? top : (blocks[0]?.top ?? top))

class Writer {
  readonly links: string[] = []
  private drawings = 0

  constructor(
    private readonly page: WrittenPage,
    private readonly files: readonly PictureFile[],
    private readonly looks: Looks,
  ) {}

  /** Two tables would become one without a paragraph between them, and every cell and page ends with a paragraph. */
  blocks(blocks: readonly Block[], top: number): string {
    const written = blocks.map((block, i) => {
      if (block.kind === 'paragraph') return this.paragraph(block)
      const previous = blocks[i - 1]
      // After a paragraph the distance is already in that paragraph's space. After another table
      // it is at least 1, so a filler is written even when the two touch; a first table gets one
      // only if it starts lower than top.
      const gap = previous?.kind === 'paragraph' ? 0 : Math.max(previous ? 1 : 0, block.top - (previous?.bottom ?? top))
      return (gap >= 1 ? filler(gap) : '') + this.table(block)
    })
    // Also covers a cell without any blocks, which Word wouldn't accept empty.
    return written.join('') + (blocks.at(-1)?.kind === 'paragraph' ? '' : filler(1))
  }

  private paragraph(paragraph: Paragraph): string {
    const runs = paragraph.runs.map(run => {
      const written = this.run(run, paragraph)
      // push returns the new length, so the first link becomes link0, the id that writeWord gives
      // to the same index. Each linked run has an entry of its own, even for a repeated target.
      return run.link ? el('w:hyperlink', { 'r:id': `link${this.links.push(run.link) - 1}` }, written) : written
    })
    return wrap('w:p', this.looks.paragraph(paragraph), ...runs)
  }

  private run(run: Run, paragraph: Paragraph): string {
    const picture = run.picture === undefined ? '' : this.picture(run.picture)
    // The group in the pattern keeps the separators: a, line break, b come out as three pieces.
    // Word would ignore raw breaks in w:t and, without xml:space, drop spaces at its ends.
    const text = run.text.split(/([\n\t])/).map(piece => {
      if (piece === '\n') return '<w:br/>'
      return piece === '\t' ? '<w:tab/>' : piece && el('w:t', { 'xml:space': 'preserve' }, escapeXml(piece))
    })
    return picture || run.text ? wrap('w:r', this.looks.text(run, paragraph), picture, ...text) : ''
  }

  private table({ left, right, rightToLeft, indent, rows }: Table): string {
    // One grid for all rows: edges at 0, 100 and 250 give columns of 100 and 150.
    const edges = edgesOf(rows)
    const columns = edges.slice(1).map((edge, i) => el('w:gridCol', { 'w:w': twips(edge - (edges[i] ?? 0)) }))
    // With bidiVisual Word puts the first cell at the right, so columns and cells, measured from
    // the left, are both turned round.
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

  private row({ cells, height, isHead }: Row, edges: readonly number[]): string {
    const { size, margins } = this.page
    const lines = cells.map(({ borders }) => (borders.top?.width ?? 0) + (borders.bottom?.width ?? 0))
    // The room for one row on a page. With a page of 1123, margins of 96 and no borders it is 925.
    const most = size.height - margins.top - margins.bottom - Math.max(...lines) - 6 // else an empty page would follow
    const least = height > 0 && el('w:trHeight', { 'w:val': twips(Math.min(height, most)), 'w:hRule': 'atLeast' })
    // Rows below a third of that room, about 308 in the same example, stay in one piece. Taller
    // ones may break across pages, since moving them whole would leave large gaps.
    const look = wrap('w:trPr', height < most / 3 && '<w:cantSplit/>', least, isHead && '<w:tblHeader/>')
    return wrap('w:tr', look, ...cells.map(cell => this.cell(cell, edges)))
  }

  private cell(cell: Cell, edges: readonly number[]): string {
    const { left, right, span, shade, borders, padding, align, blocks } = cell
    // Columns are counted by edges: with edges at 0, 100 and 250, a cell from 0 to 250 spans 2.
    const columns = edgeAt(right, edges) - edgeAt(left, edges)
    const drawn = bordersOf(borders)
    const free = (['top', 'left', 'bottom', 'right'] as const).map(side =>
      el(`w:${side}`, { 'w:w': twips(padding[side]), 'w:type': 'dxa' }),
    )
    // The schema fixes the order of these elements, from width to vertical alignment; Word may
    // refuse a file that has them in another.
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
    return wrap('w:tc', look, this.blocks(blocks, topOf(cell)))
  }

  private picture(index: number): string {
    const [picture, file] = [this.page.pictures[index], this.files[index]]
    // The run then keeps only its text. No number is used up, as the count rises after this check.
    if (!picture || !file) return ''
    const { width, height, beside, name } = picture
    const id = ++this.drawings
    // From pixels to the units of drawings, 914400 to the inch: 9525 for each of 96 pixels.
    const [cx, cy] = [width, height].map(length => Math.round(length * 9525))
    const known = { id, name: `Picture ${id}`, descr: name || undefined }
    const shown = el(
      'pic:pic',
      { 'xmlns:pic': pictures },
      wrap('pic:nvPicPr', el('pic:cNvPr', known), '<pic:cNvPicPr/>'),
      wrap('pic:blipFill', el('a:blip', { 'r:embed': `image${index}` }), '<a:stretch><a:fillRect/></a:stretch>'),
      wrap(
        'pic:spPr',
        wrap('a:xfrm', '<a:off x="0" y="0"/>', el('a:ext', { cx, cy })),
        '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>',
      ),
    )
    const graphic = el('a:graphic', { 'xmlns:a': namespaces.a }, el('a:graphicData', { uri: pictures }, shown))
    const extent = el('wp:extent', { cx, cy })
    const described = el('wp:docPr', known)
    // Without beside, the picture stands in the line like a letter. Otherwise it is anchored to
    // its paragraph at that side of the column, and text flows around it.
    if (!beside) return wrap('w:drawing', wrap('wp:inline', extent, described, graphic))
    return wrap(
      'w:drawing',
      el(
        'wp:anchor',
        {
          ...{ distT: 0, distB: 0, distL: 114300, distR: 114300, simplePos: 0, relativeHeight: id },
          ...{ behindDoc: 0, locked: 0, layoutInCell: 1, allowOverlap: 1 },
        },
        '<wp:simplePos x="0" y="0"/>',
        el('wp:positionH', { relativeFrom: 'column' }, wrap('wp:align', beside)),
        '<wp:positionV relativeFrom="paragraph"><wp:posOffset>0</wp:posOffset></wp:positionV>',
        extent,
        '<wp:wrapSquare wrapText="bothSides"/>',
        described,
        graphic,
      ),
    )
  }
}

const pictures = `${schemas}/drawingml/2006/picture`

/** A paragraph that only keeps a distance. */
function filler(height: number): string {
  // An exact line height lets the paragraph be lower than a line of text would be; the tiny font
  // size of one point suits that.
  const spacing = el('w:spacing', { 'w:before': 0, 'w:after': 0, 'w:line': twips(height), 'w:lineRule': 'exact' })
  return wrap('w:p', wrap('w:pPr', spacing, '<w:rPr><w:sz w:val="2"/></w:rPr>'))
}

/** Where the columns of a table begin and end, in all its rows. */
function edgesOf(rows: readonly Row[]): number[] {
  const all = rows.flatMap(({ cells }) => cells.flatMap(({ left, right }) => [left, right])).sort((a, b) => a - b)
  // Edges up to 2 apart are one, kept at the smallest: 0, 100, 101, 250 becomes 0, 100, 250.
  // Otherwise rounding would create sliver columns.
  return all.filter((edge, i) => i === 0 || edge - (all[i - 1] ?? 0) > 2)
}

/**
 * Uses the same tolerance as edgesOf, so 101 finds the edge at 100. The place must come from the
 * rows that the edges were made of.
 */
function edgeAt(place: number, edges: readonly number[]): number {
  return edges.findLastIndex(edge => edge <= place + 2)
}

/** Formats of numbers, by the names of style sheets. */
const numberFormats: Record<string, string> = {
  decimal: 'decimal',
  'decimal-leading-zero': 'decimalZero',
  'lower-alpha': 'lowerLetter',
  'lower-latin': 'lowerLetter',
  'upper-alpha': 'upperLetter',
  'upper-latin': 'upperLetter',
  'lower-roman': 'lowerRoman',
  'upper-roman': 'upperRoman',
  'cjk-decimal': 'chineseCounting',
  'cjk-ideographic': 'chineseCounting',
  'simp-chinese-informal': 'chineseCounting',
  'trad-chinese-informal': 'chineseCounting',
}
const bullets: Record<string, string> = { disc: '•', circle: '◦', square: '▪' }

const hanging = 24

/** Each list counts for itself, and has all levels, so that its items can be moved in and out. */
function writeLists(lists: readonly List[]): string {
  const definitions = lists.map(({ level, style, start, indent }, i) => {
    const format = numberFormats[style]
    // Other styles may be a quoted mark, taken without its quotes and trailing blanks; whatever
    // remains unknown or empty becomes a plain bullet.
    const mark = bullets[style] ?? (/^["'](.*?)\s*["']$/.exec(style)?.[1] || '•')
    const levels = [0, 1, 2, 3, 4, 5, 6, 7, 8].map(at => {
      // The list's measured indent belongs to its own level, and others lie 24 apart from it:
      // level 1 at 48 puts level 0 at 24 and level 2 at 72. It never falls below 24, or the mark
      // would hang out of the text area.
      const left = Math.max(hanging, indent + (at - level) * hanging)
      return el(
        'w:lvl',
        { 'w:ilvl': at },
        el('w:start', { 'w:val': at === level ? start : 1 }),
        el('w:numFmt', { 'w:val': format ?? 'bullet' }),
        el('w:lvlText', { 'w:val': format ? `%${at + 1}${format === 'chineseCounting' ? '、' : '.'}` : mark }),
        '<w:lvlJc w:val="left"/>',
        wrap('w:pPr', el('w:ind', { 'w:left': twips(left), 'w:hanging': twips(hanging) })),
      )
    })
    return el('w:abstractNum', { 'w:abstractNumId': i }, '<w:multiLevelType w:val="hybridMultilevel"/>', ...levels)
  })
  // Numbers start at 1, because numId 0 means no list in Word. The definitions must come before
  // the w:num elements that refer to them.
  const numbers = lists.map((_, i) => el('w:num', { 'w:numId': i + 1 }, el('w:abstractNumId', { 'w:val': i })))
  return [...definitions, ...numbers].join('')
}

/** Known by their names only when they are exact: A4, Letter, A5, A3. */
const portraits = [
  [11906, 16838],
  [12240, 15840],
  [8391, 11906],
  [16838, 23811],
]
const papers = [...portraits, ...portraits.map(sides => sides.toReversed())]

function sectionOf({ size: { width, height }, margins }: WrittenPage): string {
  const sides = [width, height].map(twips)
  // Measured sides are rounded, so both may be off by less than 30: 11910 by 16845 becomes A4's
  // 11906 by 16838. A size that matches nothing is written as measured.
  const paper = papers.find(known => known.every((side, i) => Math.abs(side - (sides[i] ?? 0)) < 30)) ?? sides
  const [top, right, bottom, left] = [margins.top, margins.right, margins.bottom, margins.left].map(twips)
  return wrap(
    'w:sectPr',
    el('w:pgSz', { 'w:w': paper[0], 'w:h': paper[1], 'w:orient': width > height && 'landscape' }),
    el('w:pgMar', {
      ...{ 'w:top': top, 'w:right': right, 'w:bottom': bottom, 'w:left': left },
      ...{ 'w:header': 450, 'w:footer': 450, 'w:gutter': 0 },
    }),
  )
}
