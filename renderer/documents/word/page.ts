/*
 * Turns the XML of a document's body into HTML. Blocks are paragraphs and tables; a paragraph
 * collects its runs, and each run its words, pictures and breaks. Table cells and text boxes lead
 * back to the blocks, so the methods call each other as deep as the document nests. The text
 * budget, the field commands and the list marks live as long as the page object and change while
 * it reads, so elements have to be visited in the order of the file, and the HTML of a part can't
 * be asked for twice without counting it twice.
 */
import { lookUp } from '../../../shared/basics/look-up'
import { escapeXml } from '../../../shared/office/write-xml'
import { attributeOf, childOf, elementsOf, textInside, type XmlElement } from '../../../shared/office/xml'
import { translate } from '../../../shared/texts/translate'
import { TextBudget } from '../text-budget'
import { cellLook, cellsOf, hasRoomForWords, heightOf } from './cells'
import { FieldCommands } from './field-commands'
import type { ListMark, WordLists } from './lists'
import { facesOf, linesOf, lookOf } from './looks'
import type { wordPictures } from './pictures'
import { drawnIn, shownIn, wrappers } from './shown'
import { isOn, numberOf, valueIn, type WordStyle, type WordStyles, wordFaces } from './styles'
import { tableLook } from './table-looks'

/**
 * Deleted text is no wrapper, so this table is what lets it through in a line. Moved text shows at
 * its new place, without a mark.
 */
const revisions: Record<string, string> = { 'w:ins': 'ins', 'w:del': 'del' }

/**
 * Values that are missing here get no text-align: the centre is set by a class, and the start of a
 * line is where text stands anyway.
 */
const alignments: Record<string, string> = { right: 'right', end: 'right', both: 'justify', distribute: 'justify' }
/** Where a paragraph runs from the right, Word means its end by "right". */
const alignmentsFromRight = { ...alignments, right: 'left', end: 'left' }

/** What a document holds, as HTML: paragraph by paragraph, in the order of the file. */
export class WordPage {
  private readonly budget = new TextBudget()
  /**
   * A field can begin in one run and end in a later one, so its state is kept here and not in a
   * run.
   */
  private readonly commands = new FieldCommands()

  constructor(
    private readonly styles: WordStyles,
    private readonly lists: WordLists,
    private readonly picture: ReturnType<typeof wordPictures>,
  ) {}

  /** The HTML of all that stands in the body, a cell or a text box. */
  blocks(parent: XmlElement): string {
    return shownIn(parent)
      .map(child => {
        if (child.name === 'w:p') return this.paragraph(child)
        return child.name === 'w:tbl' ? this.table(child) : ''
      })
      .filter(Boolean)
      .join('\n')
  }

  private paragraph(paragraph: XmlElement): string {
    this.commands.endParagraph()
    const properties = childOf(paragraph, 'w:pPr')
    const named = valueIn(childOf(properties, 'w:pStyle'))
    const style = this.styles.resolve(named)
    // Without a named style, the resolved one is almost empty, and faces, direction and first line
    // come from the plain style. Letters of the default size need no rule, as sizes are measured
    // against it.
    const shape = named ? style : this.styles.plain
    const { ascii, eastAsia } = { ...this.styles.defaultFaces, ...shape }
    const content = this.inLine(paragraph, { ...style, ascii, eastAsia })
    const wanted = valueIn(childOf(properties, 'w:jc')) ?? style.align ?? ''
    const centred = wanted === 'center' ? ' class="c"' : ''
    // A switch that is written but off gives false, not undefined, so it overrules a style that
    // runs from the right.
    const fromRight = isOn(childOf(properties, 'w:bidi')) ?? shape.rightToLeft
    const dir = fromRight ? ' dir="rtl"' : ''
    const alignment = lookUp(fromRight ? alignmentsFromRight : alignments, wanted)
    // Asked before the returns below, so that titles and headings take part in the lists as well.
    const mark = this.lists.next({
      style: named,
      list: valueIn(childOf(properties, 'w:numPr', 'w:numId')),
      level: valueIn(childOf(properties, 'w:numPr', 'w:ilvl')),
    })
    // Set once for the whole paragraph; a run writes faces of its own where it names fonts.
    const faces = facesOf({ ascii, eastAsia })
    const looks = [
      alignment && `text-align:${alignment}`,
      ...linesOf(properties, mark ? { name: '' } : shape), // a list has its own way in
      faces && `font-family:${faces}`,
    ]
    const align = looks.some(Boolean) ? ` style="${looks.filter(Boolean).join(';')}"` : ''

    const name = style.name.toLowerCase()
    if (name === 'title' || name === '标题') return `<h1 class="doc-title"${dir}>${content}</h1>`
    if (name === 'subtitle' || name === '副标题') return `<p class="doc-subtitle"${dir}>${content}</p>`
    // Matches names such as "heading 2" and "标题2". A "heading 7" has no HTML tag, so it goes on as
    // a list item or a common paragraph.
    const heading = /^(?:heading|标题) *([1-6])$/.exec(name)?.[1]
    if (heading) {
      // A heading keeps its number as plain words in front, while a bullet is dropped.
      const number = mark && !mark.isBullet && mark.text ? `${escapeXml(mark.text)} ` : ''
      return `<h${heading}${dir}${centred}${align}>${number}${content}</h${heading}>`
    }
    if (mark) return listItem(mark, { dir, align }, content)
    return content ? `<p${dir}${centred}${align}>${content}</p>` : '<p class="empty"></p>'
  }

