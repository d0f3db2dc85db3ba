/*
 * Turns the parts of a Word file into HTML, either as a fragment for a preview or as a whole page
 * for print. openWord unpacks the file and hands out the body, its closing section, the styles,
 * and two functions: one makes a WordPage, the other renders a header or footer with it. A
 * WordPage walks the XML tree downwards from blocks through paragraphs and tables to runs, and
 * comes back to blocks for table cells and text boxes. All WordPages of one document share its
 * styles and lists, while each has its own pictures and text budget. Helpers below the class
 * unwrap elements, work out table geometry and convert lengths and colours.
 */
import { lookUp } from '../../shared/look-up'
import { isOn, numberOf, readStyles, valueIn, type WordStyle, type WordStyles } from '../../shared/office/word-styles'
import {
  allInside,
  attributeOf,
  childOf,
  elementsOf,
  parseXml,
  textInside,
  type XmlElement,
} from '../../shared/office/xml'
import { luminance } from '../../shared/slides/colors'
import { isChineseFace, plainFaceName, resolveFont, sansFont, standIns } from '../../shared/slides/fonts'
import { translate } from '../../shared/texts/translate'
import { entryOfKind, relationshipsOf } from './relationships'
import { TextBudget } from './text-budget'
import { mainPart } from './word'
import { readLists, type WordLists } from './word-lists'
import wordPageStyle from './word-page.css?raw'
import { wordPictures } from './word-pictures'
import { openZip } from './zip'

/**
 * A Word document for the preview: headings, lists, tables and pictures, between what stands above and below its pages.
 * The caller cleans the HTML before it shows it.
 */
export function docxToHtml(bytes: Uint8Array): string {
  const { body, page, edge } = openWord(bytes)
  const [header, footer] = (['header', 'footer'] as const).map(kind => {
    const { html } = edge(kind)
    // With all tags but pictures removed, an edge of empty paragraphs comes down to nothing and is
    // dropped. A letterhead that is only a logo stays, as its img tag survives the test.
    return html.replace(/<(?!img)[^<>]*>/g, '').trim() ? `<${kind} class="doc-edge">${html}</${kind}>` : ''
  })
  return [header, body && page().blocks(body), footer].filter(Boolean).join('\n')
}

/** A whole web page that prints like the document: on its paper, and under its letterhead. */
export function docxToPrint(bytes: Uint8Array): string {
  // Only print passes real page breaks. The preview leaves them at the empty string, so breaks
  // vanish there.
  const { body, section, styles, page, edge } = openWord(bytes, pageBreak)
  const letterhead = edge('header').html
  // The footer is needed as XML here: its words go into a CSS margin box, which takes strings and
  // counters but no HTML.
  const footer = edge('footer').element
  const [width, height] = pointsOf(childOf(section, 'w:pgSz'), ['w', 'h'])
  const margins = pointsOf(childOf(section, 'w:pgMar'), ['top', 'right', 'bottom', 'left', 'header'])
  // These defaults, in points, stand in for margins that are missing or unreadable. A margin of 0
  // is kept.
  const [top = 57, right = 57, bottom = 57, left = 57, above = 36] = margins
  // The first page starts higher, at the header's distance from the edge, and the header fills at
  // least the rest. With top 72 and header 36 it is at least 36pt high, so the body begins at 72
  // as on other pages, and a taller letterhead pushes it down. Default size is in half points,
  // hence the division by 2.
  const style = `${wordPageStyle}
    * { box-sizing: border-box; margin: 0 }
    :root { --paper: #fff; --on-paper: #000 }
    @page { size: ${width && height ? `${width}pt ${height}pt` : 'A4'}; margin: ${top}pt ${right}pt ${bottom}pt ${left}pt;
      ${footer && footerRule(footer)} }
    ${letterhead && `@page :first { margin-top: ${above}pt } header { min-height: ${Math.max(0, top - above)}pt }`}
    .docx-page { font: ${styles.defaultSize / 2}pt/1.4 Calibri, Carlito, Arial, sans-serif }
    .docx-page > * { content-visibility: visible }
    tr, img { break-inside: avoid }
    h1, h2, h3, h4, h5, h6 { break-after: avoid }`
  const content = `${letterhead && `<header>${letterhead}</header>`}${body ? page().blocks(body) : ''}`
  return `<!doctype html><style>${style}</style><article class="docx-page">${content}</article>`
}

