import { readFileSync, statSync } from 'node:fs'
import type { MediaItem } from '../../../shared/generation'
import { parseSrt } from '../../../shared/media/srt'
import type { EditClip, EditMusic, EditOverlay, EditSpec } from '../../../shared/studio/edit-spec'
import type { StudioFile } from '../../../shared/studio/jobs'
import { asText, fieldsOf } from '../../../shared/values'
import { kindWords } from '../../chat'
import { studioFileOf, type VideoContext } from '../tool-context'
import { clipOf, cuesOf, type Fields, musicOf, overlayOf } from './edit-fields'

/** The studio holds its sources in memory. */
const largestFile = 2 * 2 ** 30

/** Finds what an edit names in the media list. What can't be used is left out, and told in `problems`. */
export class EditSources {
  /** By key. */
  readonly files: Record<string, StudioFile> = {}
  readonly paths: Record<string, string> = {}
  /** For the model. */
  readonly problems: string[] = []

  constructor(private readonly context: Pick<VideoContext, 'index' | 'attachments'>) {}

  clip(given: Fields): EditClip | undefined {
    const item = this.find(given.src)
    if (!item) return this.refuse(`clip src "${asText(given.src)}" is not in the media list`)
    const problem = whyNoClip(item)
    if (problem) return this.refuse(problem)
    return this.register(item) && clipOf(given, item.id, item.kind === 'image' ? 'image' : 'video')
  }

  overlay(given: Fields): EditOverlay | undefined {
    const item = this.find(given.src)
    if (item?.kind === 'image' && !item.undone) return this.register(item) && overlayOf(given, item.id)
    return this.refuse(`overlay src "${asText(given.src)}" is not a picture in the media list`)
  }

  music(value: unknown): EditMusic | undefined {
    if (!value) return undefined
    const given = typeof value === 'string' ? { src: value } : fieldsOf(value)
    const item = this.find(given.src)
    const sounds = item?.kind === 'audio' || item?.kind === 'video'
    if (sounds && !item.undone) return this.register(item) && musicOf(given, item.id)
    return this.refuse(`music src "${asText(given.src)}" is not a sound or video in the media list`)
  }

  /** A file is read now, so the user's latest corrections count. */
  subtitles(value: unknown, clips: EditClip[]): Pick<EditSpec, 'subtitles' | 'subtitlesOf'> | undefined {
    if (Array.isArray(value)) return { subtitles: cuesOf(value) }
    if (typeof value !== 'string' || !value.trim()) return undefined
    const item = this.find(value)
    const path = item?.kind === 'subs' && this.context.attachments.attachmentPathOfRef(item.ref)
    if (!path) return this.refuse(`subtitles "${value}" are not subtitles in the media list`)
    const source = this.find(item.of)?.id
    return {
      subtitles: parseSrt(readFileSync(path, 'utf8')),
      subtitlesOf: clips.find(({ src }) => src === source)?.src,
    }
  }

  private find(name: unknown): MediaItem | null {
    return this.context.index.find(asText(name))
  }

  private register(item: MediaItem): true | undefined {
    const path = this.context.attachments.attachmentPathOfRef(item.ref)
    const file = path && statSync(path, { throwIfNoEntry: false })
    if (!file) return this.refuse(`${item.id}: its file is gone`)
    if (file.size > largestFile) return this.refuse(`${item.id} is larger than 2 GB — too big to edit here`)
    this.files[item.id] = studioFileOf(item, path)
    this.paths[item.id] = path
    return true
  }

  private refuse(problem: string): undefined {
    this.problems.push(problem)
  }
}

function whyNoClip({ id, kind, ref, from, undone, pending }: MediaItem): string | undefined {
  if (undone) return `${id} was undone by the user`
  if (pending) return `${id} is still being made — wait until it is ready (the user can ask again then)`
  if (kind !== 'video' && kind !== 'image')
    return `${id} is ${kindWords[kind]}, not a video or picture (sounds go in "music")`
  if (from !== 'anim' || !/\.mov$/i.test(ref)) return undefined
  return `${id} is a transparent animation (PNG frames), which can't be edited here — make it again without transparency to use it as a clip`
}
