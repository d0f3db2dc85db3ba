import { countingOf } from '../../../shared/slides/counting'
import { namesMonth } from '../../../shared/slides/months'
import type { NamedDesign } from '../../../shared/slides/template-designs'
import { isDay } from '../layouts/values/dates'
import { hasDigits, type Said } from './said-in-parts'

/** The parts' texts, place by place, and how well the form goes with them. None where it is for something else. */
export function inParts(
  { kind, parts: said }: Said,
  form: NamedDesign,
): { rank: number; texts: string[][] } | undefined {
  const { parts = [], places } = form
  const own = parts.map(part => part.flatMap(order => places.find(place => place.order === order) ?? []))
  const promptsAt = (at: number) => own.map(part => part[at]?.prompt ?? '')
  const firsts = promptsAt(0)
  if (own.flat().some(({ prompt }) => namesColor.test(prompt ?? ''))) return undefined
  const size = own[0]?.length ?? 0
  const counting = countingOf(firsts)
  const begins = counting ? 'counts' : beginningsOf(firsts, form)
  const areAllSaid = said.every(({ text }) => text)
  if (kind === 'agenda') {
    if (!counting && begins !== 'heads') return undefined
    return { rank: 0, texts: said.map(({ head }, i) => (counting ? [counting(i), head] : [head])) }
  }
  if (kind === 'figures') {
    const notes = said.filter(({ note }) => note).length
    // Under what each counts, a page may have a further line. Without a whole sentence, cards drawn for it are half empty.
    const canLackNotes = !form.slide || own.every(([, label, note]) => (note?.letters ?? 0) < 3 * (label?.letters ?? 0))
    const areWhole = size === 3 ? notes === said.length || (notes === 0 && canLackNotes) : size === 2 && notes === 0
    const isFitting = begins === 'figures' && areWhole
    const rank = size === 3 && notes === 0 ? 1 : 0
    return isFitting ? { rank, texts: said.map(({ head, text, note = '' }) => [head, text, note]) } : undefined
  }
  // It shows how large the numbers in its words are.
  if (form.drawn || form.saysMore) return undefined
  if ((form.isChain && kind !== 'steps' && kind !== 'dates') || (form.isJoined && kind === 'cards')) return undefined
  if (counting && kind !== 'sides') {
    const areBoth = promptsAt(1).every(prompt => prompt.includes('\n'))
    // Who speaks or how long it takes is said of what goes on.
    if (size > 2 && areBoth && kind === 'cards') return undefined
    const texts = counted(said, counting, size, areBoth)
    return texts && { rank: form.isChain ? 1 : 2, texts }
  }
  const isForPoints = own.flat().some(place => place.kind === 'content')
  if (!areAllSaid || (isForPoints && kind !== 'sides')) return undefined
  // Between the date and what happens then, many have a name or a place. Above and below a line, that would leave a gap.
  if (kind === 'dates' && begins === 'dates' && size === 3 && !form.isFixed)
    return { rank: 1, texts: said.map(({ head, text }) => [head, '', text]) }
  if (size === 1 && kind === 'cards' && !firsts.some(holdsFigure))
    return { rank: 3, texts: said.map(({ head, text }) => [`${head}\n${text}`]) }
  // A single line would stand there as the heading that each text has of its own.
  if (size !== 2 || (kind === 'cards' && promptsAt(1).every(isHeaded))) return undefined
  const texts = said.map(({ head, text }) => [head, text])
  const longest = Math.max(...said.map(({ text }) => text.length))
  if (kind === 'dates' && begins === 'dates') return { rank: 0, texts }
  // Columns are equals, and steps aren't: arrows have to lead from each to the next.
  const isMeant = kind === 'cards' || !!form.isChain
  const isOfColumns = kind === 'sides' ? parts.length === said.length : isMeant && said.length > 2
  // A page made for more would look empty.
  const isFilled = !!form.slide || places.every(({ kind, letters }) => kind !== 'text' || 4 * longest >= letters)
  return begins === 'heads' && isOfColumns && isFilled ? { rank: form.isChain ? 1 : 3, texts } : undefined
}

/** Such a page shows which colours a company has, and no content in them. */
const namesColor = /#[\dA-F]{6}\b|\b(RGB|CMYK|HEX)\b.*\d/i

/** A line of it begins with one. */
const holdsFigure = (text: string) => /^\P{L}{0,2}\p{Nd}/mu.test(text)

function isHeaded(text: string): boolean {
  const [head = '', next = ''] = text.split('\n')
  return head.length < 0.7 * next.length
}

const isYear = /^(19|20)\p{Nd}{2}$/u

/** What the house has over the texts of such a slide. */
function beginningsOf(prompts: string[], { slide, hasFigures }: NamedDesign): 'figures' | 'dates' | 'heads' | 'quotes' {
  // Its prompts are samples, if it has any.
  if (!slide) return hasFigures ? 'figures' : 'heads'
  if (prompts.every(prompt => isDay(prompt) || namesMonth(prompt) || isYear.test(prompt))) return 'dates'
  if (prompts.some(prompt => /^["\p{Pi}„「『]/u.test(prompt))) return 'quotes'
  // "Week 1", "Week 2"
  const [first = '', ...others] = prompts.map(prompt => prompt.replace(/\p{Nd}+/gu, ''))
  const areStages = /^\p{L}/u.test(prompts[0] ?? '') && others.every(other => other === first)
  if (!prompts.every(hasDigits) || areStages) return 'heads'
  return hasFigures ? 'figures' : prompts.length > 2 ? 'dates' : 'heads'
}

/**
 * A heading may have a place of its own or stand over the text in one. What is at the side of both, as who speaks or how
 * long it takes, stays empty.
 */
function counted(
  said: Said['parts'],
  numberOf: (i: number) => string,
  size: number,
  areBoth: boolean,
): string[][] | undefined {
  const withTexts = said.filter(({ text }) => text).length
  if (size === 3 && !areBoth && withTexts === said.length)
    return said.map(({ head, text }, i) => [numberOf(i), head, text])
  if (size < 2 || (size > 2 && !areBoth) || withTexts !== (areBoth ? said.length : 0)) return undefined
  return said.map(({ head, text }, i) => [numberOf(i), [head, text].filter(Boolean).join('\n')])
}
