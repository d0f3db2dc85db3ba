/*
 * Reads the nodes of the page as runs of text, pictures and links, much as the browser shows them.
 * `isShown` and `isInline` decide what belongs in a line, and `runsOf` walks through it, gathering
 * pictures on the way. Runs name pictures and link targets by their place in shared collections,
 * so entries there must keep their order. Targets come from the links of the document when the
 * module loads, and each is handed out once, to the first nodes that reach it.
 */
import { decodePercent } from '../../../shared/basics/values'
import { px, textLookOf } from './look'
import type { PagePicture, Run } from './records'

export const pictures: PagePicture[] = []

/**
 * Taken as a whole: `runsOf` doesn't go into them, so words drawn in an SVG are not read as text.
 */
export const pictureElements = 'img, svg, canvas, math'

/** What stands on every page has been read on its own. */
export const onEveryPage = new Set<Node>()

export function isShown(node: Node): boolean {
  if (onEveryPage.has(node)) return false
  // Text has no style of its own; on the way down, `visit` tests the element around it first.
  if (node instanceof Text) return true
  if (!(node instanceof Element) || node.matches('script, style, template, title, head')) return false
  const { display, visibility } = getComputedStyle(node)
  return display !== 'none' && visibility === 'visible'
}

export function isInline(node: Node): boolean {
  if (!(node instanceof Element)) return true
  const { display, float } = getComputedStyle(node)
  // Has to come before the look at `display`, which is "block" for whatever floats. Such an image
  // still goes into a run, with its side in `beside`.
  if (node.matches('img') && float !== 'none') return true
  if (!/^(?:inline|contents|ruby|math)/.test(display)) return false
  // A span around a shown block is no part of a line, but hidden children don't matter.
  return node.matches(pictureElements) || [...node.children].every(child => !isShown(child) || isInline(child))
}

/** What stands in a line, as the browser joins its white space. */
export function runsOf(nodes: readonly Node[], block: Element, ground: string): Run[] {
  const runs: Run[] = []
  const add = (written: string, element: Element) => {
    const { whiteSpace, textTransform } = getComputedStyle(element)
    let text = written.replaceAll('\r', '')
    if (!/^(?:pre|break)/.test(whiteSpace)) text = text.replace(/[ \t\n\f]+/g, ' ')
    if (whiteSpace === 'pre-line') text = text.replace(/[ \t\f]+/g, ' ')
    // One space is enough across runs: "a " and " b" become "a " and "b". The start of the text
    // counts as if a space came before it.
    if (/[ \n]$/.test(runs.at(-1)?.text ?? ' ') && !whiteSpace.startsWith('pre')) text = text.replace(/^ /, '')
    if (textTransform === 'capitalize') text = text.replace(/(?<!\p{L})\p{L}/gu, letter => letter.toUpperCase())
    // Upper case is left to the look, which has `capitals` for it.
    if (textTransform === 'lowercase') text = text.toLowerCase()
    if (text) runs.push({ text, look: textLookOf(element, block, ground), link: linkOf(element) })
  }
  const visit = (node: Node) => {
    if (!isShown(node)) return
    if (node instanceof Text) return add(node.data, node.parentElement ?? block)
    if (!(node instanceof Element)) return
    if (node.localName === 'br') {
      // The browser doesn't show a space before a line break either.
      const before = runs.at(-1)
      if (before) before.text = before.text.replace(/ $/, '')
      runs.push({ text: '\n', look: textLookOf(node.parentElement ?? block, block, ground) })
    } else if (node.matches(pictureElements)) {
      const picture = pictureOf(node)
      // The picture is stored first, and its run has no text but the index.
      if (picture) runs.push({ text: '', picture: pictures.push(picture) - 1, look: textLookOf(node, block, ground) })
    } else if (node instanceof HTMLInputElement) {
      add(/checkbox|radio/.test(node.type) ? (node.checked ? '☒' : '☐') : node.value || blank(node), node)
    } else {
      add(inLine(node, '::before'), node)
      for (const child of node.childNodes) visit(child)
      // An element with nothing in it may be drawn as a line to fill in.
      add(inLine(node, '::after') || (node.childNodes.length === 0 ? blank(node) : ''), node)
    }
  }
  // A block may come in several parts; only the one with its first child gets what stands before
  // it, and only the one with its last child what stands after. In an empty block both sides are
  // null, so it gets both.
  if ((nodes[0] ?? null) === block.firstChild) add(inLine(block, '::before'), block)
  for (const node of nodes) visit(node)
  if ((nodes.at(-1) ?? null) === block.lastChild) add(inLine(block, '::after'), block)
  const last = runs.at(-1)
  // A last line break opens no new line in the browser: of two at the end, one stays.
  if (last) last.text = last.text.replace(/[ \n]$/, '')
  const written = runs.filter(({ text, picture }) => text || picture !== undefined)
  return joined(written.length > 0 ? written : runs.slice(0, 1)) // an empty line has a look, too
}

