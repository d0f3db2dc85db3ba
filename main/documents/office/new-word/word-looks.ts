import { el, type Markup, wrap } from '../../../../shared/office/write-xml'
import { type FontTriple, hasChinese, isChineseFace, monoFont, resolveFont } from '../../../../shared/slides/fonts'
import type { Block, Border, Borders, Paragraph, Run, Sides, WrittenPage } from '../../in-page/records'

/** Properties by their name, in the order in which the file must have them. Every look has the same ones. */
type Look = Record<string, string>

interface Style {
  paragraph: Look
  text: Look
}

/** What stands above and below a paragraph, in pixels. */
export interface Space {
  before: number
  after: number
  /** It comes after the whole list, also when that grows. */
  isBelowList?: boolean
}

/** Browsers measure in 64ths of a pixel: what was written in points is nearly a whole number of half ones. */
export function twips(px: number): number {
  const [exact, halfPoints] = [px * 15, Math.round(px * 1.5) * 10]
  return Math.abs(exact - halfPoints) < 1 ? halfPoints : Math.round(exact)
}

const headings = [1, 2, 3, 4, 5, 6]
const styleNames: Record<string, string> = {
  Normal: 'Normal',
  ...Object.fromEntries(headings.map(level => [`Heading${level}`, `heading ${level}`])),
  ListParagraph: 'List Paragraph',
}
const styleOf = ({ heading, item }: Paragraph) =>
  heading ? `Heading${heading}` : item !== undefined ? 'ListParagraph' : 'Normal'

/** What most of a text looks like is in its style, so that Word can change it everywhere at once. */
export class Looks {
  private readonly styles: Map<string, Style>
  /** Wider lines might take it to a second page: those of Word are wider than those of a browser. */
  private readonly isTight: boolean
  /** What is free before the first word is told in letters, so that it goes with their size. */
  private readonly countsLetters: boolean

  constructor(
    private readonly page: WrittenPage,
    private readonly spaces: ReadonlyMap<Paragraph, Space>,
  ) {
    const paragraphs = paragraphsIn(page.blocks).filter(({ runs }) => runs.length > 0)
    const [room, height] = [
      page.size.height - page.margins.top - page.margins.bottom,
      (page.blocks.at(-1)?.bottom ?? 0) - page.top,
    ]
    this.isTight = height <= room && height * 1.25 > room
    this.countsLetters = paragraphs.some(paragraph => lettersFree(paragraph) > 0)
    const styles = Object.keys(styleNames).flatMap((name): [string, Style][] => {
      const own = paragraphs.filter(paragraph => styleOf(paragraph) === name)
      if (own.length === 0 && name !== 'Normal') return []
      const texts = (own.length > 0 ? own : paragraphs).flatMap(({ runs }) => runs)
      const paragraph = usual(own.map(one => [{ ...this.paragraphLook(one), ...ofOneOnly }, lettersIn(one)]))
      return [
        [
          name,
          { paragraph, text: usual(texts.map(run => [{ ...textLook(run), rtl: '', lang: '' }, run.text.length])) },
        ],
      ]
    })
    this.styles = new Map(styles)
  }

  paragraph(paragraph: Paragraph): string {
    const name = styleOf(paragraph)
    const style = name !== 'Normal' && el('w:pStyle', { 'w:val': name })
    const [first] = paragraph.runs
    const mark = first && this.text(first, paragraph) // a list's number looks like it
    return filled('w:pPr', style, difference(this.paragraphLook(paragraph), this.styles.get(name)?.paragraph), mark)
  }

  text(run: Run, paragraph: Paragraph): string {
    return filled('w:rPr', difference(textLook(run), this.styles.get(styleOf(paragraph))?.text))
  }

  write(): string {
    const { language } = this.page
    const normal = this.styles.get('Normal')
    const styles = [...this.styles].map(([id, { paragraph, text }]) => {
      const isNormal = id === 'Normal'
      return el(
        'w:style',
        { 'w:type': 'paragraph', 'w:default': isNormal && 1, 'w:styleId': id },
        el('w:name', { 'w:val': styleNames[id] }),
        !isNormal && '<w:basedOn w:val="Normal"/>',
        id.startsWith('Heading') && '<w:next w:val="Normal"/>',
        '<w:qFormat/>',
        wrap('w:pPr', difference(paragraph, isNormal ? {} : normal?.paragraph)),
        wrap('w:rPr', difference(text, isNormal ? {} : normal?.text)),
      )
    })
    const latin = /^(?:zh|ja|ko)/i.test(language) ? 'en-US' : language // else words break anywhere
    const spoken = language && el('w:lang', { 'w:val': latin, 'w:eastAsia': language })
    return wrap('w:docDefaults', wrap('w:rPrDefault', wrap('w:rPr', spoken)), '<w:pPrDefault/>') + styles.join('')
  }

