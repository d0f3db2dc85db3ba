import { namesMonth } from '../../../shared/slides/months'
import { sum } from '../layouts/pieces/geometry'
import { bestLines } from './even-lines'

/** A paragraph's words as they are measured, and how long its lines may be. */
export interface MeasuredWords {
  words: string[]
  widths: number[]
  /** The width of the space before each; 0 after a hyphen. */
  spaces: number[]
  /** Hyphens can hold words together as spaces do. */
  hasFirmHyphens?: boolean
  room: number
  /** Its lines should be about as long as each other. Else only faults are mended, and the last line may be shorter. */
  isEven?: boolean
  /** Its breaks are held whatever that takes: it is a title, a quote, or a few centred words. */
  isFirm?: boolean
  /** Some programs make the words of a heading smaller than others do, and would break it elsewhere. */
  isHeading?: boolean
}

/**
 * Breaks as a typesetter sets them, in no more lines than the words take anyway. Answers the words that stay with the one
 * before them: with no-break spaces there, any program breaks at these places, and the text can still be edited.
 */
export function heldWords(text: MeasuredWords): Set<number> {
  const { words, spaces, hasFirmHyphens } = text
  const usual = startsIn(text)
  const best = usual.length > 0 ? bestStarts(text, usual) : usual
  const isOwn = best.some((start, i) => start !== usual[i])
  // Other texts are broken anew by who edits them, or has another typeface: as few of their words as can be stay together.
  const shares = [...(text.isHeading ? [1.25] : []), ...(isOwn ? [text.isFirm ? 1.05 : 1] : [])]
  const forced = [false, ...(hasFirmHyphens && isOwn ? [true] : [])].flatMap(isFirm =>
    shares.map(share => heldFor(text, best, share, isFirm)),
  )
  const isHolding = (held: Set<number>) => isSafe(text, held) && `${startsIn(text, held)}` === `${best}`
  const held = forced.find(isHolding) ?? wholeEnd(text, isOwn)
  const lines = `${startsIn(text, held)}`
  // Where another program breaks elsewhere, these stay together too, and no short word is alone at the end.
  const isLoneEnd = (i: number) =>
    i > 2 && i === words.length - 1 && (text.widths[i] ?? 0) < 0.4 * text.room && (text.isHeading || !held.has(i - 1))
  for (const i of words.keys()) {
    if (!spaces[i] || held.has(i) || !(isLoneEnd(i) || belongTogether(words[i - 1] ?? '', words[i] ?? ''))) continue
    const more = new Set([...held, i])
    if (isSafe(text, more) && `${startsIn(text, more)}` === lines) held.add(i)
  }
  return held
}

/** Where its best breaks would hold too much together, at least no short word is alone on the last line. */
function wholeEnd(text: MeasuredWords, isOwn: boolean): Set<number> {
  const last = text.words.length - 1
  const held = new Set([last])
  const isAlone = startsIn(text).at(-1) === last && (text.widths[last] ?? 0) < 0.4 * text.room
  return isOwn && isAlone && text.spaces[last] && isSafe(text, held) ? held : new Set()
}

/** Which words begin the further lines when each takes as many as it holds. */
export function startsIn(text: MeasuredWords, held = new Set<number>(), room = text.room): number[] {
  const { words, spaces } = text
  const starts: number[] = []
  let used = 0
  for (let i = 0; i < words.length; ) {
    let end = i + 1
    while (held.has(end)) end++
    const [space, width] = [i > 0 ? (spaces[i] ?? 0) : 0, widthOf(text, i, end)]
    if (i > 0 && used + space + width > room) {
      starts.push(i)
      used = width
    } else used += space + width
    i = end
  }
  return starts
}

const widthOf = ({ widths, spaces }: MeasuredWords, from: number, to: number) =>
  sum(widths.slice(from, to)) + sum(spaces.slice(from + 1, to))