/** Pieces that look the same are one. */
function joined(runs: Run[]): Run[] {
  return runs.reduce<Run[]>((known, run) => {
    const last = known.at(-1)
    // Compared as JSON without the text, so look and link must agree in full. The index of a
    // picture keeps its run apart from the words around it.
    const [one, other] = [last, run].map(part => part && JSON.stringify({ ...part, text: '' }))
    if (last && one === other && run.picture === undefined) last.text += run.text
    else known.push(run)
    return known
  }, [])
}

/** A line to write on. */
function blank(element: Element): string {
  const { borderBottomWidth, fontSize } = getComputedStyle(element)
  // A letter counts as half the font size: 160 pixels at 16 give 20 underscores. `repeat` drops a
  // fraction.
  const letters = element.getBoundingClientRect().width / (px(fontSize) / 2)
  return px(borderBottomWidth) > 0 ? '_'.repeat(Math.min(200, letters)) : ''
}

/** What a style sheet adds, as a tick before an item. */
export function textBeside(element: Element, where: '::before' | '::after'): string {
  const { content, display } = getComputedStyle(element, where)
  // Only a single quoted string matches; counters, images and several strings in a row give no
  // text.
  const [, text = ''] = (display !== 'none' && /^"((?:[^"\\]|\\.)*)"$/s.exec(content)) || []
  return text.replace(/\\(.)/gs, '$1')
}

/** A mark that stands free before its words comes to them. */
function inLine(element: Element, where: Parameters<typeof textBeside>[1]): string {
  const { position } = getComputedStyle(element, where)
  const text = position === 'fixed' ? '' : textBeside(element, where)
  // The space makes up for the distance that its position gave it.
  return text && position === 'absolute' && where === '::before' ? `${text} ` : text
}

function linkOf(element: Element): string | undefined {
  const link = element.closest('a')
  const address = link?.getAttribute('href') ?? ''
  // The place among the keys of `targets`, from 0: the third one gives "#2".
  const target = address.startsWith('#') ? [...targets.keys()].indexOf(decodePercent(address.slice(1))) : -1
  if (target >= 0) return `#${target}`
  // The scheme is tested as written, so relative addresses give no link.
  return /^(?:https?|mailto|tel):/i.test(address) ? link?.href : undefined
}

/** Where links within the page lead to. */
export const targets = new Map<string, Element>()
for (const { hash } of document.links) {
  const id = decodePercent(hash.slice(1))
  const target = id && document.getElementById(id)
  // Several links to one id share a place, as setting a key again doesn't move it.
  if (target) targets.set(id, target)
}
const reached = new Set<Element>()

/** The places of the targets that begin with these nodes. */
export function targetsAt(nodes: readonly Node[]): number[] {
  const [first] = nodes
  return [...targets.values()].flatMap((target, i) => {
    // Either the target lies within the nodes, or it is a larger element, such as a section, that
    // they stand in. The second case would hold for each paragraph of it, so `reached` lets only
    // the first one through.
    const isHere = !reached.has(target) && (nodes.some(node => node.contains(target)) || target.contains(first ?? null))
    if (isHere) reached.add(target)
    return isHere ? i : []
  })
}

function pictureOf(element: Element): PagePicture | null {
  const { left, top, width, height } = outlineOf(element)
  // An image whose file hasn't loaded has a natural width of 0 and is left out.
  if (width < 1 || height < 1 || (element instanceof HTMLImageElement && element.naturalWidth === 0)) return null
  const { float } = getComputedStyle(element)
  // A plain image is passed on as its file; anything else as an area to photograph, counted from
  // the top of the page and not of the window, hence the scroll offsets.
  return {
    width,
    height,
    ...(isPlain(element)
      ? { source: element.currentSrc }
      : { area: { x: left + scrollX, y: top + scrollY, width, height }, isPhoto: element.localName === 'img' }),
    beside: float === 'left' || float === 'right' ? float : undefined,
    name: element.getAttribute('alt') ?? '',
  }
}

/** The letters of a formula reach over its edges. */
function outlineOf(element: Element): DOMRect {
  const { x, y, width, height } = element.getBoundingClientRect()
  // Two pixels on each side: a formula of 100 by 20 is taken as 104 by 24.
  const over = element.localName === 'math' && width > 0 ? 2 : 0
  return new DOMRect(x - over, y - over, width + 2 * over, height + 2 * over)
}

/** Shown as its file has it: neither cut nor framed. */
function isPlain(element: Element): element is HTMLImageElement {
  if (!(element instanceof HTMLImageElement) || /\.svg$|^data:image\/svg/i.test(element.currentSrc)) return false
  const { objectFit, borderTopLeftRadius, borderTopWidth, filter, opacity } = getComputedStyle(element)
  const { width, height, naturalWidth, naturalHeight } = element
  // "fill" stretches but cuts nothing. Otherwise the proportions have to agree: 800 by 600 shown
  // at 400 by 300 is whole, at 300 by 300 it isn't.
  const isWhole = objectFit === 'fill' || Math.abs(naturalWidth / naturalHeight - width / height) < 0.01
  return isWhole && px(borderTopLeftRadius) + px(borderTopWidth) === 0 && filter === 'none' && opacity === '1'
}