  private paragraphLook(paragraph: Paragraph): Look {
    const {
      heading,
      align,
      rightToLeft,
      indent,
      line,
      lines,
      item,
      tabs,
      dotted,
      onNewPage,
      isWhole,
      withNext,
      shade,
      runs,
      top,
      bottom,
    } = paragraph
    const { before, after, isBelowList }: Space = this.spaces.get(paragraph) ?? { before: 0, after: 0 }
    const list = item === undefined ? undefined : this.page.lists[item]
    const height = runs.length > 0 ? line : Math.max(1, bottom - top)
    const times = height === 0 ? 1 : typeof lines === 'number' && !this.isTight ? lines : 0
    const rule = runs.length === 0 ? 'exact' : times ? 'auto' : lines === 'exact' ? lines : 'atLeast'
    const ends = rightToLeft ? [indent.right, indent.left] : [indent.left, indent.right] // where lines begin comes first
    const [left = 0, right = 0, first = 0] = [...ends, indent.first].map(twips)
    return {
      keepNext: heading ? '<w:keepNext/>' : '',
      withNext: withNext && !heading ? '<w:keepNext/>' : '',
      keepLines: isWhole ? '<w:keepLines/>' : '',
      pageBreakBefore: onNewPage ? '<w:pageBreakBefore/>' : '',
      numPr: list
        ? wrap('w:numPr', el('w:ilvl', { 'w:val': list.level }), el('w:numId', { 'w:val': (item ?? 0) + 1 }))
        : '',
      pBdr: paragraphBorders(paragraph),
      shd: shade ? shading(shade) : '',
      tabs: tabs
        ? wrap(
            'w:tabs',
            ...Object.entries(tabs).map(([side, at]) =>
              el('w:tab', { 'w:val': side, 'w:leader': dotted && 'dot', 'w:pos': twips(at) }),
            ),
          )
        : '',
      bidi: rightToLeft ? '<w:bidi/>' : '',
      spacing: el('w:spacing', {
        'w:before': twips(before),
        'w:after': twips(after),
        'w:line': times ? times * 240 : twips(height),
        'w:lineRule': rule,
      }),
      ind: el('w:ind', {
        ...(!list && { 'w:left': left, 'w:right': right, [first < 0 ? 'w:hanging' : 'w:firstLine']: Math.abs(first) }),
        'w:firstLineChars': this.countsLetters && lettersFree(paragraph) * 100,
      }),
      contextualSpacing: isBelowList ? '<w:contextualSpacing/>' : '',
      // In text from right to left, Word's "left" is where a line begins.
      jc: el('w:jc', { 'w:val': rightToLeft ? ({ left: 'right', right: 'left' }[align as string] ?? align) : align }),
      outlineLvl: heading ? el('w:outlineLvl', { 'w:val': heading - 1 }) : '',
    }
  }
}

/** Properties that a style can't have. */
const ofOneOnly = { withNext: '', keepLines: '', pageBreakBefore: '', numPr: '', tabs: '', contextualSpacing: '' }

const noBorder = { 'w:val': 'nil' }
/** What takes a style's property back. */
const without: Look = {
  pBdr: wrap('w:pBdr', ...['top', 'left', 'bottom', 'right'].map(side => el(`w:${side}`, noBorder))),
  shd: '<w:shd w:val="clear" w:color="auto" w:fill="auto"/>',
  vertAlign: '<w:vertAlign w:val="baseline"/>',
}

/** Nothing when it would be empty. */
const filled = (name: string, ...inner: Markup[]) => (inner.some(Boolean) ? wrap(name, ...inner) : '')

function difference(look: Look, base: Look = {}): string {
  return Object.entries(look)
    .map(([name, value]) => (value === (base[name] ?? '') ? '' : value || without[name]))
    .join('')
}

/** For each property what most of the text has. */
function usual(looks: [look: Look, weight: number][]): Look {
  const names = Object.keys(looks[0]?.[0] ?? {})
  return Object.fromEntries(
    names.map(name => {
      const weights = new Map<string, number>()
      for (const [{ [name]: value = '' }, weight] of looks) weights.set(value, (weights.get(value) ?? 0) + weight)
      return [name, [...weights].sort((one, other) => other[1] - one[1])[0]?.[0] ?? '']
    }),
  )
}

export function paragraphsIn(blocks: readonly Block[]): Paragraph[] {
  return blocks.flatMap(block =>
    block.kind === 'paragraph'
      ? [block]
      : block.rows.flatMap(({ cells }) => cells.flatMap(cell => paragraphsIn(cell.blocks))),
  )
}

/** "Two characters" before the first line, as Chinese texts have them. Everything else is a length. */
function lettersFree({ indent, runs: [first] }: Paragraph): number {
  const letters = first && (!first.text || hasChinese(first.text)) ? indent.first / first.look.size : 0
  return letters > 0 && Math.abs(letters - Math.round(letters)) < 0.02 ? Math.round(letters) : 0
}

const lettersIn = ({ runs }: Paragraph) => runs.reduce((sum, { text }) => sum + text.length, 0)

