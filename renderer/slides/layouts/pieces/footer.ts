import { ellipsize } from '../../../../shared/basics/values'
import type { DeckSpec, SlideSpec } from '../../../../shared/slides/deck'
import type { SlideElement, TextPara } from '../../../../shared/slides/elements'
import type { FrameBox } from '../../../../shared/slides/template-frames'
import type { DeckTheme } from '../../../../shared/slides/themes'
import { withFaces } from '../../deck/template-theme'
import type { LayoutContext } from '../context'
import { dateLike, dayLike, inFigures } from '../values/dates'
import { dayOf, talkOn } from '../values/talk'
import { type Layer, layers, rect } from './shapes'
import { given, plain, spaced, textAt } from './text'

/** Footers as large as the text were never looked at. */
const mostAtFoot = 14

/** `footer`: what the deck wants there instead of its title, or of what its template has. */
export function footerElements(
  { footer: own, title, slides }: Pick<DeckSpec, 'footer' | 'title' | 'slides'>,
  number: number,
  context: LayoutContext,
): SlideElement[] {
  const { theme, page, frame } = context
  const { x, w } = context.contentFrame
  // What the template has there, its designer has seen in full.
  const standing = own === undefined ? standingWords(title, context) : undefined
  const said = own ?? (frame?.foot?.around && eventOf(slides)) ?? title
  const text = plain(standing ?? asLongAsFits(said, own !== undefined, context), frame && 'l')
  const pageNumber: TextPara[] = [{ runs: countedRuns(number, frame?.num ?? {}), align: 'r' }]
  if (frame) {
    // A large number is an ornament, but beside a footer as large it was an oversight.
    const isOrnament = !!frame.num && (frame.num.size !== frame.foot?.size || frame.num.y < 0.5 * page.h)
    const most = isOrnament ? Infinity : mostAtFoot
    return layers(
      frame.foot && placeholderText('Footer', withNumber(text, number, frame.foot), frame.foot, theme, mostAtFoot),
      frame.num && placeholderText('Slide Number', pageNumber, frame.num, theme, most),
      frame.role !== 'cover' && dayElement(slides, context),
    )
  }
  const small = { size: 10, line: 14, h: 16 }
  return layers(
    theme.band && rect({ x: 0, y: page.h - 4, w: page.w, h: 4 }, theme.accent, { name: 'Rule' }),
    textAt('Footer', { ...small, paras: text, w: 600 }, x, page.h - 28, theme.muted),
    textAt('Slide Number', { ...small, paras: pageNumber, w: 80 }, x + w - 80, page.h - 28, theme.muted),
  )
}

const mostLetters = 60

/** A long title is cut rather than set over the number. What the deck itself wants there is told if it has no room. */
function asLongAsFits(said: string, isWanted: boolean, { frame, m }: LayoutContext): string {
  const { size = 10, w: room } = frame?.foot ?? {}
  const isFitting = (text: string) => !!room && m.width(plain(text), { size: Math.min(size, mostAtFoot) }) <= room
  if (isFitting(said)) return said
  const text = said.trim()
  const cutAt = (most: number) => (text.length > most ? ellipsize(text, most).replace(/\s+\S*…$/, '…') : text)
  if (isWanted || !room) return cutAt(mostLetters)
  return [mostLetters, 50, 40, 30, 20].map(cutAt).find(isFitting) ?? ''
}

/** Where the old deck named its meeting at the foot, the new one names its own, if its cover does. */
function eventOf(slides: SlideSpec[]): string | undefined {
  const { occasion, date } = talkOn(slides)
  return occasion && given(occasion, date).join(', ')
}

function withNumber(words: TextPara[], number: number, { counted, around }: FrameBox): TextPara[] {
  const runs = words.flatMap(para => para.runs)
  if (around) {
    const [before, after] = around
    return [{ runs: [...runs, { text: before }, { text: String(number), isPageNumber: true }, { text: after }] }]
  }
  if (!counted) return words
  const { gap, isLast, ...look } = counted
  const between = runs.length > 0 ? [{ text: gap }] : []
  const own = { ...look, text: String(number), isPageNumber: true }
  return [{ runs: isLast ? [...runs, ...between, own] : [own, ...between, ...runs] }]
}

/** With the deck's title before them, where the template has one there and it fits. */
function standingWords(title: string, { frame, m }: LayoutContext): string | undefined {
  const { words, isAfterTitle, size = 10, w = 0 } = frame?.foot ?? {}
  const whole = `${title.trim()}  |  ${words}`
  return isAfterTitle && m.width(plain(whole), { size: Math.min(size, mostAtFoot) }) <= w ? whole : words
}

/** On each slide, where the template's own show one. Who names no day gives the talk today. */
export function dayElement(slides: SlideSpec[], context: LayoutContext): Layer {
  const { frame, today, languages } = context
  const { words } = frame?.date ?? {}
  const around = languages.isGuess ? undefined : languages.main
  return dateElement(dayOf(slides) ?? (words ? dayLike(words, today, around) : undefined), context)
}

/** The day of the talk in the template's place for it, which may only have room for one in figures. */
export function dateElement(date: string | undefined, context: LayoutContext): Layer {
  const { frame, m, theme, languages } = context
  const box = frame?.date
  if (!box || !date) return undefined
  // "16 October | winter term"
  const [day = ''] = date.split(/ [·|] /)
  const widthOf = (text: string) => m.width(plain(text), { size: box.size ?? 10 })
  const sample = box.words ?? ''
  const isFit = (text: string) => widthOf(text) <= Math.max(box.w, widthOf(sample))
  const isOfMachine = /^\d{4}-\d{2}-\d{2}$/.test(day)
  const alike = isOfMachine
    ? dayLike(sample, new Date(`${day}T12:00`), languages.main)
    : dateLike(sample, day, languages.main)
  const text = [alike, day, inFigures(day, languages.main)].find(text => text && isFit(text))
  return placeholderText('Date', plain(text, 'l'), box, theme, mostAtFoot)
}

/** With what the template writes around it: a 0 only before a single digit. */
export function countedRuns(number: number, { around = ['', ''] }: Pick<FrameBox, 'around'>): TextPara['runs'] {
  const [before, after] = around.map(text => (text && !(text === '0' && number > 9) ? [{ text }] : []))
  return [...(before ?? []), { text: String(number), isPageNumber: true }, ...(after ?? [])]
}

/** The alignment of `words` and the theme's colours and typeface hold where the template's box names none. */
export function placeholderText(name: string, words: TextPara[], box: FrameBox, theme: DeckTheme, most: number) {
  const { w, h, bold, face: { latin } = {}, anchor: valign = 'middle' } = box
  const face = latin && latin !== theme.body.latin ? withFaces(theme.body, { latin }) : undefined
  const style = { ...spaced(Math.min(box.size ?? 10, most), 1.3), face, bold, valign, nowrap: true, turn: box.turn }
  const paras = words.map(para => ({ ...para, align: box.align ?? para.align }))
  const text = textAt(name, { ...style, paras, w, h }, box.x, box.y, box.color ?? theme.muted)
  return text && box.isFilled ? { ...text, tpl: true } : text && [box.plate, text]
}