/** Another typeface may be a little wider or narrower. No line more there, and nothing that is too long for one. */
function isSafe(text: MeasuredWords, held: Set<number>): boolean {
  const { words, widths, room, isEven, isFirm } = text
  const starts = [...words.keys()].filter(i => !held.has(i))
  const groups = starts.map((from, i) => {
    const end = starts[i + 1] ?? words.length
    const width = widthOf(text, from, end)
    return { width, count: end - from, besideLongest: width - Math.max(...widths.slice(from, end)) }
  })
  // Where lines break elsewhere, one before such words ends earlier by so much.
  const isLight = ({ count, besideLongest }: (typeof groups)[number]) =>
    isFirm || (besideLongest <= 0.4 * room && (isEven || count < 5))
  return (
    (held.size === 0 || groups.every(group => isLight(group) && group.width <= 0.94 * room)) &&
    [1.05, 1, 0.95].every(share => {
      const usual = startsIn(text, undefined, Math.min(1, share) * room)
      return startsIn(text, held, share * room).length <= usual.length
    })
  )
}

/**
 * What begins a line is held together up to the word that is too much for the line before, also in another program. `share`:
 * of its room, what words may take there. `isFirm`: hyphens are held, too.
 */
function heldFor(text: MeasuredWords, starts: number[], share: number, isFirm: boolean): Set<number> {
  const { words, spaces, room } = text
  const held = starts.flatMap((start, i) => {
    const left = share * room - widthOf(text, starts[i - 1] ?? 0, start) - (spaces[start] ?? 0)
    const over = words.findIndex((_, j) => j >= start && widthOf(text, start, j + 1) > left)
    const end = Math.min(over < 0 ? words.length : over + 1, starts[i + 1] ?? words.length)
    return Array.from({ length: end - start - 1 }, (_, j) => start + 1 + j)
  })
  return new Set(held.filter(i => isFirm || spaces[i]))
}

function bestStarts(text: MeasuredWords, usual: number[]): number[] {
  const { words, room } = text
  const lines = usual.length + 1
  const mean = widthOf(text, 0, words.length) / lines
  // Lines of a longer text are full, whatever word ends them. In a narrow place nearly every line would end early.
  const isLong = !text.isEven && lines > 3
  const weight = isLong ? 0 : Math.min(1, Math.max(text.isEven ? 0.8 : 0.3, (words.length / lines - 1) / 3))
  const pause = text.isEven ? -0.2 : isLong ? 0 : -0.05
  const count = isLong ? 0.1 : 0.8
  // A word is broken in a heading only where nothing else keeps its size.
  const hyphen = text.isEven ? 1.5 : isLong ? 0 : 0.15
  const left = text.isEven ? weight : 3 * weight
  const [lone, end] = text.isEven ? [0.6, 0.33] : [0.7, 0.2]
  // Headings are read in phrases, which begin with the first of such words.
  const isPhrase = (word: string, before = '') => !!text.isEven && small.test(word) && !small.test(before)
  const costs = words.map(
    (word, i) =>
      breakCost(words, i, { weight, pause, count, hyphen, left }) - (isPhrase(word, words[i - 1]) ? 0.05 : 0),
  )
  const isVietnamese = vietnamese.test(words.join(' '))
  const lineCost = (from: number, to: number) => {
    const width = widthOf(text, from, to)
    if (width > room) return Infinity
    const isLast = to === words.length
    const isAlone = to - from <= (isVietnamese ? 2 : 1)
    const uneven = text.isEven ? ((width - mean) / mean) ** 2 : isLast ? 0 : (1 - width / room) ** 2
    // A short word that is alone over others looks forgotten there.
    const isLost = isAlone && !isLast && width < 0.5 * room
    // No phrase is worth that to a few words under a figure.
    const isLopsided = !!text.isEven && !text.isHeading && width < 0.7 * mean
    // Nor to running text, where the next word had its room.
    const isRagged =
      !text.isEven && lines > 2 && !isLast && !pauses.test(words[to - 1] ?? '') && widthOf(text, from, to + 1) <= room
    return (
      uneven +
      Math.max(0, (isAlone ? lone : isLast ? end : 0) - width / room) +
      (isLost ? 0.4 : 0) +
      (isLopsided ? 0.1 : 0) +
      (isRagged ? Math.max(0, 0.72 - width / room) : 0)
    )
  }
  const costOf = (starts: number[]) =>
    [0, ...starts].reduce((sum, start, i) => {
      return sum + (costs[start] ?? 0) + lineCost(start, starts[i] ?? words.length)
    }, 0)
  const best = bestLines(words.length, lines, { line: lineCost, start: word => costs[word] ?? 0 })
  return best.cost < costOf(usual) - (text.isEven ? 0 : 0.03) ? best.starts : usual
}

