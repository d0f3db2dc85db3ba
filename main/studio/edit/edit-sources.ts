/*
 * Turns the names in an edit into media items, and what was given with them into records whose
 * `src` is the item's id. Clips, overlays and music take the same path: find the item, check its
 * kind, register its file, then read the other fields. A refusal throws nothing; it adds to
 * `problems` and gives undefined, so one pass can gather several. `subtitles` compares ids, so it
 * needs the clips and music that the other methods have already returned.
 */
import { statSync } from 'node:fs'
import { asText, fieldsOf } from '../../../shared/basics/values'
import type { MediaItem } from '../../../shared/media/media-item'
import type { EditClip, EditMusic, EditOverlay, EditSpec } from '../../../shared/studio/edit-spec'
import type { StudioFile } from '../../../shared/studio/jobs'
import { translate } from '../../../shared/texts/translate'
import { kindWords } from '../../chat'
import { workOnSubtitles } from '../subtitles/work-on-subtitles'
import { studioFileOf, type VideoContext } from '../tool-context'
import { clipOf, cuesOf, type Fields, isSoundCrop, musicOf, overlayOf } from './edit-fields'

/** The studio holds its sources in memory. */
const largestFile = 2 * 2 ** 30

/** Why something can't be used, told to the model and to the user. */
interface Problem {
  model: string
  user: string
}

/** Finds what an edit names in the media list. What can't be used is left out, and told in `problems`. */
export class EditSources {
  /** By key. */
  readonly files: Record<string, StudioFile> = {}
  /**
   * Filled together with `files` in `register`, so both hold the same ids.
   */
  readonly paths: Record<string, string> = {}
  readonly problems: Problem[] = []

  constructor(private readonly context: Pick<VideoContext, 'index' | 'attachments' | 'signal'>) {}

  clip(given: Fields): EditClip | undefined {
    const item = this.find(given.src)
    if (!item) {
      const src = asText(given.src)
      return this.refuse(`clip src "${src}" is not in the media list`, translate('素材里没有「{0}」', src))
    }
    const problem = whyNoClip(item)
    if (problem) return this.refuse(problem.model, problem.user)
    // `whyNoClip` has left pictures and videos, so what is no image is a video here. `register`
    // gives undefined after a refusal, which then becomes the result.
    return this.register(item) && clipOf(given, item.id, item.kind === 'image' ? 'image' : 'video')
  }

  checkCrop({ src, crop }: EditClip): void {
    // {x:0,y:0,w:50,h:100}, meant as per cent, fails since 100 is above 1. The clip itself isn't
    // changed; what tells of the failure is the entry in `problems`.
    if (!crop || isSoundCrop(crop)) return
    const { x, y, w, h } = crop
    this.refuse(
      `${src}: nothing can be cut out at crop {x:${x},y:${y},w:${w},h:${h}}: give fractions of the upright width and height, from 0 to 1, e.g. {x:0.25,y:0,w:0.5,h:1}, and neither pixels nor per cent`,
      translate('{0} 的裁剪范围不对', src),
    )
  }

  overlay(given: Fields): EditOverlay | undefined {
    const item = this.find(given.src)
    if (item?.kind === 'image' && !item.undone) return this.register(item) && overlayOf(given, item.id)
    const src = asText(given.src)
    return this.refuse(
      `overlay src "${src}" is not a picture in the media list`,
      translate('「{0}」不是能用的图片', src),
    )
  }

  music(value: unknown): EditMusic | undefined {
    if (!value) return undefined
    const given = typeof value === 'string' ? { src: value } : fieldsOf(value)
    const item = this.find(given.src)
    // A video will do as well, for its sound.
    const sounds = item?.kind === 'audio' || item?.kind === 'video'
    if (sounds && !item.undone) return this.register(item) && musicOf(given, item.id)
    const src = asText(given.src)
    return this.refuse(
      `music src "${src}" is not a sound or video in the media list`,
      translate('「{0}」不是能用的声音或视频', src),
    )
  }

