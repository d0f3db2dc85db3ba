import type { LevelLook, PlaceLook } from '../../../../shared/slides/template-designs'
import { type ContactKind, contactKinds } from '../../layouts/pieces/people'
import { textOf } from '../drawing/text'
import { child, children, whole } from '../nodes'
import { lookOfLetters } from './broken-lines'
import type { Spoken } from './headed-lines'
import { paintLetters } from './painted-letters'

/** Names, what these people do and how to reach them, each in a look of its own. */
export interface OldPeople {
  lines: Spoken[]
  /** Which of these lines are names. */
  names: number[]
  /** The old line that each of some new ones looks like, if these say whom to ask, too. */
  likeOld(said: string[]): number[] | undefined
}

export function oldPeople(shape: Element): OldPeople | undefined {
  const lines = children(child(shape, 'txBody'), 'p').flatMap(paragraph => {
    const run = children(paragraph, 'r').find(one => textOf(one).trim())
    return run ? { paragraph, run } : []
  })
  const kinds = contactKinds(lines.map(({ paragraph }) => wordsOf(paragraph)))
  const looks = new Set(lines.map(({ run }) => lookOfLetters(run)))
  if (!kinds || looks.size < 2 || lines.some(({ paragraph }) => whole(child(paragraph, 'pPr'), 'lvl'))) return undefined
  return {
    lines: lines.map(({ paragraph, run }) => ({ paragraph, run: asLink(run) })),
    names: kinds.flatMap((kind, i) => (kind === 'name' ? i : [])),
    likeOld(said) {
      const [first = '', second = '', ...others] = said
      const isBroken = said.length > kinds.length && isOneWord(first) && isOneWord(second)
      if (!isBroken) return likeKinds(said, kinds)
      const [name, ...more] = likeKinds([`${first} ${second}`, ...others], kinds) ?? []
      return name === undefined ? undefined : [name, name, ...more]
    },
  }
}

/** How they look, and whether each stands apart from the one above. */
export function withLooks(people: OldPeople, looks: LevelLook[]): NonNullable<PlaceLook['people']> {
  const gapAbove = (i: number) => (looks[i - 1]?.after ?? 0) + (looks[i]?.before ?? 0)
  const [, ...names] = people.names
  const within = looks.flatMap((_, i) => (i > 0 && !people.names.includes(i) ? gapAbove(i) : []))
  return { ...people, looks, areApart: names.length > 0 && names.every(i => gapAbove(i) > Math.min(...within)) }
}

/** A long name may be broken into two lines. */
const wordsOf = (paragraph: Element) =>
  children(paragraph, 'r', 'br')
    .map(one => (one.localName === 'br' ? ' ' : textOf(one)))
    .join('')
    .trim()

const isOneWord = (line: string) => /^\p{L}[^\s\p{Nd}@]*$/u.test(line.trim())

/** What looks as a line that the old ones lack. */
const likeOf: Partial<Record<ContactKind, ContactKind>> = { more: 'office', phone: 'mail', mail: 'phone' }

function likeKinds(said: string[], kinds: ContactKind[]): number[] | undefined {
  const now = contactKinds(said)
  const other = kinds.findLastIndex(kind => kind !== 'name')
  return now?.map((kind, i) => {
    const like = kinds.includes(kind) ? kind : likeOf[kind]
    const alike = kinds.flatMap((one, at) => (one === like ? at : []))
    const before = now.slice(0, i).filter(one => one === kind).length
    return alike[before] ?? alike.at(-1) ?? other
  })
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
