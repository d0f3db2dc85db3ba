import { commonest } from '../../../../shared/basics/commonest'
import type { BulletItem } from '../../../../shared/slides/deck'
import type { TextRun } from '../../../../shared/slides/elements'
import { runsLeftwards, stressRuns } from '../../../../shared/slides/paragraphs'
import { bottomOf } from '../../layouts/pieces/geometry'
import { boldOf, longestOf, saidBy } from '../drawing/text'
import { looksOn } from '../example-frames'
import { examplesOf } from '../example-slide'
import { child, children, make, renamed, whole } from '../nodes'
import type { DrawnSlide } from './draw-page'
import { measureWords } from './fit-words'
import { inheritanceOf } from './inherited'
import type { LevelLook } from './levels'
import type { OpenPage } from './page-tree'
import { lookOf } from './words'

/** An old line, for new ones to look like. */
interface Line {
  node: Element
  look: LevelLook
}

const hasWords = ({ textContent }: Element) => !!textContent?.trim()
const levelOf = (paragraph: Element) => whole(child(paragraph, 'pPr'), 'lvl') ?? 0
const kindOf = ({ look }: Line) => JSON.stringify(look)
const usualOf = (lines: Line[]): Line | undefined => commonest(lines, kindOf)[0]

/** Where some lines have marks, these are the points of a list. A first line without one that looks otherwise is a heading. */
export function readLines(shape: Element, page: DrawnSlide) {
  const from = inheritanceOf(shape, page)
  const read = (node: Element): Line => ({ node, look: lookOf(node, longestOf(runsIn(node)), from, page.context) })
  const all = children(child(shape, 'txBody'), 'p').flatMap(linesApart).map(read)
  const said = all.filter(({ node }) => hasWords(node))
  const lines = said.length > 0 ? said : all
  const marked = lines.filter(({ look }) => look.mark)
  const points = marked.length > 0 ? marked : lines
  const depthOf = ({ node, look }: Line) => levelOf(node) * page.context.page.w + look.markAt
  const least = Math.min(...points.map(depthOf))
  const top = points.filter(one => depthOf(one) < least + 4)
  const point = usualOf(top.slice(1)) ?? top[0]
  const heading = lines.slice(0, 1).find(one => !one.look.mark && point && kindOf(one) !== kindOf(point))
  const between = all.slice(all.indexOf(top[0] as Line), all.indexOf(top.at(-1) as Line))
  /** As many points as blank lines held apart go as far down. */
  const apart = between.some(one => !lines.includes(one)) ? top.length : Infinity
  return { lines, heading, point, below: usualOf(points.filter(one => !top.includes(one))), apart, read }
}

/**
 * The points of a list all look as most old ones do, and those below them stand further in. A text of the same lines as the old
 * one, or of only two, follows it line by line, and any other in its heading. `isHeld`: other words stand beside each point.
 */
export function writeLines(shape: Element, words: string | BulletItem[], page: DrawnSlide, isHeld = false): void {
  const { lines, heading, point, below, apart, read } = readLines(shape, page)
  if (!point) return
  const [isText, entries] = typeof words === 'string' ? [true, words.split('\n')] : [false, words]
  const isHeaded = entries.every(one => typeof one !== 'string')
  const [first, next] = heading && isHeaded ? [heading, point] : [point, below ?? nextLevel(point, read, page)]
  const [has, had] = [entries.join('\n'), saidBy(shape)].map(text => text.replace(/.*\S.*/g, 'x'))
  const isAlike = !below && (entries.length < 3 || has === had)
  const models = isText ? (isAlike ? [...lines] : [heading ?? point]) : []
  const said = entries.flatMap(one =>
    typeof one === 'string'
      ? { text: one, like: (one.trim() && models.shift()) || first }
      : [{ text: one.text, like: first }, ...one.sub.map(text => ({ text, like: next }))],
  )
  const paragraphs = said.map(({ text, like }) => paragraphLike(like, text, page))
  const old = children(child(shape, 'txBody'), 'p')
  // Empty lines above the words hold them in their place, and a break after them holds them up where they stand in the middle.
  const spent = old.slice(Math.max(0, old.findIndex(hasWords)))
  const inside = children(spent.findLast(hasWords))
  const after = inside.slice(inside.findLastIndex(hasWords) + 1).filter(({ localName }) => localName === 'br')
  if (isText) paragraphs.at(-1)?.append(...after)
  const points = isText ? [] : paragraphs.filter((_, i) => said[i]?.like === first)
  const end = points.length < apart ? 0 : endOf(shape, page)
  spent[0]?.before(...paragraphs)
  for (const one of spent) one.remove()
  const free = end > page.context.page.h ? 0 : (end - endOf(shape, page)) / (points.length - 1)
  spreadPoints(points, first.look, isHeld ? free : Math.min(free, 1.8 * first.look.size), page)
}

const endOf = (shape: Element, page: DrawnSlide) =>
  Math.max(0, ...(measureWords(shape, page)?.lines ?? []).map(({ box }) => bottomOf(box)))

