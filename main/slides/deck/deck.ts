import type { DeckRecord } from '../../../shared/chat/chat'
import type { DeckSpec, SlideSpec } from '../../../shared/slides/deck'
import { translate } from '../../../shared/texts/translate'
import type { SentFile } from '../sent-files'
import { type DeckLook, normalizeDeckLook } from './deck-look'
import { applyEdits, readEdits } from './edits'
import { compact, type Fields, listOf, textField } from './fields'
import type { DeckPage, MediaCheck } from './place'
import { type LeftOutSlide, SlideList } from './slide-list'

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

interface Draft extends Pick<NormalizedDeck, 'edit'> {
  /** All but the slides. */
  look: Omit<DeckSpec, 'slides'>
  list: SlideList
  /** How many slides the model wrote. */
  asked: number
  /** An edit of which nothing came through. */
  nothing?: boolean
}

const mostSlides = 60

/** Reads the arguments of `make_slides`: a new deck, or with `from` a new version of an earlier one. */
export async function normalizeDeck(args: Fields, sources: DeckSources): Promise<DeckVerdict> {
  const errors: string[] = []
  const look = normalizeDeckLook(args, sources.templates, sources.media, errors)
  const draft = args.from ? await newVersion(args, look, sources, errors) : await newDeck(args, look, sources, errors)
  if (!draft || errors.length > 0 || !isWorthMaking(draft))
    return { ok: false, reasons: [...errors, ...(draft?.list.left.flatMap(({ why }) => why) ?? [])] }
  const { slides, left, remarks } = draft.list
  const deck = compact({ ...draft.look, author: authorOf(slides), slides })
  const textsOf = (areLosses: boolean) => remarks.flatMap(({ text, isLoss }) => (isLoss === areLosses ? text : []))
  const notes = [...textsOf(false), ...(deck.template ? unusedInTemplate(look) : [])]
  return { ok: true, deck, left, notes, losses: textsOf(true), edit: draft.edit }
}

function unusedInTemplate({ accent, style = {} }: DeckLook): string[] {
  const ofStyle = (['background', 'title', 'titleColor', 'titleAlign'] as const).filter(name => style[name])
  const names = [...(accent ? ['accent'] : []), ...ofStyle.map(name => `style.${name}`)]
  return names.length > 0 ? [`no effect in a template, which has its own look: ${names.join(', ')}`] : []
}

/** With more than a third of it wrong, the model had better write it again. */
function isWorthMaking({ list, asked, nothing }: Draft): boolean {
  const lost = list.left.filter(({ kept }) => !kept).length
  return list.slides.length > 0 && !nothing && lost <= Math.max(1, Math.floor(asked / 3))
}

async function newDeck(args: Fields, look: DeckLook, sources: DeckSources, errors: string[]): Promise<Draft | null> {
  const written = listOf(args.slides)
  if (written.length === 0)
    return fail(errors, 'give the slides (an array), or from + edits to change a deck made before')
  checkCount(written.length, errors)
  const list = new SlideList(sources.media, await sources.pageIn(look.template))
  for (const [i, slide] of written.slice(0, mostSlides).entries()) list.add(slide, asWritten(i))
  const title = list.slides.find(({ layout }) => layout === 'title')?.title ?? translate('演示文稿')
  return { look: { title, theme: 'clarity', ...look }, list, asked: written.length }
}

async function newVersion(args: Fields, look: DeckLook, sources: DeckSources, errors: string[]): Promise<Draft | null> {
  const earlier = await earlierDeck(args.from, sources, errors)
  if (!earlier) return null
  const { id, deck } = earlier
  const edits = readEdits(args.edits, { id, count: deck.slides.length }, errors)
  const whole = Array.isArray(args.slides) ? args.slides : []
  const asked = whole.length || edits.replaced.size + edits.inserted.length
  const changesAnyway = Object.keys(look).length > 0 || edits.removed.size > 0
  if (asked === 0 && !changesAnyway) {
    return fail(
      errors,
      'nothing to change: give edits (or theme / accent / footer / logo / transition / style / template / title)',
    )
  }

  const list = new SlideList(sources.media, await sources.pageIn({ ...deck, ...look }.template))
  if (whole.length > 0) for (const [i, slide] of whole.entries()) list.add(slide, asWritten(i))
  else applyEdits(edits, { id, slides: deck.slides }, list)
  const { slides, changed } = list
  checkCount(slides.length, errors)
  return {
    look: lookOver(deck, look, sources.media, errors),
    list,
    edit: { from: id, changed: changesEverySlide(look, deck) ? slides.map((_, i) => i + 1) : changed },
    asked,
    nothing: !changesAnyway && changed.length === 0,
  }
}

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

/** The first name on the cover. */
function authorOf(slides: SlideSpec[]): string | undefined {
  const cover = slides.find(slide => slide.layout === 'title')
  return cover?.authors?.split(/[,，、;；\n]/)[0]?.trim()
}

/** The earlier pictures that stay are checked again. */
function lookOver(earlier: DeckSpec, look: DeckLook, media: MediaCheck, errors: string[]): DeckSpec {
  if (earlier.logo && !look.logo) media(earlier.logo, 'logo', 'image', errors)
  const backdrop = earlier.style?.backdrop
  if (backdrop && !look.style?.backdrop) media(backdrop, 'style backdrop', 'image', errors)
  return { ...earlier, ...look, style: look.style ? { ...earlier.style, ...look.style } : earlier.style }
}

function changesEverySlide(look: DeckLook, earlier: DeckSpec): boolean {
  const differs = (name: keyof DeckLook) => name in look && look[name] !== (earlier[name] ?? '')
  return (['theme', 'accent', 'logo', 'style', 'template', 'fixedWords', 'footer'] as const).some(differs)
}

function checkCount(count: number, errors: string[]): void {
  if (count > mostSlides) errors.push(`at most ${mostSlides} slides in one deck (got ${count})`)
}

function fail(errors: string[], text: string): null {
  errors.push(text)
  return null
}

const asWritten = (index: number) => `slide ${index + 1} as you wrote it`