  /** What was put in or taken out is marked until somebody has agreed to it. */
  private inLine(parent: XmlElement, style: WordStyle): string {
    // Goes through the children itself instead of unwrapping them all at once, since insertions
    // and deletions must still be seen to be marked.
    return elementsOf(parent)
      .map(child => {
        if (child.name === 'w:r') return this.run(child, style)
        const revision = lookUp(revisions, child.name)
        if (!revision && !wrappers.has(child.name) && child.name !== 'mc:AlternateContent') return ''
        const form = childOf(child, 'mc:Choice') ?? childOf(child, 'mc:Fallback') ?? child
        const content = this.inLine(form, style)
        return revision && content ? `<${revision}>${content}</${revision}>` : content
      })
      .join('')
  }

  private run(run: XmlElement, paragraph: WordStyle): string {
    // Comes first, and for every run: it also moves the field state on, even where the run shows
    // nothing.
    const content = this.runContent(run)
    if (!content) return ''
    const own = childOf(run, 'w:rPr')
    const style = this.styles.resolve(valueIn(childOf(own, 'w:rStyle')))
    const named = childOf(own, 'w:rFonts')
    const underline = childOf(own, 'w:u')
    const vertical = valueIn(childOf(own, 'w:vertAlign'))
    // The run itself counts before its character style, and that before the paragraph's. Bold that
    // is switched off in a bold heading gives false, which ends the search; the filter then drops
    // it.
    const tags = [
      (isOn(childOf(own, 'w:b')) ?? style.bold ?? paragraph.bold) && 'b',
      (isOn(childOf(own, 'w:i')) ?? style.italic ?? paragraph.italic) && 'i',
      underline && valueIn(underline) !== 'none' && 'u',
      (isOn(childOf(own, 'w:strike')) || isOn(childOf(own, 'w:dstrike'))) && 's',
      vertical === 'superscript' && 'sup',
      vertical === 'subscript' && 'sub',
    ].filter(tag => typeof tag === 'string')
    // With a default of 21 half points, a run of 42 becomes 2.000em. Where a run names just one of
    // its two faces, the paragraph's fills the other.
    const looks = lookOf(
      {
        size: numberOf(childOf(own, 'w:sz')) ?? style.size ?? paragraph.size,
        color: valueIn(childOf(own, 'w:color')) ?? style.color ?? paragraph.color,
        highlight: valueIn(childOf(own, 'w:highlight')),
        faces: named && facesOf({ ...paragraph, ...wordFaces(named) }),
      },
      this.styles.defaultSize,
    )
    // The first tag ends up innermost: bold and italic words have the b inside the i.
    const tagged = tags.reduce((inner, tag) => `<${tag}>${inner}</${tag}>`, content)
    return looks ? `<span style="${looks}">${tagged}</span>` : tagged
  }

  private runContent(run: XmlElement): string {
    return elementsOf(run)
      .map(child => {
        // The state has to change before it is asked for in the next line, so that it already
        // takes this mark into account.
        if (child.name === 'w:fldChar') this.commands.pass(attributeOf(child.attributes, 'w:fldCharType'))
        if (this.commands.areRead) return ''
        switch (child.name) {
          case 'w:t':
          case 'w:delText':
            return this.words(textInside(child))
          case 'w:tab':
            return '&emsp;'
          case 'w:br':
          case 'w:cr':
            // A page break leaves nothing, as the HTML isn't cut into pages.
            return attributeOf(child.attributes, 'w:type') === 'page' ? '' : '<br>'
          case 'w:noBreakHyphen':
            return '-'
          case 'w:sym':
            return '•'
          case 'w:ruby': // the words without the small ones above them
            return shownIn(childOf(child, 'w:rubyBase'), 'w:r')
              .map(run => this.runContent(run))
              .join('')
          case 'w:drawing':
            return this.drawing(child)
          case 'w:pict':
          case 'w:object':
            return (
              drawnIn(child, 'v:shape')
                .map(shape => this.shape(shape))
                .join('') + this.textBoxes(child)
            )
          case 'mc:AlternateContent': {
            // The second form is read only when the first shows nothing. Reading both would show
            // the content twice and charge its words twice.
            const forms = ['mc:Choice', 'mc:Fallback'].flatMap(name => childOf(child, name) ?? [])
            return (forms.length > 0 ? forms : [child]).reduce((shown, form) => shown || this.runContent(form), '')
          }
          default:
            return ''
        }
      })
      .join('')
  }

