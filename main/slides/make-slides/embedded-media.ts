/*
 * Gathers the pictures and videos a deck uses into one map by address, which makeDeck joins with
 * the drawn parts and hands to the file writer. Pictures are read and converted in the slides
 * window; videos stay on disk and are passed on as paths. What can't go in is no failure: it is
 * told to the model in notes or losses, and the deck is made without it.
 */
import { readFile, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { formatFileSize } from '../../../shared/basics/format'
import { messageOf } from '../../../shared/basics/values'
import type { MediaItem } from '../../../shared/media/media-item'
import type { DeckMediaEntry } from '../../../shared/slides/elements'
import { contentTypeOf } from '../../shell'
import type { Slides } from '../setup'
import { convertPicture } from '../window/pictures'

const mebibyte = 1024 ** 2
const mostForOneVideo = 200 * mebibyte
const mostForAllVideos = 400 * mebibyte

export interface EmbeddedMedia {
  /** By address. */
  media: Map<string, DeckMediaEntry>
  /** For the model: videos that don't play, and what to do about it. */
  notes: string[]
  /** For the model: pictures that aren't shown, and why. */
  losses: string[]
}

/** A deck's pictures and videos as they go into the file. */
export async function embedMedia(items: MediaItem[], slides: Slides): Promise<EmbeddedMedia> {
  const media = new Map<string, DeckMediaEntry>()
  const [notes, losses]: [string[], string[]] = [[], []]
  // Counts only videos that go in. After two of 180 MB (360), one of 50 is left out, as 410 is
  // over 400, but a later one of 40 still fits.
  let videoBytes = 0

  async function addPicture(item: MediaItem): Promise<void> {
    const { bytes, mime } = await readPicture(item, slides)
    // Only the conversion is caught, so one broken picture costs its place and not the deck. A
    // file that can't be read at all rejects embedMedia.
    try {
      media.set(item.ref, await convertPicture(slides.window, bytes, mime))
    } catch (error) {
      losses.push(
        `${item.id} can't be read as a picture (${messageOf(error)}): its place on the slide is empty — use another`,
      )
    }
  }

  async function addVideo({ id, ref }: MediaItem): Promise<void> {
    const path = slides.attachments.attachmentPathOfRef(ref) ?? ''
    const extension = extname(path).slice(1)
    const { size } = await stat(path)
    if (!['mp4', 'm4v', 'mov'].includes(extension)) {
      notes.push(
        `${id} is ${extension.toUpperCase()}, which PowerPoint can't play: the slide shows its first frame — make an MP4 of it with edit_video (output format mp4) to have it play`,
      )
    } else if (size > mostForOneVideo || videoBytes + size > mostForAllVideos) {
      notes.push(
        `${id} is too big to go into the file (${formatFileSize(size)}): the slide shows its first frame — a shorter or smaller version (edit_video) would play`,
      )
    } else {
      videoBytes += size
      // An entry with a path is also how makeDeck knows that the deck plays videos. m4v goes in as
      // mp4.
      media.set(ref, { path, ext: extension === 'mov' ? 'mov' : 'mp4' })
    }
  }

  // One after another, so that the deck's earlier videos get the room first and the messages keep
  // the order of the items.
  for (const item of items) await (item.kind === 'video' ? addVideo(item) : addPicture(item))
  return { media, notes, losses }
}

export async function readPicture(
  { ref }: MediaItem,
  { attachments }: Slides,
): Promise<{ bytes: Uint8Array; mime: string }> {
  const path = attachments.attachmentPathOfRef(ref) ?? ''
  const type = contentTypeOf(extname(path).slice(1))
  // The type comes from the file's extension, not its bytes; one that names no image type is
  // passed on as PNG.
  return { bytes: await readFile(path), mime: type.startsWith('image/') ? type : 'image/png' }
}