/** A footer's words, with the numbers of the pages, in the margin below each. */
function footerRule(footer: XmlElement): string {
  const pieces: string[] = []
  // Word spreads a field over several runs: begin, pieces of the instruction, separate, the result
  // last worked out, end. The instruction is gathered until "separate", and `isResult` then hides
  // the stored page number, which the counter replaces.
  let [instruction, isResult] = ['', false]
  // "NUMPAGES" becomes the CSS counter "pages" and "PAGE" becomes "page". The word boundaries keep
  // out longer names such as "SECTIONPAGES".
  const counterFor = (field = '') =>
    /\b(?:NUM)?PAGES?\b/.exec(field)?.[0].replace('NUMPAGES', 'pages').replace('PAGE', 'page')
  const visit = (parent: XmlElement) => {
    for (const child of elementsOf(parent)) {
      const kind = attributeOf(child.attributes, 'w:fldCharType')
      // A simple field has its whole instruction in one attribute. If that asks for a page number,
      // its children are not visited, as they hold the stored result. Other fields show their
      // stored result as plain words.
      const counter = counterFor(kind === 'separate' ? instruction : attributeOf(child.attributes, 'w:instr'))
      if (counter) pieces.push(`counter(${counter})`)
      if (kind) isResult = kind === 'separate' && Boolean(counter)
      if (kind === 'begin') instruction = ''
      // JSON quoting makes a CSS string of the words. "<" is written as a CSS escape, because a
      // closing style tag in the footer's text would otherwise end the style sheet. The space
      // after the escape belongs to it: without it, a following "b" would be read as one more hex
      // digit.
      if (child.name === 'w:instrText') instruction += textInside(child)
      else if (child.name === 'w:tab') pieces.push('" "')
      else if (child.name === 'w:t' && !isResult)
        pieces.push(JSON.stringify(textInside(child)).replaceAll('<', '\\3c '))
      else if (!counter && child.name !== 'w:pPr') visit(child)
    }
  }
  visit(footer)
  // The first alignment found counts for the whole footer, and whatever is neither centred nor
  // right goes to the left.
  const [align] = allInside(footer, 'w:jc').map(valueIn)
  const place = align === 'center' || align === 'right' ? align : 'left'
  return pieces.length > 0
    ? `@bottom-${place} { content: ${pieces.join(' ')}; font: 9pt Calibri, Carlito, sans-serif }`
    : ''
}

/** Word counts in twentieths of a point. */
function pointsOf(element: XmlElement | undefined, names: string[]): (number | undefined)[] {
  return names.map(name => {
    // A missing element gives NaN and so undefined, which lets the caller's defaults apply. Word
    // may write a negative margin, of which only the size counts here: -1440 gives 72.
    const length = Number(element && attributeOf(element.attributes, `w:${name}`))
    return Number.isFinite(length) ? Math.abs(length) / 20 : undefined
  })
}

/**
 * A span, since it also lands inside paragraphs: there a div would make the HTML parser close the
 * paragraph early.
 */
const pageBreak = '<span style="display:block;break-before:page"></span>'

function openWord(bytes: Uint8Array, pageBreak = '') {
  const zip = openZip(bytes)
  const { entry, xml } = mainPart(zip)
  const related = relationshipsOf(zip, entry)
  const [body] = allInside(parseXml(xml), 'w:body')
  const styles = readStyles(zip.text(entryOfKind(related, 'styles', 'word/styles.xml')))
  const lists = readLists(zip.text(entryOfKind(related, 'numbering', 'word/numbering.xml')))
  // Picture ids are only unique within one part, so a header or footer needs its own relationships
  // in place of the body's.
  const page = (pictures = related) => new WordPage(styles, lists, wordPictures(zip, pictures), pageBreak)
  // The settings of the last section stand directly in the body. Those of earlier sections are
  // inside paragraphs and are not looked at, so the last section's paper and edges serve the whole
  // document.
  const section = elementsOf(body).findLast(({ name }) => name === 'w:sectPr')

  /** What stands above the first page, or below all others. */
  const edge = (kind: 'header' | 'footer') => {
    // Where the section has a title page, its header is the one above the first page. Footers come
    // from the default kind, as they stand below all pages.
    const pages = kind === 'header' && isOn(childOf(section, 'w:titlePg')) ? 'first' : 'default'
    const named = elementsOf(section).find(
      ({ name, attributes }) => name === `w:${kind}Reference` && attributeOf(attributes, 'w:type') === pages,
    )
    const place = named && related.find(({ id }) => id === attributeOf(named.attributes, 'r:id'))?.entry
    const [element] = place ? allInside(parseXml(zip.text(place) ?? ''), kind === 'header' ? 'w:hdr' : 'w:ftr') : []
    return { element, html: element && place ? page(relationshipsOf(zip, place)).blocks(element) : '' }
  }
  return { body, section, styles, page, edge }
}

