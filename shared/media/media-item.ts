import type { DeckRecord } from '../chat/chat'

/**
 * A picture, video, sound or subtitle file of a conversation, or a PowerPoint file in whose look decks can be made, under the
 * short name by which the model calls it.
 */
export interface MediaItem {
  /** A letter and a number counted from 1 for each letter. */
  id: string
  kind: 'video' | 'audio' | 'image' | 'subs' | 'template'
  /** Address or path; empty while the media is being made and after that failed. */
  ref: string
  name?: string
  /** The start of what it was made from. */
  prompt?: string
  /** Seconds. */
  duration?: number
  w?: number
  h?: number
  /** Where it comes from: the user, an open folder, a generation, a PDF figure, a drawing, subtitles, an animation, a video edit. */
  from: 'user' | 'folder' | 'gen' | 'pdf' | 'draw' | 'subs' | 'anim' | 'edit'
  /** The user sent the picture as an example of a style. */
  look?: boolean
  pending?: boolean
  /** Keeps its number, so that later media keep theirs, but can't be used. */
  failed?: boolean
  /** Width on its PDF page in points. */
  pt?: number
  /** The media it was made from, or the name of the PDF. */
  of?: string
  /** What a figure was drawn with: its code and settings. */
  args?: Record<string, unknown>
  undone?: boolean
}

/** With which their ids begin. */
export const mediaLetters: Record<MediaItem['kind'], string> = {
  video: 'v',
  audio: 'a',
  image: 'i',
  subs: 's',
  template: 't',
}

/** The media and decks of a chat, by which every tool finds and names them. All its turns and agents share one list. */
export interface MediaIndex {
  readonly items: MediaItem[]
  /** Newest last. */
  readonly decks: DeckRecord[]
  /** By id, address or name; never one that failed. */
  find(text: string): MediaItem | null
  /** All that have not failed. */
  usable(): MediaItem[]
  /** Gives the item the next free id; the caller may go on changing what it gets back. */
  add(item: Omit<MediaItem, 'id'>): MediaItem
  addDeck(deck: Omit<DeckRecord, 'id'>): DeckRecord
}

/** What was seen and heard in a video, for models that can't watch it. */
export interface VideoFacts {
  /** Addresses of stills at even distances. */
  frames: string[]
  /** Seconds; 0 when unknown. */
  duration: number
  w: number
  h: number
  /** The video has a sound track; absent when nobody listened. */
  audio?: boolean
  /** Words heard; empty when nobody speaks. */
  transcript?: string
  /** Only so many seconds from the start were heard. */
  heardSec?: number
  /** Why nothing was heard: too long, no speech model, or it failed. */
  unheard?: 'long' | 'model' | 'failed'
}
