import type { takeFixed } from './fixed'
import { bordersOf, paddingOf, px, textLookOf } from './look'
import { alignOf } from './paragraph'
import type { Edge, Paragraph, Run, Sides, WrittenPage } from './records'

/** What style sheets say of the paper: of all pages or, with a name like ":first", of some. */
export function pageRules(): CSSPageRule[] {
  return [...document.styleSheets].flatMap(rulesOf).filter(rule => rule instanceof CSSPageRule)
}

/** None of a style sheet in a file of its own: the browser shows its rules to no page without an origin. */
function rulesOf(sheet: CSSStyleSheet): CSSRule[] {
  try {
    return [...sheet.cssRules]
  } catch {
    return []
  }
}

/** Names that pages have whose paper lies on its other side: `@page wide { size: landscape }`. */
export function turnedPages({ width, height }: WrittenPage['size']): Set<string> {
  const named = pageRules().filter(({ selectorText }) => /^[\w-]+$/.test(selectorText))
  const isWide = (size: string) => {
    const [first = 0, second = 0] = size.match(/[\d.]+/g) ?? []
    return /landscape/.test(size) || Number(first) > Number(second)
  }
  const turned = named.filter(
    ({ style }) => style.getPropertyValue('size') && isWide(style.getPropertyValue('size')) !== width > height,
  )
  return new Set(turned.map(({ selectorText }) => selectorText))
}

/** The names of the rules for each kind of page, the strongest last. A first page is a right one. */
const rulesFor: Record<Edge['pages'], string[]> = {
  default: ['', ':right'],
  first: ['', ':right', ':first'],
  even: ['', ':left'],
}

/**
 * Headers and footers, as `@top-left`, `@bottom-center` and the like write them, or elements that are fixed there. `width`
 * is that of the text.
 */
export function edgesOf(margins: Sides, width: number, fixed: ReturnType<typeof takeFixed>): Edge[] {
  const all = pageRules()
  const edges = (Object.keys(rulesFor) as Edge['pages'][]).flatMap(pages => {
    const rules = rulesFor[pages].flatMap(name => all.filter(({ selectorText }) => selectorText === name))
    return (['header', 'footer'] as const).map((kind): Edge => {
      const side = kind === 'header' ? 'top' : 'bottom'
      const line = lineIn(side, rules, width)
      const blocks = [...fixed[kind].blocks, ...(line ? [line] : [])]
      const marks =
        kind === 'header' && fixed.marks.length > 0
          ? [{ ...plainLine, line: 1, lines: 'exact' as const, runs: fixed.marks }]
          : []
      const distance =
        fixed[kind].blocks.length > 0 ? margins[side] + fixed[kind].distance : (margins[side] - (line?.bottom ?? 0)) / 2
      return { kind, pages, distance, blocks: [...marks, ...blocks] }
    })
  })
  const textOf = (one: Edge['kind'], other: Edge['pages']) =>
    JSON.stringify(edges.find(({ kind, pages }) => kind === one && pages === other)?.blocks)
  const isOwn = ({ pages }: Edge) =>
    textOf('header', pages) !== textOf('header', 'default') || textOf('footer', pages) !== textOf('footer', 'default')
  return edges.filter(edge => (edge.pages === 'default' ? edge.blocks.length > 0 : isOwn(edge)))
}

const places = ['left', 'center', 'right'] as const

/** What stands side by side in a margin becomes one line, with tabs between its parts. */
function lineIn(side: 'top' | 'bottom', rules: readonly CSSPageRule[], width: number): Paragraph | undefined {
  const paper = document.documentElement.appendChild(document.createElement('div'))
  paper.style.cssText = rules.map(({ style }) => style.cssText).join(';')
  const boxes = places.flatMap(place => {
    const box = paper.appendChild(document.createElement('div'))
    const own = rules.flatMap(({ cssRules }) => [...cssRules] as MarginRule[])
    box.style.cssText = own.flatMap(({ name, style }) => (name === `${side}-${place}` ? style.cssText : [])).join(';')
    const runs = contentOf(box)
    return runs.length > 0 ? [{ place, box, runs }] : []
  })
  const [first, ...others] = boxes
  const line: Paragraph | undefined = first && {
    ...plainLine,
    align: others.length > 0 ? 'left' : alignOf(first.box.style.textAlign || first.place, false),
    tabs: others.length > 0 ? { center: width / 2, right: width } : undefined,
    line: px(getComputedStyle(first.box).lineHeight),
    borders: Object.assign({}, ...boxes.map(({ box }) => bordersOf(box, 'ffffff'))),
    padding: paddingOf(first.box),
    runs: others.length > 0 ? tabbed(boxes) : first.runs,
    bottom: Math.max(...boxes.map(({ box }) => box.getBoundingClientRect().height)),
  }
  paper.remove()
  return line
}

const plainLine = {
  kind: 'paragraph',
  heading: 0,
  rightToLeft: false,
  onNewPage: false,
  align: 'left',
  indent: { left: 0, right: 0, first: 0 },
  borders: {},
  padding: { top: 0, right: 0, bottom: 0, left: 0 },
  top: 0,
  bottom: 0,
} as const

function tabbed(boxes: readonly { place: (typeof places)[number]; runs: Run[] }[]): Run[] {
  return places.flatMap((place, i) => {
    const runs = boxes.find(box => box.place === place)?.runs ?? []
    const [look = boxes[0]?.runs[0]?.look] = runs.map(run => run.look)
    return i > 0 && look ? [{ text: '\t', look }, ...runs] : runs
  })
}

/** The browser has no type for it. */
type MarginRule = CSSRule & { name?: string; style: CSSStyleDeclaration }

const fields: Record<string, string> = { page: 'PAGE', pages: 'NUMPAGES' }
const formats: Record<string, string> = {
  'lower-roman': ' \\* roman',
  'upper-roman': ' \\* ROMAN',
}

/** `"Page " counter(page)` */
function contentOf(box: HTMLElement): Run[] {
  const look = textLookOf(box, box, 'ffffff')
  const pieces = box.style.content.matchAll(/"((?:[^"\\]|\\.)*)"|counter\((pages?)(?:, ([\w-]+))?\)/gs)
  const runs = Array.from(pieces, ([, text = '', counter, format = '']): Run => {
    const field = counter && fields[counter] + (formats[format] ?? '')
    return { text: field ? '1' : unescaped(text), look, ...(field && { field }) }
  })
  box.textContent = runs.map(({ text }) => text).join('')
  return runs
}

/** As style sheets write it, a line break is "\a ". */
const unescaped = (text: string) =>
  text.replace(
    /\\(?:([\da-f]{1,6}) ?|(.))/gis,
    (_, code, sign) => sign ?? String.fromCodePoint(Number.parseInt(code, 16)),
  )