/** Elements that only wrap what the reader sees: words, paragraphs, and the rows and cells of a form. */
const wrappers = new Set(
  'w:hyperlink w:ins w:moveTo w:smartTag w:sdt w:sdtContent w:fldSimple w:customXml w:dir w:bdo'.split(' '),
)

/**
 * Looked up before `wrappers`, which also has w:ins. Deleted text is not in `wrappers`, so only
 * inLine shows it. Of moved text, w:moveTo is a wrapper and w:moveFrom is neither, so the words
 * appear once, at their new place.
 */
const revisions: Record<string, string> = { 'w:ins': 'ins', 'w:del': 'del' }

/**
 * Left is the default and needs no style, and centring is done with a class.
 */
const alignments: Record<string, string> = { right: 'right', end: 'right', both: 'justify', distribute: 'justify' }

/**
 * Sizes are in half points, colours are hex digits without "#", and `faces` is a finished
 * font-family list.
 */
interface RunLook {
  size?: number
  color?: string
  highlight?: string
  faces?: string
}

/** What a paragraph itself says of its lines. */
function linesOf(properties: XmlElement | undefined): string[] {
  // A setting that is missing doesn't come out above 0, so the comparisons below fail and no style
  // is written for it.
  const of = (element: string, name: string) =>
    Number(attributeOf(childOf(properties, element)?.attributes ?? '', `w:${name}`))
  const rule = attributeOf(childOf(properties, 'w:spacing')?.attributes ?? '', 'w:lineRule') ?? 'auto'
  // An indent in characters is in hundredths and wins over one in twentieths of a point: 200 gives
  // 2em, while 480 in `firstLine` gives 24pt.
  const [line, letters, first] = [
    of('w:spacing', 'line'),
    of('w:ind', 'firstLineChars') / 100,
    of('w:ind', 'firstLine'),
  ]
  // With the rule "auto", `line` counts 240ths of a line, so 240 gives 1.20 and 360 gives 1.80.
  // Under other rules it is a length, and is left out.
  return [
    line > 0 && rule === 'auto' ? `line-height:${(line / 200).toFixed(2)}` : '', // a single line is 1.2 times the letters high
    letters > 0 ? `text-indent:${letters}em` : first > 0 ? `text-indent:${first / 20}pt` : '',
  ].filter(Boolean)
}

/** Those that the words themselves name, for a style sheet. */
function facesOf(fonts: XmlElement | undefined): string {
  // The Latin face comes first, because browsers take the first face that has a letter, and
  // Chinese faces usually have Latin letters of their own.
  const names = ['w:ascii', 'w:eastAsia'].map(name => plainFaceName(attributeOf(fonts?.attributes ?? '', name) ?? ''))
  const lists = names.map(name =>
    isChineseFace(name) ? resolveFont(name, sansFont).css : name && [`'${name}'`, ...standIns(name)].join(','),
  )
  // The set drops the second list if both names lead to the same one. Double quotes have to go,
  // since the result stands in a style attribute that they would end.
  return [...new Set(lists)].filter(Boolean).join(',').replaceAll('"', '')
}

/**
 * Renders one part of the document. List markers are requested one by one as items are met, so
 * content has to be visited once and in document order.
 */
class WordPage {
  /**
   * Made without a limit of its own, so a part with more than 20 million characters fails with an
   * error instead of being cut short.
   */
  private readonly budget = new TextBudget()

  constructor(
    private readonly styles: WordStyles,
    private readonly lists: WordLists,
    private readonly picture: ReturnType<typeof wordPictures>,
    private readonly pageBreak: string,
  ) {}

  /** The HTML of all that stands in the body, a cell or a text box. */
  blocks(parent: XmlElement): string {
    // Paragraphs and tables inside content controls or insertions are lifted out of them first.
    // Other elements, such as section settings, give an empty string and are filtered out.
    return shownIn(parent)
      .map(child => {
        const isNewPage = isOn(childOf(child, 'w:pPr', 'w:pageBreakBefore'))
        if (child.name === 'w:p') return (isNewPage ? this.pageBreak : '') + this.paragraph(child)
        return child.name === 'w:tbl' ? this.table(child) : ''
      })
      .filter(Boolean)
      .join('\n')
  }