function textLook({ text, look }: Run): Look {
  const { fonts, size, color, bold, italic, underline, strike, capitals, spacing, shade, raised, language } = look
  const { latin, ea } = fontsOf(fonts)
  const hint = hasChinese(text) && 'eastAsia' // else its quotation marks are Latin ones
  const flag = (name: string, isOn: boolean) => el(`w:${name}`, { 'w:val': isOn ? 1 : 0 })
  const halfPoints = Math.max(2, Math.round(size * 1.5))
  return {
    rFonts: el('w:rFonts', { 'w:hint': hint, 'w:ascii': latin, 'w:hAnsi': latin, 'w:eastAsia': ea, 'w:cs': latin }),
    b: flag('b', bold) + flag('bCs', bold),
    i: flag('i', italic) + flag('iCs', italic),
    caps: flag('caps', capitals),
    strike: flag('strike', strike),
    color: el('w:color', { 'w:val': color }),
    spacing: el('w:spacing', { 'w:val': Math.round(spacing * 15) }),
    sz: el('w:sz', { 'w:val': halfPoints }) + el('w:szCs', { 'w:val': halfPoints }),
    u: el('w:u', { 'w:val': underline ? 'single' : 'none' }),
    shd: shade ? shading(shade) : '',
    vertAlign: raised ? el('w:vertAlign', { 'w:val': raised }) : '',
    rtl: /[\u0590-\u08ff]/.test(text) ? '<w:rtl/>' : '',
    lang: language ? el('w:lang', { [/^(?:zh|ja|ko)/i.test(language) ? 'w:eastAsia' : 'w:val']: language }) : '',
  }
}

const generic: Record<string, FontTriple> = {
  serif: { latin: 'Times New Roman', ea: 'SimSun', css: '' },
  'sans-serif': { latin: 'Arial', ea: 'Microsoft YaHei', css: '' },
  monospace: { ...monoFont, ea: 'Microsoft YaHei' },
}
/** Names of what a system has, and faces that come with Macs only. */
const nowhereElse =
  /^(?:-apple|blinkmac|system-ui|ui-|pingfang|hiragino|heiti|songti|helvetica|cursive|fantasy|emoji|math)/i

/** The first face of a style sheet's list for each script. Chinese faces have Latin letters, too. */
export function fontsOf(list: string): FontTriple {
  const names = list.split(',').map(name => name.trim().replace(/^["']|["']$/g, ''))
  const base = generic[names.findLast(name => name in generic) ?? ''] ?? (generic['sans-serif'] as FontTriple)
  const named = names.filter(name => !(name in generic) && !nowhereElse.test(name))
  const found = named.reduceRight((others, name) => resolveFont(name, others), base)
  const chinese = named.find(isChineseFace)
  const ea = /_GB2312$/i.test(chinese ?? '') ? (chinese as string) : found.ea // an office may insist on these
  const isAlone = chinese !== undefined && named.every(isChineseFace)
  return { ...found, ea, latin: isAlone ? ea : found.latin }
}

export const shading = (color: string) => el('w:shd', { 'w:val': 'clear', 'w:color': 'auto', 'w:fill': color })

const lineStyles: Record<string, string> = { dashed: 'dashed', dotted: 'dotted', double: 'double' }

function borderOf(side: string, border: Border, space?: number): string {
  return el(`w:${side}`, {
    'w:val': lineStyles[border.style] ?? 'single',
    'w:sz': Math.min(96, Math.max(2, Math.round(border.width * (border.style === 'double' ? 2 : 6)))),
    'w:space': space,
    'w:color': border.color,
  })
}

/** In the order of the file. */
const sides: (keyof Sides)[] = ['top', 'left', 'bottom', 'right']

export function bordersOf(borders: Borders): string {
  return sides.map(side => borders[side] && borderOf(side, borders[side])).join('')
}

/** Around a coloured paragraph, its padding is a border of its colour. */
function frameOf({ borders, padding, shade }: Paragraph): Borders {
  const drawn = sides.flatMap(side => {
    const border = borders[side] ?? (shade && padding[side] > 0 && { width: 1, style: 'solid', color: shade })
    return border ? [[side, border]] : []
  })
  return Object.fromEntries(drawn)
}

function paragraphBorders(paragraph: Paragraph): string {
  const frame = frameOf(paragraph)
  const written = sides.map(side => {
    const space = Math.min(31, Math.round(paragraph.padding[side] * 0.75))
    return frame[side] && borderOf(side, frame[side], space)
  })
  return written.some(Boolean) ? wrap('w:pBdr', ...written) : ''
}

/**
 * Word processors draw one frame around neighbours with the same borders: of several lines to write on, only the last
 * would be left. A colour that differs by what nobody sees keeps them apart.
 */
export function keepApart(paragraph: Paragraph, previous: Paragraph): void {
  if (paragraphBorders(paragraph) !== paragraphBorders(previous)) return
  const frame = Object.entries(frameOf(paragraph)).map(([side, border]) => {
    const color = (Number.parseInt(border.color, 16) ^ 1).toString(16).padStart(6, '0')
    return [side, { ...border, color }]
  })
  paragraph.borders = Object.fromEntries(frame)
}
