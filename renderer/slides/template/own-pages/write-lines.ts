import { commonest } from '../../../../shared/basics/commonest'
import type { BulletItem } from '../../../../shared/slides/deck'
import type { TextRun } from '../../../../shared/slides/elements'
import { stressRuns } from '../../../../shared/slides/paragraphs'
import { longestOf } from '../drawing/text'
import { child, children, whole } from '../nodes'
import { inheritanceOf } from './draw-page'
import { make, type OpenPage } from './page-tree'
import { lookOfRun } from './words'

interface Line {
  text: string
  /** Below the first ones. */
  level: number
}

export const linesOf = (entries: readonly BulletItem[]): Line[] =>
  entries.flatMap(entry =>
    typeof entry === 'string'
      ? entry.split('\n').map(text => ({ text, level: 0 }))
      : [{ text: entry.text, level: 0 }, ...entry.sub.map(text => ({ text, level: 1 }))],
  )

const levelOf = (paragraph: Element) => whole(child(paragraph, 'pPr'), 'lvl') ?? 0

/** Puts new words into a shape, in the looks of its old ones. */
export function writeLines(shape: Element, lines: readonly Line[]): void {
  const body = child(shape, 'txBody')
  if (!body) return
  const old = children(body, 'p')
  const hasWords = (one: Element) => !!one.textContent?.trim()
  // Empty lines above the words hold them in their place.
  const spent = old.slice(Math.max(0, old.findIndex(hasWords)))
  const models = spent.some(hasWords) ? spent.filter(hasWords) : spent
  const top = Math.min(...models.map(levelOf))
  const looks = [0, 1].map(level => {
    const alike = models.filter(one => (level === 0 ? levelOf(one) === top : levelOf(one) > top))
    return modelsFor(lines.filter(line => line.level === level).length, alike)
  })
  const paragraphs = lines.flatMap(({ text, level }) => {
    const own = looks[level]?.shift()
    const model = own ?? models.at(-1)
    return model ? paragraphLike(model, text, own ? undefined : top + level) : []
  })
  const last = children(models.at(-1))
  const end = last.slice(last.findLastIndex(hasWords) + 1)
  paragraphs.at(-1)?.append(...end.filter(({ localName }) => localName === 'br'))
  models[0]?.before(...paragraphs)
  for (const one of spent) one.remove()
}

/** Without a mark before them, lines that hang look broken. */
export function alignLines(shape: Element, { context, above }: OpenPage): void {
  const from = inheritanceOf(shape, context, above)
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

/**
 * As many lines as before look as those, one by one. Otherwise only those keep their look that no other has, as a name on top
 * does, and all others are alike: like most, or the last.
 */
function modelsFor(count: number, old: Element[]): Element[] {
  if (count === old.length) return old
  const looks = old.map(one => paragraphLike(one, '', undefined).outerHTML)
  const isAlone = (look: string | undefined) => looks.filter(one => one === look).length === 1
  const usual = old[looks.indexOf(commonest(looks.toReversed())[0] ?? '')]
  return Array.from({ length: count }, (_, i) => (isAlone(looks[i]) ? old[i] : usual)).flatMap(one => one ?? [])
}

/** `level`: it is to stand on this one, for which the shape has no look of its own. */
function paragraphLike(model: Element, text: string, level: number | undefined): Element {
  const paragraph = model.cloneNode(true) as Element
  const runs = children(paragraph, 'r', 'fld')
  const look = child(longestOf(runs), 'rPr') ?? child(paragraph, 'endParaRPr')
  for (const one of children(paragraph)) if (one.localName !== 'pPr') one.remove()
  if (level !== undefined) {
    child(paragraph, 'pPr')?.remove()
    paragraph.prepend(make(paragraph, 'a:pPr', { lvl: `${level}` }))
  }
  paragraph.append(...stressRuns(text).flatMap(run => runsLike(paragraph, look, run)))
  return paragraph
}

function runsLike(owner: Element, look: Element | undefined, { text, bold, italic, script }: TextRun): Element[] {
  const own = make(owner, 'a:rPr')
  for (const { name, value } of look?.attributes ?? [])
    if (!/^(?:lang|altLang|dirty|err|smtClean)$/.test(name)) own.setAttribute(name, value)
  own.append(
    ...children(look)
      .filter(one => !/^hlink/.test(one.localName))
      .map(one => one.cloneNode(true)),
  )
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