/** What it costs to end a line with a small word, a mark, a number before what that counts, a hyphen, or a small word after a mark. */
type Shares = Record<'weight' | 'pause' | 'count' | 'hyphen' | 'left', number>

/** How bad it is to begin a line with that word: 0.1 is as bad as a line a third shorter than others. */
function breakCost(words: string[], i: number, { weight, pause, count, hyphen, left }: Shares): number {
  const [before = '', next = '', after = ''] = words.slice(Math.max(0, i - 1), i + 2)
  if (i === 0) return 0
  if (/^[\p{Po}»\p{Sc}‰%](?![\p{L}\p{Nd}])/u.test(next) || /^[«„(]$/.test(before)) return 2
  // "back-up", "e-mail"
  if (before.endsWith('-') && (before.length < 5 || /^\p{L}{1,3}(?!\p{L})/u.test(next))) return Math.max(0.6, hyphen)
  if (/\p{L}-$/u.test(before)) return hyphen
  if (belongTogether(before, next)) return isNumber.test(before) ? 2 : 0.8
  if (counts(before, next)) return isWholeWith(next) ? 0.8 : count
  // "15:00 to 16:00", "from 186 to 439"
  const third = words[i - 2] ?? ''
  if (until.test(next) && areEnds(before, after)) return 1.2
  if (until.test(before) && areEnds(third, next)) return 1.2
  // "2022 m. turėjo"
  const isShortened = /\.$/.test(before) && /^[\p{Ll}–—]/u.test(next)
  if (!isShortened && pauses.test(before)) return pause
  if (/^[–—=+→]/.test(next)) return 0.3 * Math.max(0.3, weight)
  // "Option 2", "HX 40", "semestre 2026", "à la séance 4, contre", "a force 9 with"
  const number = next.replace(/\P{Nd}+$/u, '')
  const isLast = !after || number !== next || small.test(after)
  const isNamed =
    (/^\p{Lu}/u.test(before) || (isLast && isNoun.test(before) && !small.test(before))) && !counts(next, after)
  if (isNumber.test(number) && (isNamed || isYear.test(number))) return 0.4
  if (isLabelled(before, next, after)) return 0.8
  // "Neil Garrity"
  if (isName.test(before) && isName.test(next.replace(/\P{L}+$/u, ''))) return 0.15
  // “no / visible next step”, and the first word of a sentence
  const isOpened = /^[“„«‘(][^”“»’)]*$/.test(before) || /[.!?]$/.test(words[i - 2] ?? '')
  const isWhole = isMeasured(third, before) || isLabelled(third, before, next)
  // "Une journée, / par un plombier"
  const isLeft = /[,;:]$/.test(third) && small.test(before)
  return (
    (isOpened ? 0.15 : 0) + (isWhole ? 0 : smallCost(before.replace(/^[^\p{L}\p{N}]+/u, '')) * (isLeft ? left : weight))
  )
}

/** "Option B", and not "Building A House" or "so do I". */
function isLabelled(noun: string, label: string, after: string): boolean {
  const isLabel = /^[^\P{Lu}I]\P{L}*$/u.test(label) && !(label === 'A' && /^\p{Lu}/u.test(after))
  return isLabel && isNoun.test(noun) && !small.test(noun)
}

function smallCost(word: string): number {
  if (article.test(word)) return 0.25
  if (subject.test(word)) return 0.08
  const isShort = word.length <= 2 && !pronoun.test(word) && !vietnamese.test(word)
  return isShort || small.test(word) ? 0.12 : 0
}

const isNumber = /^[^\p{L}\p{Nd}]*\p{Nd}[\p{Nd}.,’\u202f\u00a0–-]*$/u

const pauses = /[,;:.!?–—،؛۔؟।…)]$/

