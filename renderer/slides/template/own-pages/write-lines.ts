import { commonest } from '../../../../shared/basics/commonest'
import type { BulletItem } from '../../../../shared/slides/deck'
import type { TextRun } from '../../../../shared/slides/elements'
import { stressRuns } from '../../../../shared/slides/paragraphs'
import { bottomOf } from '../../layouts/pieces/geometry'
import { boldOf, longestOf } from '../drawing/text'
import { looksOn } from '../example-frames'
import { examplesOf } from '../example-slide'
import { child, children, make, renamed, whole } from '../nodes'
import { type MeasuredWords, measureWords } from './fit-words'
import { inheritanceOf } from './inherited'
import type { OpenPage } from './page-tree'
import { lookOfRun } from './words'

interface Line {
  text: string
  /** Below the first ones. */
  level: number
}

const linesOf = (entries: readonly BulletItem[]): Line[] =>
  entries.flatMap(entry =>
    typeof entry === 'string'
      ? entry.split('\n').map(text => ({ text, level: 0 }))
      : [{ text: entry.text, level: 0 }, ...entry.sub.map(text => ({ text, level: 1 }))],
  )

export const hasWords = (paragraph: Element) => !!paragraph.textContent?.trim()
export const levelOf = (paragraph: Element) => whole(child(paragraph, 'pPr'), 'lvl') ?? 0

/**
 * New words look as most of the old ones, but for what stands above and below these. Tells whether blank lines held the points apart.
 */
export function writeLines(shape: Element, entries: readonly BulletItem[]): boolean {
  const body = child(shape, 'txBody')
  const old = children(body, 'p')
  // Empty lines above the words hold them in their place.
  const spent = old.slice(Math.max(0, old.findIndex(hasWords)))
  const models = saidIn(spent)
  const top = Math.min(...models.map(levelOf))
  const isBelow = (one: Element) => levelOf(one) > top
  const lines = saidIn(models.filter(one => !isBelow(one)).flatMap(linesApart))
  const [usual, usualBelow] = [lines, models.filter(isBelow)].map(usualOf)
  const said = linesOf(entries)
  const isUsual = (one: Element) => !!usual && kindOf(one) === kindOf(usual)
  const [start, end] = [lines.findIndex(isUsual), lines.findLastIndex(isUsual)]
  const more = Math.max(0, said.filter(({ text, level }) => level === 0 && text.trim()).length - lines.length)
  let written = 0
  const paragraphs = said.flatMap(({ text, level }) => {
    const like = written < start ? written : written - more > end ? written - more : start
    const own = level > 0 ? usualBelow : (lines[like] ?? usual)
    if (level === 0 && text.trim()) written++
    const model = own ?? usual
    return model ? paragraphLike(model, text, own ? undefined : top + level) : []
  })
  // A break after a text holds it up where it stands in the middle.
  const inside = children(models.findLast(hasWords))
  const after = inside.slice(inside.findLastIndex(hasWords) + 1)
  if (entries.length === 1 && after.some(one => one.localName === 'br')) paragraphs.at(-1)?.append(...after)
  models[0]?.before(...paragraphs)
  for (const one of spent) one.remove()
  const points = models.filter(one => levelOf(one) === top).length
  return points > 1 && entries.length >= points && spent.findLastIndex(hasWords) >= models.length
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

/** They go as far down as the old ones did, unless these ran off the page or nothing holds them there. */
export function spreadPoints(shape: Element, old: MeasuredWords | undefined, page: OpenPage, isHeld: boolean): void {
  const { context } = page
  const endOf = (words?: MeasuredWords) => Math.max(0, ...(words?.lines ?? []).map(({ box }) => bottomOf(box)))
  const free = endOf(old) - endOf(measureWords(shape, page))
  if (free <= 0 || endOf(old) > context.page.h) return
  const from = inheritanceOf(shape, page)
  const said = children(child(shape, 'txBody'), 'p').filter(hasWords)
  const [, ...others] = said.filter(one => levelOf(one) === Math.min(...said.map(levelOf)))
  for (const point of others) {
    const { before, size } = lookOfRun(children(point, 'r')[0] as Element, from, context)
    const more = Math.min(free / others.length, isHeld ? free : 1.8 * size)
    const val = `${Math.round((before + more) / (127 * context.k))}`
    const settings = child(point, 'pPr') ?? make(point, 'a:pPr')
    child(settings, 'spcBef')?.remove()
    const space = make(point, 'a:spcBef', {}, make(point, 'a:spcPts', { val }))
    settings.prepend(...children(settings, 'lnSpc'), space)
    point.prepend(settings)
  }
}

/** Without a mark before them, lines that hang look broken. */
export function alignLines(shape: Element, page: OpenPage): void {
  const { context } = page
  const from = inheritanceOf(shape, page)
  for (const paragraph of children(child(shape, 'txBody'), 'p')) {
    const [run] = children(paragraph, 'r')
    if (!run || paragraph.textContent?.includes('\t')) continue
    const { mark, markAt, indent } = lookOfRun(run, from, context)
    if (mark || markAt >= indent) continue
    const settings = child(paragraph, 'pPr') ?? make(paragraph, 'a:pPr')
    settings.setAttribute('marL', `${Math.round(markAt / context.k)}`)
    settings.setAttribute('indent', '0')
    paragraph.prepend(settings)
  }
}

const saidIn = (paragraphs: Element[]) => (paragraphs.some(hasWords) ? paragraphs.filter(hasWords) : paragraphs)

const kindOf = (line: Element) => paragraphLike(line, '', undefined).outerHTML

/** One that looks as most do. Of as many, the longer ones tell it. */
function usualOf(old: Element[]): Element | undefined {
  const lengthOf = (one: Element) => one.textContent?.length ?? 0
  const longestFirst = old.toSorted((one, other) => lengthOf(other) - lengthOf(one))
  return commonest(longestFirst, kindOf)[0]
}

/** `level`: it is to stand on this one, for which the shape has no look of its own. */
function paragraphLike(model: Element, text: string, level: number | undefined): Element {
  const paragraph = model.cloneNode(true) as Element
  const runs = children(paragraph, 'r', 'fld')
  const look = child(longestOf(runs), 'rPr') ?? child(paragraph, 'endParaRPr')
  const isLabelled = boldOf(child(runs[0], 'rPr')) && !boldOf(look)
  for (const one of children(paragraph)) if (one.localName !== 'pPr') one.remove()
  if (level !== undefined) {
    child(paragraph, 'pPr')?.remove()
    paragraph.prepend(make(paragraph, 'a:pPr', { lvl: `${level}` }))
  }
  const words = isLabelled ? text.replace(/^[^*:：]+[:：](?![\d/])/, '**$&**') : text
  paragraph.append(...stressRuns(words).flatMap(run => runsLike(paragraph, look, run)))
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
