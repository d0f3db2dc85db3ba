import type { BulletItem } from '../../../../shared/slides/deck'
import type { TextRun } from '../../../../shared/slides/elements'
import { stressRuns } from '../../../../shared/slides/paragraphs'
import { textOf } from '../drawing/text'
import { child, children, whole } from '../nodes'
import { make } from './page-tree'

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

/** Puts new words into a shape. Each line looks as the old one in its place, and those that are more as the last one. */
export function writeLines(shape: Element, lines: readonly Line[]): void {
  const body = child(shape, 'txBody')
  if (!body) return
  const old = children(body, 'p')
  const written = old.filter(one => one.textContent?.trim())
  const models = written.length > 0 ? written : old
  const top = Math.min(...models.map(levelOf))
  const counts = [0, 0]
  const paragraphs = lines.flatMap(({ text, level }) => {
    const alike = models.filter(one => (level === 0 ? levelOf(one) === top : levelOf(one) > top))
    const place = counts[level] ?? 0
    counts[level] = place + 1
    const model = alike[Math.min(place, alike.length - 1)] ?? models.at(-1)
    return model ? paragraphLike(model, text, alike.length > 0 ? undefined : top + level) : []
  })
  for (const one of old) one.remove()
  body.append(...paragraphs)
}

/** `level`: it is to stand on this one, for which the shape has no look of its own. */
function paragraphLike(model: Element, text: string, level: number | undefined): Element {
  const paragraph = model.cloneNode(true) as Element
  const runs = children(paragraph, 'r', 'fld')
  // The one with most letters: a short one may only be stressed.
  const longest = runs.toSorted((one, other) => textOf(other).length - textOf(one).length)[0]
  const look = child(longest, 'rPr') ?? child(paragraph, 'endParaRPr')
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
    if (!/^(?:lang|altLang|dirty|err)$/.test(name)) own.setAttribute(name, value)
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
    return i > 0 ? [make(owner, 'a:br'), run] : [run]
  })
}