const until = /^(?:to|until|bis|à|au|a|al|alle|às|tot|do|–)$/i

const areEnds = (...words: string[]) =>
  [/^\p{Nd}{1,2}[:.h]\p{Nd}{2}\P{Nd}?$/u, isNumber].some(end => words.every(word => end.test(word)))

const isNoun = /^\p{L}{3,}$/u

const isName = /^\p{Lu}\p{Ll}+$/u

const isYear = /^\D?(?:19|20)\d\d$/

/** "2.4 million" and "3 March" are one number and one day. */
const isWholeWith = (next: string) =>
  /^(?:mil[jlh]|mio|bill|mrd)/i.test(next) || namesMonth(next.replace(/\P{L}+$/u, ''))

/** "7 days", "19 décembre", "3. März", and not "2027 gelten" or "40 und". */
function counts(number: string, next: string): boolean {
  const isCount = isNumber.test(number) && !isYear.test(number) && !number.endsWith(',')
  return isCount && /^\p{L}/u.test(next) && !small.test(next)
}

/** Also in a line's middle. French has spaces before some marks. Slavic and Romance languages have words of one letter, which never end a line; in English only "a" does. */
function belongTogether(before: string, next: string): boolean {
  return /^[(„«"]?[^\P{Ll}a]$/u.test(before) || /^[:;?!»]/.test(next) || before === '«' || isMeasured(before, next)
}

const isMeasured = (number: string, next: string) => /\d$/.test(number) && unit.test(next) && !small.test(next)

const unit = /^(?:[%‰°]|\p{Sc}|\p{L}{1,2}[²³]?(?![\p{L}\d]))/u

export const leadsOn = (word: string) => small.test(word)

/** Words that lead on to what follows them, as numbers do to what they count. */
const small = new RegExp(
  `^(?:${[
    'a an the and or of to in on at by for from with than into about as is are per their your our if that but',
    'two three four five six seven eight nine ten half',
    'zwei drei vier fünf sechs sieben acht neun zehn',
    'deux trois quatre cinq sept huit neuf dix dos tres cuatro cinco seis siete ocho nueve diez',
    'due tre quattro cinque sei sette otto nove dieci twee drie vijf zes zeven negen tien',
    'der die das den dem des ein eine[mnrs]? und oder zu zur zum im am an auf aus bei bis für mit nach pro über um unter von vom vor wenn dass',
    'le la les un une et ou où à au aux de du dans en par pour sur avec leurs? nos que si',
    'el los las una y o al del con por para su sus',
    'och för med som till från att ett og til fra dla bez nad przez przed oraz gdy',
    'il lo gli i e di da della dell[eo] nella con su tra os as do dos na no em um uma het een van voor naar met op te',
  ]
    .join(' ')
    .replaceAll(' ', '|')})$`,
  'i',
)

const article =
  /^(?:an?|half|the|der|die|das|den|dem|des|ein|eine[mnrs]?|le|la|les|une?|el|l[ao]s|una|il|lo|gli|i|o|os|uma?|de|het|een)$/i

const subject = /^(?:I|we|he|she|they|you|ich|wir|er|sie)$/i

const pronoun = /^(?:it|us|me|up|es)$/i

const vietnamese = /[ạảấầẩẫậắằẳẵặẹẻẽếềểễệỉịọỏốồổỗộớờởỡợụủứừửữựỳỵỷỹ]/i
