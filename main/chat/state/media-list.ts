import { oneLine } from '../../../shared/basics/values'
import type { ChatRequest, DeckRecord } from '../../../shared/chat/chat'
import { type MediaIndex, type MediaItem, mediaLetters } from '../../../shared/media/media-item'
import { formatMinutesSeconds } from '../../../shared/media/media-time'

type Renewal = Pick<ChatRequest, 'media' | 'decks'>

/** No number of a chat is given twice, in whichever of its lists. */
export class Numbers {
  private readonly highest = new Map<string, number>()

  note(ids: readonly string[]): void {
    for (const id of ids) {
      const [letter = '', number] = [id[0], Number(id.slice(1)) || 0]
      this.highest.set(letter, Math.max(this.highest.get(letter) ?? 0, number))
    }
  }

  next(letter: string): string {
    const id = `${letter}${(this.highest.get(letter) ?? 0) + 1}`
    this.note([id])
    return id
  }
}

/** Starts with what the chat's cards show, and grows with what tools make. */
export class MediaList implements MediaIndex {
  readonly items: MediaItem[] = []
  readonly decks: DeckRecord[] = []

  constructor(
    media: MediaItem[] = [],
    private readonly numbers = new Numbers(),
  ) {
    this.renew({ media })
  }

  /** The cards know what has become of it all. Only what an agent has just made may not have come there yet. */
  renew({ media = [], decks = [] }: Renewal): void {
    const made = this.items.filter(({ from }) => from !== 'user')
    const shown = media.filter(({ id, ref }) => typeof id === 'string' && typeof ref === 'string')
    this.numbers.note([...shown, ...decks].map(({ id }) => id))
    const items = shown.map(card => {
      const known = made.find(({ id }) => id === card.id)
      if (!known) return card
      if (card.from === 'user') return { ...card, id: this.numbers.next(mediaLetters[card.kind]) }
      return card.pending ? known : Object.assign(known, { pending: false, failed: false, undone: false, ...card })
    })
    this.items.splice(0, this.items.length, ...items, ...made.filter(item => !items.includes(item)))
    const known = decks.filter(({ id, spec }) => /^d\d+$/.test(id) && typeof spec === 'string')
    const others = this.decks.filter(deck => !known.some(({ id }) => id === deck.id))
    this.decks.splice(0, this.decks.length, ...known, ...others)
  }

  find(text: string): MediaItem | null {
    const wanted = text.trim()
    if (!wanted) return null
    const id = wanted.replace(/^@/, '').toLowerCase()
    const usable = this.usable()
    return (
      usable.find(item => item.id.toLowerCase() === id) ??
      usable.find(item => item.ref === wanted) ??
      usable.findLast(item => item.name === wanted) ??
      null
    )
  }

  usable(): MediaItem[] {
    return this.items.filter(item => !item.failed)
  }

  add(item: Omit<MediaItem, 'id'>): MediaItem {
    const added = { ...item, id: this.numbers.next(mediaLetters[item.kind]) }
    this.items.push(added)
    return added
  }

  addDeck(deck: Omit<DeckRecord, 'id'>): DeckRecord {
    const added = { ...deck, id: this.numbers.next('d') }
    this.decks.push(added)
    return added
  }
}

/** Tells the model what there is and how to refer to it. Templates are only of use with what is told of their pages. */
export function mediaListText(items: readonly MediaItem[]): string {
  const lines = items.filter(item => !item.failed && item.kind !== 'template').map(lineOf)
  if (lines.length === 0) {
    return 'There are no videos, sounds or pictures in this conversation yet: the user can attach some, or generate them.'
  }
  return [
    'Videos, sounds, pictures and subtitles in this conversation (refer to them by id; newest last):',
    ...lines,
  ].join('\n')
}

export const kindWords: Record<MediaItem['kind'], string> = {
  video: 'video',
  audio: 'sound',
  image: 'picture',
  subs: 'subtitles',
  template: 'a PowerPoint file',
}

const sourceWords: Record<MediaItem['from'], string> = {
  user: 'sent by the user',
  folder: 'from the open folder',
  gen: 'made by a video or picture model',
  edit: 'made with edit_video',
  anim: 'made with render_animation',
  subs: 'made with make_subtitles',
  draw: 'drawn with draw_figure',
  pdf: 'cut out of a PDF the user sent',
}

function lineOf({ id, kind, name, prompt, of, duration, w, h, from, ref, pending, undone }: MediaItem): string {
  const source = sourceWords[from]
  if (pending) {
    return `- ${[id, kindWords[kind], prompt && `"${prompt}"`, source].filter(Boolean).join(' · ')} — still being made in the background, not ready yet`
  }
  const facts = [
    id,
    kindWords[kind],
    (name || prompt) && `"${oneLine(name || prompt || '').replaceAll('"', "'")}"`,
    kind === 'subs' && of && `of ${of}`,
    duration && formatMinutesSeconds(duration),
    w && h && `${w}×${h}`,
    kind !== 'subs' && of ? `${source} (from ${oneLine(of)})` : source,
    kind === 'image' && `ref ${ref}`,
  ]
  return `- ${facts.filter(Boolean).join(' · ')}${undone ? " — UNDONE by the user: don't use it" : ''}`
}
