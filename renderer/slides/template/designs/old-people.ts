import { type ContactKind, contactKinds } from '../../layouts/pieces/people'
import { textOf } from '../drawing/text'
import { attribute, child, children, whole } from '../nodes'
import type { Spoken } from './headed-lines'
import { paintLetters } from './painted-letters'

/** Names, what these people do and how to reach them, each in a look of its own. */
export interface OldPeople {
  lines: Spoken[]
  /** Each stands apart from the one above. */
  areApart: boolean
  /** The old line that each of some new ones looks like, if these say whom to ask, too. */
  likeOld(said: string[]): number[] | undefined
}

export function oldPeople(shape: Element): OldPeople | undefined {
  const lines = children(child(shape, 'txBody'), 'p').flatMap(paragraph => {
    const run = children(paragraph, 'r').find(one => textOf(one).trim())
    return run ? { paragraph, run } : []
  })
  const kinds = contactKinds(lines.map(({ paragraph }) => wordsOf(paragraph)))
  const looks = new Set(lines.map(({ run }) => lookOf(child(run, 'rPr'))))
  if (!kinds || looks.size < 2 || lines.some(({ paragraph }) => whole(child(paragraph, 'pPr'), 'lvl'))) return undefined
  const names = kinds.flatMap((kind, i) => (kind === 'name' ? i : []))
  const gapAt = (i: number, name: string) => whole(child(lines[i]?.paragraph, 'pPr', name, 'spcPts'), 'val') ?? 0
  return {
    lines: lines.map(({ paragraph, run }) => ({ paragraph, run: asLink(run) })),
    areApart: names.length > 1 && names.slice(1).every(i => gapAt(i - 1, 'spcAft') + gapAt(i, 'spcBef') > 0),
    likeOld(said) {
      const [first = '', second = '', ...others] = said
      const isBroken = said.length > kinds.length && isOneWord(first) && isOneWord(second)
      if (!isBroken) return likeKinds(said, kinds)
      const [name, ...more] = likeKinds([`${first} ${second}`, ...others], kinds) ?? []
      return name === undefined ? undefined : [name, name, ...more]
    },
  }
}

/** A long name may be broken into two lines. */
const wordsOf = (paragraph: Element) =>
  children(paragraph, 'r', 'br')
    .map(one => (one.localName === 'br' ? ' ' : textOf(one)))
    .join('')
    .trim()

const isOneWord = (line: string) => /^\p{L}[^\s\p{Nd}@]*$/u.test(line.trim())

function likeKinds(said: string[], kinds: ContactKind[]): number[] | undefined {
  const now = contactKinds(said)
  const other = kinds.findLastIndex(kind => kind !== 'name')
  return now?.map((kind, i) => {
    const like = kind === 'more' && !kinds.includes(kind) ? 'office' : kind
    const alike = kinds.flatMap((one, at) => (one === like ? at : []))
    const before = now.slice(0, i).filter(one => one === kind).length
    return alike[before] ?? alike.at(-1) ?? other
  })
}

function lookOf(look: Element | undefined): string {
  const color = children(child(look, 'solidFill'))[0]
  return [...['sz', 'b', 'i'].map(name => attribute(look, name)), attribute(color, 'val')].join()
}

/** New addresses look like the old ones, which were links. */
function asLink(run: Spoken['run']): Spoken['run'] {
  const copy = child(run, 'rPr', 'hlinkClick') ? (run?.cloneNode(true) as Element) : undefined
  const look = child(copy, 'rPr')
  if (!copy || !look) return run
  look.setAttribute('u', 'sng')
  paintLetters(look, 'schemeClr', 'hlink')
  return copy
}
