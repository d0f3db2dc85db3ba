/*
 * Decides which pictures and videos a deck may use, checks the ids written for them, and swaps ids
 * for addresses when a deck is to be drawn. Checked fields hold ids; addresses appear only in the
 * copy made by withAddresses.
 */
import { existsSync } from 'node:fs'
import { htmlMediaIds, rewriteHtmlMedia } from '../../../shared/media/media-in-html'
import type { MediaIndex, MediaItem } from '../../../shared/media/media-item'
import { type DeckSpec, piecesOf } from '../../../shared/slides/deck'
import type { AttachmentStore } from '../../shell'
import { type Fields, textField } from './fields'
import type { MediaCheck, Place } from './place'

/** Pictures and videos that a deck may use: ready, and not taken back. */
export function deckableMedia(index: MediaIndex): MediaItem[] {
  return index.usable().filter(({ kind, pending, undone }) => ['image', 'video'].includes(kind) && !pending && !undone)
}

/** Pictures that the user sent as a look to follow. */
export function styleReferences(index: MediaIndex): MediaItem[] {
  return deckableMedia(index).filter(({ kind, from, look }) => kind === 'image' && from === 'user' && look)
}

export function mediaCheck(index: MediaIndex, attachments: Pick<AttachmentStore, 'attachmentPathOfRef'>): MediaCheck {
  function troubleWith({ id, ref, pending, undone }: MediaItem): string | null {
    if (pending) return `${id} is still being made`
    if (undone) return `${id} was taken back by the user`
    const path = attachments.attachmentPathOfRef(ref)
    // An address may still resolve to a path after its file was deleted, so the disk is asked as
    // well.
    return path && existsSync(path) ? null : `the file of ${id} is gone`
  }

  return function wantMedia(value, label, kind, errors) {
    const written = textField(value, 400)
    const item = index.find(written)
    // This one test catches both an id that is not found and an item of the other kind.
    if (item?.kind !== kind) {
      errors.push(`${label}: "${written}" is not a ${kindWords[kind]} in this conversation (${choicesOf(index, kind)})`)
      return written
    }
    const trouble = troubleWith(item)
    if (trouble) errors.push(`${label}: ${trouble}`)
    // The id is returned even after trouble was reported, so callers must look at `errors` and not
    // at the result.
    return item.id
  }
}

const kindWords = { image: 'picture', video: 'video' }

function choicesOf(index: MediaIndex, kind: 'image' | 'video'): string {
  const ids = deckableMedia(index).flatMap(item => (item.kind === kind ? [item.id] : []))
  if (ids.length > 0) return `the ${kindWords[kind]}s: ${ids.join(', ')}`
  return `there are none${kind === 'image' ? ' — make one first, or use another layout' : ''}`
}

/** The copy of a deck that is drawn, with addresses in place of ids, and the media that it uses, in the order met. */
export function withAddresses(deck: DeckSpec, index: MediaIndex): { deck: DeckSpec; used: MediaItem[] } {
  // A Set lists a picture once, however often it is used, and keeps the order of first use.
  const used = new Set<MediaItem>()
  function addressOf(id: string): string {
    const item = index.find(id)
    if (item) used.add(item)
    // A string that the index does not know stays as it is.
    return item?.ref ?? id
  }
  function replace(holder: object | undefined, ...names: string[]): void {
    const fields = (holder ?? {}) as Fields
    for (const name of names) if (typeof fields[name] === 'string') fields[name] = addressOf(fields[name])
  }

  // The replacing below writes into the slides, so it works on a deep copy and the caller's deck
  // keeps its ids.
  const copy = structuredClone(deck)
  replace(copy, 'logo')
  replace(copy.style, 'backdrop')
  for (const slide of copy.slides) {
    for (const holder of [slide, ...piecesOf(slide)]) {
      replace(holder, 'image', 'video', 'background', 'photo')
      if ('html' in holder && holder.html) holder.html = rewriteHtmlMedia(holder.html, addressOf)
    }
  }
  return { deck: copy, used: [...used] }
}

export function checkHtmlMedia(html: string, place: Place): void {
  // Ids that start with "v" are checked as videos, all others as pictures. The results are
  // dropped, since only the faults matter, and each is reported under its tag.
  for (const id of htmlMediaIds(html)) place.at(`<img src="${id}">`)[id.startsWith('v') ? 'video' : 'picture'](id)
}