/** As the place has it, or where that stands no further in, as its points. */
function nextLevel({ node, look }: Line, read: (node: Element) => Line, { context: { k } }: DrawnSlide): Line {
  const [same, other] = [node, node].map(one => one.cloneNode(true) as Element) as [Element, Element]
  const lvl = levelOf(node) + 1
  const next = read(make(node, 'a:p', {}, make(node, 'a:pPr', { lvl: `${lvl}` }), ...runsIn(other)))
  if (next.look.markAt > look.markAt + 4 && (next.look.mark || !look.mark)) return next
  const hanging = look.indent - look.markAt
  settingsOf(same, { lvl, marL: (look.indent + Math.max(hanging, look.size)) / k, indent: -hanging / k })
  child(same, 'pPr', 'buAutoNum')?.replaceWith(make(node, 'a:buChar', { char: '•' }))
  // Some places have marks only on their first level.
  if (look.mark && !read(same).look.mark) settingsOf(same, { lvl: lvl - 1 })
  return read(same)
}

/** Without marks or gaps, half a line is between them. */
function spreadPoints([, ...others]: Element[], look: LevelLook, free: number, page: DrawnSlide): void {
  const { mark, before, after, size } = look
  const more = Math.max(free, mark || before + after > 0.4 * size ? 0 : 0.6 * size)
  const val = `${Math.round((before + more) / (127 * page.context.k))}`
  for (const point of more > 0 ? others : []) {
    const settings = settingsOf(point)
    child(settings, 'spcBef')?.remove()
    settings.prepend(...children(settings, 'lnSpc'), make(point, 'a:spcBef', {}, make(point, 'a:spcPts', { val })))
  }
}

/** Some files have the look of their titles only on their slides. An empty one gets that of most. */
export function asMostTitles(shape: Element, { template, context }: OpenPage): void {
  const { size, color, bold, italic, caps, align, typeface } = looksOn(examplesOf(template)).title
  const look = make(shape, 'a:defRPr', {
    sz: size ? `${Math.round(size / (127 * context.k))}` : undefined,
    b: bold?.toString(),
    i: italic?.toString(),
    cap: caps === true ? 'all' : caps || undefined,
  })
  if (color) look.append(make(shape, 'a:solidFill', {}, make(shape, 'a:srgbClr', { val: color.slice(1) })))
  if (typeface) look.append(make(shape, 'a:latin', { typeface }))
  const algn = align && { l: 'l', c: 'ctr', r: 'r' }[align]
  child(shape, 'txBody', 'lstStyle')?.append(make(shape, 'a:lvl1pPr', { algn }, look))
}

/** A line that was broken by hand may look unlike the one before. */
function linesApart(paragraph: Element): Element[] {
  const lines: Element[][] = [[]]
  for (const one of children(paragraph)) {
    if (one.localName === 'br') lines.push([...children(paragraph, 'pPr')])
    else lines.at(-1)?.push(one)
  }
  return lines.map(parts => make(paragraph, 'a:p', {}, ...parts.map(one => one.cloneNode(true) as Element)))
}

const runsIn = (paragraph: Element) => children(paragraph, 'r', 'fld')

function settingsOf(paragraph: Element, lengths: Record<string, number> = {}): Element {
  const settings = child(paragraph, 'pPr') ?? make(paragraph, 'a:pPr')
  for (const [name, value] of Object.entries(lengths)) settings.setAttribute(name, `${Math.round(value)}`)
  paragraph.prepend(settings)
  return settings
}

function paragraphLike({ node, look }: Line, text: string, { context }: DrawnSlide): Element {
  const paragraph = node.cloneNode(true) as Element
  const runs = runsIn(paragraph)
  const own = child(longestOf(runs), 'rPr') ?? child(paragraph, 'endParaRPr')
  const isLabelled = boldOf(child(runs[0], 'rPr')) && !boldOf(own)
  for (const one of children(paragraph)) if (one.localName !== 'pPr') one.remove()
  // Without a mark before them, lines that hang look broken.
  if (!look.mark && !text.includes('\t')) settingsOf(paragraph, { marL: look.markAt / context.k, indent: 0 })
  // Else the parts of an Arabic sentence with a formula or a name in it would stand in the wrong order.
  if (runsLeftwards(text)) settingsOf(paragraph, { rtl: 1 }).setAttribute('algn', look.align === 'c' ? 'ctr' : 'r')
  const words = isLabelled ? text.replace(/^[^*:：]+[:：](?![\d/])/, '**$&**') : text
  paragraph.append(...stressRuns(words).flatMap(run => runsLike(paragraph, own, run)))
  return paragraph
}

function runsLike(owner: Element, look: Element | undefined, { text, bold, italic, script }: TextRun): Element[] {
  const own = renamed(owner, look, 'a:rPr')
  for (const name of ['lang', 'altLang', 'dirty', 'err', 'smtClean', 'u']) own.removeAttribute(name)
  for (const link of children(own, 'hlinkClick', 'hlinkMouseOver')) link.remove()
  if (bold) own.setAttribute('b', '1')
  if (italic) own.setAttribute('i', '1')
  if (script) own.setAttribute('baseline', script === 'sup' ? '30000' : '-25000')
  return text.split('\n').flatMap((line, i) => {
    const words = make(owner, 'a:t')
    words.textContent = line
    const run = make(owner, 'a:r', {}, own.cloneNode(true) as Element, words)
    return i > 0 ? [make(owner, 'a:br', {}, own.cloneNode(true) as Element), run] : [run]
  })
}