  private words(text: string): string {
    // Counts the letters as they are read, before escaping makes them longer.
    this.budget.take(text.length)
    return escapeXml(text)
  }

  private drawing(drawing: XmlElement): string {
    const [extent] = drawnIn(drawing, 'wp:extent')
    const [about] = drawnIn(drawing, 'wp:docPr')
    // Word measures drawings in units of which 9525 make a pixel: 952500 gives 100. A missing size
    // becomes 0, and the picture then has none written.
    const pixels = (name: string) => Number(extent && attributeOf(extent.attributes, name)) / 9525 || 0
    const text = (about && attributeOf(about.attributes, 'descr')) ?? ''
    const pictures = drawnIn(drawing, 'a:blip').map(blip =>
      this.image(attributeOf(blip.attributes, 'r:embed'), pixels('cx'), pixels('cy'), text),
    )
    // The search for pictures stops at text boxes, so a picture in one comes out once, through its
    // blocks.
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
    if ('unsupported' in picture) {
      const format = escapeXml(picture.unsupported.toUpperCase())
      return `<span class="doc-img-missing">${translate('[图片：{0} 格式无法预览]', format)}</span>`
    }
    // A height of 0 takes the width, which keeps the ratio from dividing by zero: 160 by 0 is
    // written as 160/160.
    const [w, h] = [Math.round(width), Math.round(height) || Math.round(width)]
    const size = w > 0 ? ` width="${w}" style="aspect-ratio:${w}/${h}"` : ''
    return `<img class="doc-img" src="${picture.src}" alt="${escapeXml(text)}"${size}>`
  }

  private table(table: XmlElement): string {
    const rows = shownIn(table, 'w:tr').map(cellsOf)
    const widths = shownIn(childOf(table, 'w:tblGrid')).map(({ attributes }) => Number(attributeOf(attributes, 'w:w')))
    // The sum of the grid's columns, against which a cell's look is worked out.
    const whole = widths.reduce((sum, width) => sum + width, 0)
    const hasLines = Boolean(childOf(table, 'w:tblPr', 'w:tblStyle') ?? childOf(table, 'w:tblPr', 'w:tblBorders'))
    const styled = tableLook(table, rows, this.styles)
    // Cells that go on from the one above are left out, since its rowspan covers them. They stay
    // in the rows themselves, because heights and table looks are worked out from the full rows.
    const shown = rows.map((cells, i) =>
      cells
        .filter(({ goesOn }) => !goesOn)
        .map(cell => {
          const height = heightOf(cell, i, rows)
          const size = [cell.span > 1 && ` colspan="${cell.span}"`, height > 1 && ` rowspan="${height}"`]
          return `<td${size.filter(Boolean).join('')} style="${[...styled(cell, i), cellLook(cell, whole, hasLines)].filter(Boolean).join(';')}">${this.blocks(cell.element)}</td>`
        })
        .join(''),
    )
    const content = shown.map(cells => `<tr>${cells}</tr>`).join('')
    const dir = isOn(childOf(table, 'w:tblPr', 'w:bidiVisual')) ? ' dir="rtl"' : ''
    return `<table${dir}${hasRoomForWords(rows) ? ' class="whole-words"' : ''}>${content}</table>`
  }
}

/**
 * Level 0 stands at the margin and level 2 at 3.2em, measured from the side where the text begins.
 * An empty item holds a no-break space, so that its line keeps its height.
 */
function listItem(
  { text, isBullet, level }: ListMark,
  { dir, align }: Record<'dir' | 'align', string>,
  content: string,
) {
  const shown = text === '•' ? '<i class="dot" aria-label="•"></i>' : escapeXml(text)
  const body = `<div class="doc-li-body"${align}>${content || '\u00a0'}</div>`
  const indent = (level * 1.6).toFixed(1)
  return `<div class="doc-li"${dir} style="margin-inline-start:${indent}em"><span class="doc-mark${isBullet ? ' bullet' : ''}">${shown}</span>${body}</div>`
}

/**
 * A number without a unit counts as points.
 */
const pixelsPer: Record<string, number> = { px: 1, in: 96, pt: 96 / 72, '': 96 / 72 }

/**
 * The name must stand at the start or after a semicolon, or a longer property that ends in the
 * same word would match. "width:120pt" gives 160; a side that isn't there gives 0.
 */
function pixelsIn(style: string, side: string): number {
  const [, size, unit = ''] = new RegExp(`(?:^|;)\\s*${side}:\\s*([\\d.]+)(px|in|pt)?`).exec(style) ?? []
  return Number(size ?? 0) * (pixelsPer[unit] ?? 0)
}