  private paragraph(paragraph: XmlElement): string {
    const properties = childOf(paragraph, 'w:pPr')
    // The style fills in what the paragraph leaves open: alignment, list and level here, and bold,
    // italic, size and colour in its runs.
    const style = this.styles.resolve(valueIn(childOf(properties, 'w:pStyle')))
    const content = this.inLine(paragraph, style)
    const wanted = valueIn(childOf(properties, 'w:jc')) ?? style.align ?? ''
    const centred = wanted === 'center' ? ' class="c"' : ''
    const alignment = lookUp(alignments, wanted)
    const looks = [alignment && `text-align:${alignment}`, ...linesOf(properties)].filter(Boolean).join(';')
    const align = looks && ` style="${looks}"`

    // Lower case lets "Heading 1" and "heading 1" match alike. Levels 7 to 9 have no HTML heading
    // and go on below as list items or plain paragraphs.
    const name = style.name.toLowerCase()
    if (name === 'title' || name === '标题') return `<h1 class="doc-title">${content}</h1>`
    if (name === 'subtitle' || name === '副标题') return `<p class="doc-subtitle">${content}</p>`
    const heading = /^(?:heading|标题) *([1-6])$/.exec(name)?.[1]
    if (heading) return `<h${heading}${centred}${align}>${content}</h${heading}>`
    // Word writes list 0 to take a paragraph out of its style's list. As "0" is a value, `??`
    // keeps it and doesn't fall back to the style.
    const list = valueIn(childOf(properties, 'w:numPr', 'w:numId')) ?? style.list
    if (list && this.lists.has(list)) {
      const level = numberOf(childOf(properties, 'w:numPr', 'w:ilvl')) ?? style.level ?? 0
      return this.listItem(list, level, align, content)
    }
    // An empty paragraph is kept as an element of its own, since people use them as vertical
    // space.
    return content ? `<p${centred}${align}>${content}</p>` : '<p class="empty"></p>'
  }

  /** What was put in or taken out is marked until somebody has agreed to it. */
  private inLine(parent: XmlElement, style: WordStyle): string {
    return elementsOf(parent)
      .map(child => {
        if (child.name === 'w:r') return this.run(child, style)
        const revision = lookUp(revisions, child.name)
        // Properties, bookmarks and other elements without words end here.
        if (!revision && !wrappers.has(child.name) && child.name !== 'mc:AlternateContent') return ''
        // Of alternative forms only one is followed, or the words would appear twice. An ordinary
        // wrapper has neither form and is read itself.
        const form = childOf(child, 'mc:Choice') ?? childOf(child, 'mc:Fallback') ?? child
        const content = this.inLine(form, style)
        return revision && content ? `<${revision}>${content}</${revision}>` : content
      })
      .join('')
  }

  private listItem(list: string, level: number, align: string, content: string): string {
    const marker = this.lists.nextMarker(list, level)
    // Letters, digits, Chinese characters and circled numbers from 1 to 20 count as numbering, so
    // "1." is no bullet but "–" is one.
    const bullet = /[a-z\d\u4e00-\u9fff\u2460-\u2473]/i.test(marker) ? '' : ' bullet'
    const shown = marker === '•' ? '<i class="dot" aria-label="•"></i>' : escapeXml(marker)
    // The no-break space gives an empty item the height of a line.
    const body = `<div class="doc-li-body"${align}>${content || '\u00a0'}</div>`
    // Rounding keeps floating-point tails out of the style: 3 × 1.6 would be written as
    // 4.800000000000001.
    const indent = (level * 1.6).toFixed(1)
    return `<div class="doc-li" style="margin-left:${indent}em"><span class="doc-mark${bullet}">${shown}</span>${body}</div>`
  }

