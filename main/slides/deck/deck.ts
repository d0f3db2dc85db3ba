/*
 * Turns the loose arguments of a call into a deck that can be drawn, or into the reasons for
 * refusing it. The look is read first, then a plan is made from the slides given or from an
 * earlier deck with its edits, and the planned slides are read against the page of the template
 * that holds in the end. The helpers share one `errors` array: without a plan the call ends at
 * once, while other errors wait until the slides are read, so that the reasons are told together.
 */
import type { DeckRecord } from '../../../shared/chat/chat'
import type { DeckSpec } from '../../../shared/slides/deck'
import { translate } from '../../../shared/texts/translate'
import type { SentFile } from '../sent-files'
import { type DeckLook, normalizeDeckLook } from './deck-look'
import { editedSlides, readEdits } from './edits'
import { type Fields, listOf, textField, withoutStars } from './fields'
import type { DeckPage, MediaCheck } from './place'
import { type LeftOutSlide, readSlides, type WantedSlide } from './slide-list'

/** What a call may refer to. */
export interface DeckSources {
  decks: readonly DeckRecord[]
  templates: readonly SentFile[]
  media: MediaCheck
  readDeck(record: DeckRecord): Promise<DeckSpec | null>
  /** The page of a deck in that template, if any. */
  pageIn(template: string | undefined): Promise<DeckPage>
}

export interface NormalizedDeck {
  deck: DeckSpec
  left: LeftOutSlide[]
  /** What was made in another way than it was written. */
  notes: string[]
  /** What was written and isn't shown. */
  losses: string[]
  /** For a new version of a deck: that deck's id, and the numbers of the slides that are new or rewritten. */
  edit?: { from: string; changed: number[] }
}

export type DeckVerdict = ({ ok: true } & NormalizedDeck) | { ok: false; reasons: string[] }

/** What a call asks for. */
interface Plan {
  /**
   * For a new version this is the whole earlier deck with the new look laid over it, its old
   * slides included.
   */
  look: Partial<DeckSpec>
  wanted: WantedSlide[]
  /** The deck of which this is a new version. */
  earlier?: { id: string; deck: DeckSpec }
  /** It differs from that one also without a new slide. */
  changesAnyway?: boolean
}

/**
 * Counted over the slides wanted, before wrong ones are left out.
 */
const mostSlides = 60

/** Reads the arguments of `make_slides`: a new deck, or with `from` a new version of an earlier one. */
export async function normalizeDeck(args: Fields, sources: DeckSources): Promise<DeckVerdict> {
  const errors: string[] = []
  const look = normalizeDeckLook(args, sources.templates, sources.media, errors)
  const plan = args.from ? await newVersion(args, look, sources, errors) : newDeck(args, look, errors)
  if (!plan) return { ok: false, reasons: errors }
  const { wanted, earlier, changesAnyway } = plan
  if (wanted.length > mostSlides) errors.push(`at most ${mostSlides} slides in one deck (got ${wanted.length})`)

  // The plan's template counts, not the call's: a new version that names none stays in that of the
  // earlier deck, and places on its slides are measured on that page.
  const page = await sources.pageIn(plan.look.template)
  const { slides, left, changed, remarks } = readSlides(wanted, sources.media, page)
  // If the one change to an earlier deck was wrong and its old slide stayed, `changed` is empty,
  // and the call is refused rather than answered with a mere copy.
  const isEmpty = slides.length === 0 || (changed.length === 0 && !changesAnyway)
  // With more than a third of it wrong, the model had better write it again.
  const most = Math.max(1, Math.floor(wanted.filter(isWritten).length / 3))
  // Slides that fell back to their stored form don't count here, but earlier slides that had to go
  // do. With 6 written slides 2 may be lost, with 1 to 5 just one.
  if (errors.length > 0 || isEmpty || left.filter(({ kept }) => !kept).length > most)
    return { ok: false, reasons: [...errors, ...left.flatMap(({ why }) => why)] }

  const cover = slides.find(slide => slide.layout === 'title')
  const title = withoutStars(plan.look.title ?? cover?.title ?? translate('演示文稿'))
  const [author] = cover?.authors?.split(/[,，、;；\n]/) ?? []
  // The order matters: the look may replace the default theme, while title, author and slides must
  // come after it, as the look of a new version still holds the earlier ones.
  const deck: DeckSpec = { theme: 'clarity', ...plan.look, title, author: author?.trim(), slides }
  const textsOf = (areLosses: boolean) => remarks.flatMap(({ text, isLoss }) => (isLoss === areLosses ? text : []))
  return {
    ok: true,
    deck,
    left,
    notes: [...textsOf(false), ...(deck.template ? unusedInTemplate(look) : [])],
    losses: textsOf(true),
    edit: earlier && {
      from: earlier.id,
      changed: changesEverySlide(look, earlier.deck) ? slides.map((_, i) => i + 1) : changed,
    },
  }
}