  /** A file is read now, so the user's latest corrections count. */
  async subtitles(
    value: unknown,
    clips: EditClip[],
    music?: EditMusic,
  ): Promise<Pick<EditSpec, 'subtitles' | 'subtitlesOf' | 'timedFor'> | undefined> {
    // Cues written out in the edit belong to no video, so neither `subtitlesOf` nor `timedFor` is
    // set.
    if (Array.isArray(value)) return { subtitles: cuesOf(value) }
    if (typeof value !== 'string' || !value.trim()) return undefined
    const item = this.find(value)
    const path = item?.kind === 'subs' && this.context.attachments.attachmentPathOfRef(item.ref)
    if (!path) {
      const words = translate('「{0}」不是能用的字幕', value)
      return this.refuse(`subtitles "${value}" are not subtitles in the media list`, words)
    }
    const cues = await workOnSubtitles('readSubtitles', path, this.context.signal)
    if (cues.length === 0)
      return this.refuse(`${item.id} has no lines that can be read`, translate('「{0}」不是能用的字幕', value))
    const source = item.of || onlyVideoOf(clips)
    const subtitlesOf = clips.find(({ src }) => src === source)?.src
    // Made subtitles whose video is neither among the clips nor the music may not fit, so
    // `timedFor` hands on what they were timed for. Subtitles of v1 put on v2, a cut of v1, end up
    // there; with v1 as the music they don't. A duration of 0 counts as unknown, and the
    // subtitles' own is taken.
    if (subtitlesOf || item.from !== 'subs' || !item.of || item.of === music?.src)
      return { subtitles: cues, subtitlesOf }
    const duration = this.find(item.of)?.duration || item.duration || 0 // some recordings don't tell theirs
    return { subtitles: cues, timedFor: { subtitles: item.id, src: item.of, duration } }
  }

  private find(name: unknown): MediaItem | null {
    return this.context.index.find(asText(name))
  }

  private register(item: MediaItem): true | undefined {
    const path = this.context.attachments.attachmentPathOfRef(item.ref)
    // A file that has been deleted gives undefined here instead of an exception.
    const file = path && statSync(path, { throwIfNoEntry: false })
    if (!file) return this.refuse(`${item.id}: its file is gone`, translate('找不到素材文件（可能已经被删除）'))
    if (file.size > largestFile) {
      const words = translate('{0} 超过 2 GB，太大了，这里剪不了', item.id)
      return this.refuse(`${item.id} is larger than 2 GB — too big to edit here`, words)
    }
    // A second clip from the same item writes the same entry again, so it adds no source.
    this.files[item.id] = studioFileOf(item, path, file.size)
    this.paths[item.id] = path
    return true
  }

  /**
   * Returns undefined, so that a caller can refuse and leave in one statement.
   */
  private refuse(model: string, user: string): undefined {
    this.problems.push({ model, user })
  }
}

/** A subtitle file that the user has belongs to the video it is put on. */
function onlyVideoOf(clips: EditClip[]): string | undefined {
  // The set makes two pieces of one video count once. With two different videos it is open which
  // is meant, and the answer is undefined.
  const [video, ...others] = new Set(clips.flatMap(({ kind, src }) => (kind === 'video' ? [src] : [])))
  return others.length > 0 ? undefined : video
}

/**
 * Undefined means that nothing stands against the item. The order decides which reason is told: an
 * undone item is called undone even if it is also of the wrong kind.
 */
function whyNoClip({ id, kind, ref, from, undone, pending }: MediaItem): Problem | undefined {
  if (undone) return { model: `${id} was undone by the user`, user: translate('{0} 已经被撤销了', id) }
  if (pending) {
    const model = `${id} is still being made — wait until it is ready (the user can ask again then)`
    return { model, user: translate('{0} 还在生成', id) }
  }
  if (kind !== 'video' && kind !== 'image') {
    const model = `${id} is ${kindWords[kind]}, not a video or picture (sounds go in "music")`
    return { model, user: translate('{0} 不是视频或图片', id) }
  }
  if (from !== 'anim' || !/\.mov$/i.test(ref)) return undefined
  return {
    model: `${id} is a transparent animation (PNG frames), which can't be edited here — make it again without transparency to use it as a clip`,
    user: translate('{0} 是背景透明的动画，不能再剪', id),
  }
}