  private run(run: XmlElement, paragraph: WordStyle): string {
    const content = this.runContent(run)
    if (!content) return ''
    const own = childOf(run, 'w:rPr')
    const style = this.styles.resolve(valueIn(childOf(own, 'w:rStyle')))
    const underline = childOf(own, 'w:u')
    const vertical = valueIn(childOf(own, 'w:vertAlign'))
    // The run's own setting comes before its character style, and that before the paragraph's.
    // `??` lets an explicit "off" win over a style that says "on", which `||` would not.
    const tags = [
      (isOn(childOf(own, 'w:b')) ?? style.bold ?? paragraph.bold) && 'b',
      (isOn(childOf(own, 'w:i')) ?? style.italic ?? paragraph.italic) && 'i',
      underline && valueIn(underline) !== 'none' && 'u',
      (isOn(childOf(own, 'w:strike')) || isOn(childOf(own, 'w:dstrike'))) && 's',
      vertical === 'superscript' && 'sup',
      vertical === 'subscript' && 'sub',
    ].filter(tag => typeof tag === 'string')
    const looks = this.looks({
      size: numberOf(childOf(own, 'w:sz')) ?? style.size ?? paragraph.size,
      color: valueIn(childOf(own, 'w:color')) ?? style.color ?? paragraph.color,
      highlight: valueIn(childOf(own, 'w:highlight')),
      faces: facesOf(childOf(own, 'w:rFonts')),
    })
    // The first tag ends up innermost. The span goes around all of them, so that lines under or
    // through the words take on their colour.
    const tagged = tags.reduce((inner, tag) => `<${tag}>${inner}</${tag}>`, content)
    return looks ? `<span style="${looks}">${tagged}</span>` : tagged
  }

  private looks({ size, color, highlight, faces }: RunLook): string {
    const { defaultSize } = this.styles
    // Sizes become multiples of the default. Less than one half point of difference gives 0, which
    // writes no size. With a default of 21, size 32 gives 1.524em, and 144 is held at 3.2em.
    const scale = size && Math.abs(size - defaultSize) >= 1 ? Math.min(3.2, Math.max(0.55, size / defaultSize)) : 0
    // Word's highlights are names that serve as CSS colours. Only plain letters pass, so nothing
    // else can get into the style attribute.
    const marked = highlight !== 'none' && /^[a-z]+$/i.test(highlight ?? '')
    return [
      faces && `font-family:${faces}`,
      scale && `font-size:${scale.toFixed(3)}em`,
      isReadable(color) && `color:#${color}`,
      marked && `background:${highlight === 'darkYellow' ? '#b8a100' : highlight}`, // the one that CSS doesn't know
    ]
      .filter(Boolean)
      .join(';')
  }

  private runContent(run: XmlElement): string {
    return elementsOf(run)
      .map(child => {
        switch (child.name) {
          case 'w:t':
          // Deleted words are read like others, as inLine has put the mark of deletion around the
          // run.
          case 'w:delText':
            return this.words(textInside(child))
          case 'w:tab':
            return '&emsp;'
          case 'w:br':
          case 'w:cr':
            // Breaks of a line or a column both become a line break. A page break is empty in the
            // preview.
            return attributeOf(child.attributes, 'w:type') === 'page' ? this.pageBreak : '<br>'
          case 'w:noBreakHyphen':
            return '-'
          case 'w:sym':
            // Word names such a sign by its code in a symbol font, so a dot holds its place.
            return '•'
          case 'w:ruby': // the words without the small ones above them
            return shownIn(childOf(child, 'w:rubyBase'), 'w:r')
              .map(run => this.runContent(run))
              .join('')
          case 'w:drawing':
            return this.drawing(child)
          case 'w:pict':
          case 'w:object':
            // Pictures are looked for by shape and not directly, because the shape's style holds
            // their size.
            return (
              drawnIn(child, 'v:shape')
                .map(shape => this.shape(shape))
                .join('') + this.textBoxes(child)
            )
          case 'mc:AlternateContent': {
            const forms = ['mc:Choice', 'mc:Fallback'].flatMap(name => childOf(child, name) ?? [])
            // The second form is rendered only if the first shows nothing, such as a drawing
            // without a picture or text box. Rendering both would repeat the content.
            return (forms.length > 0 ? forms : [child]).reduce((shown, form) => shown || this.runContent(form), '')
          }
          default:
            return ''
        }
      })
      .join('')
  }

  private words(text: string): string {
    // Counted before escaping, so the limit is on the characters of the document and not on the
    // longer HTML.
    this.budget.take(text.length)
    return escapeXml(text)
  }