/**
 * A slide taken over from the earlier deck has no `written`. One written as null counts as
 * written, and so can be told of as wrong.
 */
const isWritten = ({ written }: WantedSlide) => written !== undefined

function unusedInTemplate({ accent, style = {} }: DeckLook): string[] {
  const ofStyle = (['background', 'title', 'titleColor', 'titleAlign'] as const).filter(name => style[name])
  const names = [...(accent ? ['accent'] : []), ...ofStyle.map(name => `style.${name}`)]
  return names.length > 0 ? [`no effect in a template, which has its own look: ${names.join(', ')}`] : []
}

function newDeck(args: Fields, look: DeckLook, errors: string[]): Plan | null {
  const wanted = asWritten(listOf(args.slides))
  if (wanted.length > 0) return { look, wanted }
  return fail(errors, 'give the slides (an array), or from + edits to change a deck made before')
}

async function newVersion(args: Fields, look: DeckLook, sources: DeckSources, errors: string[]): Promise<Plan | null> {
  const earlier = await earlierDeck(args.from, sources, errors)
  if (!earlier) return null
  const { id, deck } = earlier
  const edits = readEdits(args.edits, { id, count: deck.slides.length }, errors)
  // Unlike for a new deck, slides given as lines of text are not taken here. A filled array
  // replaces the earlier slides, and an empty one leaves the edits in force.
  const whole = Array.isArray(args.slides) ? asWritten(args.slides) : []
  const wanted = whole.length > 0 ? whole : editedSlides(edits, { id, slides: deck.slides })
  // A removal must be counted by itself, since it leaves no written slide behind.
  const changesAnyway = Object.keys(look).length > 0 || edits.removed.size > 0
  if (changesAnyway || wanted.some(isWritten))
    return { look: lookOver(deck, look, sources.media, errors), wanted, earlier, changesAnyway }
  return fail(
    errors,
    'nothing to change: give edits (or theme / accent / footer / logo / transition / style / template / title)',
  )
}

const asWritten = (slides: unknown[]): WantedSlide[] =>
  slides.map((written, i) => ({ what: `slide ${i + 1} as you wrote it`, written }))

async function earlierDeck(from: unknown, { decks, readDeck }: DeckSources, errors: string[]) {
  const asked = textField(from, 20)
  const record = decks.find(({ id }) => id.toLowerCase() === asked.toLowerCase())
  if (!record) {
    const known = decks.length > 0 ? ` (the decks: ${decks.map(({ id }) => id).join(', ')})` : ''
    return fail(errors, `there is no deck "${asked}"${known}`)
  }
  const deck = await readDeck(record)
  if (deck) return { id: record.id, deck }
  return fail(errors, `the deck ${record.id} can't be read any more (its file is gone) — write the whole deck again`)
}

/** The earlier pictures that stay are checked again. */
function lookOver(earlier: DeckSpec, look: DeckLook, media: MediaCheck, errors: string[]): DeckSpec {
  // Called for the errors it adds; the result isn't needed. A logo given in this call was checked
  // with the look already.
  if (earlier.logo && !look.logo) media(earlier.logo, 'logo', 'image', errors)
  const backdrop = earlier.style?.backdrop
  if (backdrop && !look.style?.backdrop) media(backdrop, 'style backdrop', 'image', errors)
  // Merged by key, so that { text } with a new { accent } keeps both; a plain spread of the look
  // would drop the earlier text.
  const joined = (name: 'style' | 'fixedWords') => look[name] && { [name]: { ...earlier[name], ...look[name] } }
  return { ...earlier, ...look, ...joined('style'), ...joined('fixedWords') }
}

function changesEverySlide(look: DeckLook, earlier: DeckSpec): boolean {
  // `in` lets a template that was explicitly taken away count, though its value is undefined.
  // Objects are compared by identity, so a style that is given counts as different even with equal
  // values.
  const differs = (name: keyof DeckLook) => name in look && look[name] !== earlier[name]
  return (['theme', 'accent', 'logo', 'style', 'template', 'fixedWords', 'footer'] as const).some(differs)
}

function fail(errors: string[], text: string): null {
  errors.push(text)
  return null
}
