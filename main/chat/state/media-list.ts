import { oneLine } from '../../../shared/basics/values'
import { type MediaIndex, type MediaItem, mediaLetters } from '../../../shared/media/media-item'
import { formatMinutesSeconds } from '../../../shared/media/media-time'

/** The media list of one turn. It starts with what the conversation has and grows with what tools make. */
export class MediaList implements MediaIndex {
  readonly items: MediaItem[]

  constructor(items: readonly MediaItem[] = []) {
    this.items = items.filter(({ id, ref }) => typeof id === 'string' && typeof ref === 'string')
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
    const letter = mediaLetters[item.kind]
    const numbers = this.items.filter(({ id }) => id.startsWith(letter)).map(({ id }) => Number(id.slice(1)) || 0)
    const added = { ...item, id: `${letter}${Math.max(0, ...numbers) + 1}` }
    this.items.push(added)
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