  private drawing(drawing: XmlElement): string {
    const [extent] = drawnIn(drawing, 'wp:extent')
    const [about] = drawnIn(drawing, 'wp:docPr')
    // Drawings are measured in units of which 914,400 make an inch, or 9525 a pixel at 96 to the
    // inch: 1,905,000 gives 200. A missing size becomes 0, and the image is then written without
    // one.
    const pixels = (name: string) => Number(extent && attributeOf(extent.attributes, name)) / 9525 || 0
    const text = (about && attributeOf(about.attributes, 'descr')) ?? ''
    const pictures = drawnIn(drawing, 'a:blip').map(blip =>
      this.image(attributeOf(blip.attributes, 'r:embed'), pixels('cx'), pixels('cy'), text),
    )
    return pictures.join('') + this.textBoxes(drawing)
  }

  /** The picture in a drawing of the older kind. */
  private shape(shape: XmlElement): string {
    const style = attributeOf(shape.attributes, 'style') ?? ''
    const [data] = drawnIn(shape, 'v:imagedata')
    if (!data) return ''
    return this.image(attributeOf(data.attributes, 'r:id'), pixelsIn(style, 'width'), pixelsIn(style, 'height'))
  }

  private textBoxes(drawing: XmlElement): string {
    return drawnIn(drawing, 'w:txbxContent')
      .map(box => `<div class="doc-textbox">${this.blocks(box)}</div>`)
      .join('')
  }

  private image(id: string | undefined, width: number, height: number, text = ''): string {
    const picture = id && this.picture(id)
    if (!picture) return ''
    // A picture in a format that can't be shown leaves a note with the format's name, so readers
    // know that something is there.
    if ('unsupported' in picture) {
      const format = escapeXml(picture.unsupported.toUpperCase())
      return `<span class="doc-img-missing">${translate('[图片：{0} 格式无法预览]', format)}</span>`
    }
    // If only the height is unknown, the picture's box is taken as square.
    const [w, h] = [Math.round(width), Math.round(height) || Math.round(width)]
    // The ratio lets the height follow when a style sheet narrows the picture.
    const size = w > 0 ? ` width="${w}" style="aspect-ratio:${w}/${h}"` : ''
    return `<img class="doc-img" src="${picture.src}" alt="${escapeXml(text)}"${size}>`
  }

  private table(table: XmlElement): string {
    const rows = shownIn(table, 'w:tr').map(cellsOf)
    // One missing or unreadable column width makes the sum NaN. The test for a sum above 0 then
    // fails, and no cell gets a width.
    const widths = shownIn(childOf(table, 'w:tblGrid')).map(({ attributes }) => Number(attributeOf(attributes, 'w:w')))
    const whole = widths.reduce((sum, width) => sum + width, 0)
    const hasLines = Boolean(childOf(table, 'w:tblPr', 'w:tblStyle') ?? childOf(table, 'w:tblPr', 'w:tblBorders'))
    // Cells that continue a merge are left out, since the rowspan of the cell above covers them. A
    // row with only such cells still gets its empty tr, which the rowspan counts. heightOf needs
    // `rows` unfiltered.
    const shown = rows.map((cells, i) =>
      cells
        .filter(({ goesOn }) => !goesOn)
        .map(cell => {
          const height = heightOf(cell, i, rows)
          const size = [cell.span > 1 && ` colspan="${cell.span}"`, height > 1 && ` rowspan="${height}"`]
          return `<td${size.filter(Boolean).join('')} style="${cellLook(cell, whole, hasLines)}">${this.blocks(cell.element)}</td>`
        })
        .join(''),
    )
    return `<table>${shown.map(cells => `<tr>${cells}</tr>`).join('')}</table>`
  }
}

/** Without lines of the table's own, a cell has only those that it names. */
function cellLook({ element }: Cell, whole: number, hasLines: boolean): string {
  const properties = childOf(element, 'w:tcPr')
  const read = (name: string, ...path: string[]) => {
    const found = childOf(properties, ...path)
    return found && attributeOf(found.attributes, name)
  }
  // Turned into a share of the grid's width, so the table can fit any page: 2500 of 10,000 gives
  // 25%.
  const width = Number(read('w:w', 'w:tcW'))
  const fill = read('w:fill', 'w:shd') ?? ''
  // Word also writes "auto" here, which is no colour and leaves the cell unfilled.
  const isFilled = /^[\da-f]{6}$/i.test(fill)
  const lines = ['top', 'right', 'bottom', 'left'].map(side => {
    const color = read('w:color', 'w:tcBorders', `w:${side}`) ?? ''
    return /^[\da-f]{6}$/i.test(color) && `border-${side}:1px solid #${color}`
  })
  // "border:0" has to stand before the single sides, as a later declaration wins. White on dark
  // fills is set here because isReadable drops the near-white colours of the words themselves.
  return [
    width > 0 && whole > 0 && `width:${Math.round((width / whole) * 100)}%`,
    isFilled && `background:#${fill}`,
    isFilled && luminance(fill) < 0.2 && 'color:#fff',
    !hasLines && 'border:0',
    ...lines,
  ]
    .filter(Boolean)
    .join(';')
}

interface Cell {
  element: XmlElement
  /** Where the cell begins, counted in columns of the whole table. */
  column: number
  /**
   * How many columns of the grid the cell covers, at least 1 where the file says nothing.
   */
  span: number
  /** The cell is the lower part of the one above. */
  goesOn: boolean
}

function cellsOf(row: XmlElement): Cell[] {
  // Columns are summed from the spans, so that cells of different rows can be compared: spans 2,
  // 1, 1 begin at columns 0, 2, 3.
  let column = 0
  return shownIn(row, 'w:tc').map(element => {
    const properties = childOf(element, 'w:tcPr')
    const merge = childOf(properties, 'w:vMerge')
    const span = numberOf(childOf(properties, 'w:gridSpan')) ?? 1
    // A vertical merge without a value means "continue". Only "restart" begins a new merged cell.
    const cell = { element, column, span, goesOn: merge !== undefined && valueIn(merge) !== 'restart' }
    column += span
    return cell
  })
}

/** What an element holds, in wrappers or not. Of several forms it is the first one: the others are for older readers. */
function shownIn(parent: XmlElement | undefined, name?: string): XmlElement[] {
  // Only wrappers and alternative forms are entered. Rows of a table nested in a cell are thus not
  // mistaken for rows of the outer one.
  return elementsOf(parent).flatMap(child => {
    if (wrappers.has(child.name)) return shownIn(child, name)
    if (child.name === 'mc:AlternateContent') {
      return shownIn(childOf(child, 'mc:Choice') ?? childOf(child, 'mc:Fallback') ?? child, name)
    }
    return !name || child.name === name ? [child] : []
  })
}

/** Everything with this name in a drawing, but not what stands in its text boxes, which are shown on their own. */
function drawnIn(drawing: XmlElement, name: string): XmlElement[] {
  return elementsOf(drawing).flatMap(child => {
    // The name is tested before text boxes are shut out, so a search for the boxes themselves
    // finds them. A match isn't searched further, and a box within a box is left to blocks.
    if (child.name === name) return [child]
    return child.name === 'w:txbxContent' ? [] : drawnIn(child, name)
  })
}

/**
 * At 96 pixels and 72 points to the inch, 120pt gives 160 pixels. A bare number is read as points.
 */
const pixelsPer: Record<string, number> = { px: 1, in: 96, pt: 96 / 72, '': 96 / 72 }

function pixelsIn(style: string, side: string): number {
  // The side has to begin a declaration, or "width" would also be found at the end of a longer
  // name. Without a match the size is 0.
  const [, size, unit = ''] = new RegExp(`(?:^|;)\\s*${side}:\\s*([\\d.]+)(px|in|pt)?`).exec(style) ?? []
  return Number(size ?? 0) * (pixelsPer[unit] ?? 0)
}

/** How many rows a cell takes, its own one included. */
function heightOf({ column }: Cell, top: number, rows: Cell[][]): number {
  let end = top + 1
  // Stops at the end of the table, or at the first row with no continuing cell that begins in the
  // same column. A cell in row 1 that goes on in rows 2 and 3 ends at 4, which gives 3.
  while (rows[end]?.some(cell => cell.goesOn && cell.column === column)) end++
  return end - top
}

/** White words stand on a coloured ground, in the head of most tables. The page here is white. */
function isReadable(color = ''): boolean {
  // Refuses pure black, the default anyway, and colours with all three parts at E0 or above, such
  // as EEECE1. Yellow, FFFF00, stays because its blue part is low. "auto" and a missing colour
  // aren't six hex digits and fail as well.
  return /^(?!000000|([ef].){3})[\da-f]{6}$/i.test(color)
}

function escapeXml(text: string): string {
  // The ampersand goes first, or it would escape those that the other replacements write. Single
  // quotes are left as they are, so attributes with such text need double quotes.
  return text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;').replace(/"/g, '&quot;')
}
