/*
 * Turns the loose arguments of a model into a checked edit, has the studio window make it, stores
 * the file and words an answer for both the model and the user. One `EditSources` serves a whole
 * call: it gathers problems while the spec is built, and its files and paths are read once the
 * spec is complete. Any problem ends the call with a refusal before the window is asked. Otherwise
 * the result is stored, then added to the media index, and its new id goes into the answer. A
 * failure of the window is not caught here.
 */
import { formatFileSize } from '../../../shared/basics/format'
import { ellipsize, fieldsOf } from '../../../shared/basics/values'
import type { MediaItem } from '../../../shared/media/media-item'
import type { EditSpec } from '../../../shared/studio/edit-spec'
import type { StudioResult } from '../../../shared/studio/jobs'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { VideoToolMeta } from '../../../shared/tools/tool-cards'
import {
  durationText,
  lookContent,
  looksWanted,
  safeFileName,
  storeMade,
  studioStageLabel,
  type VideoContext,
  videoToolError,
  withoutExtension,
} from '../tool-context'
import { type Fields, listOf, outputOf, textsOf } from './edit-fields'
import { EditSources } from './edit-sources'

const mostClips = 60

export async function editVideo(args: Fields, context: VideoContext): Promise<ToolResult> {
  const sources = new EditSources(context)
  const spec = await specOf(args, sources)
  // A refusal is told apart by its `ok` key, so an `EditSpec` must not get a key of that name.
  if ('ok' in spec) return spec

  // The first video among the clips is the "before" of the card and gives the result its usual
  // name: with clips i1, v1 that is v1.
  const source = context.index.find(spec.clips.find(({ kind }) => kind === 'video')?.src ?? '') ?? undefined
  const card: VideoToolMeta = { kind: 'video', op: 'edit', before: source?.ref }
  const progress = (stage: string, done: number, total: number) =>
    context.meta({ ...card, progress: { stage: studioStageLabel(stage), done, total } })
  progress('load', 0, 1)
  const made = await context.window.runStudio(
    { type: 'edit', spec, files: sources.files, looks: looksWanted(context) },
    { paths: sources.paths, signal: context.signal, progress },
  )
  return answer(made, spec, await keep(made, args.name, source, context, card), card)
}

/** The edit, or the answer that refuses it. */
async function specOf(args: Fields, sources: EditSources): Promise<EditSpec | ToolResult> {
  // Without a `clips` array, a `src` at the top makes the arguments themselves the one clip, so a
  // `start` or `crop` beside it counts. `{ clips: 'v1' }` has neither, and ends as an empty list,
  // which is refused.
  const written = Array.isArray(args.clips) || !args.src ? args.clips : [args]
  const given = Array.isArray(written)
    ? written.map(clip => (typeof clip === 'string' ? { src: clip } : fieldsOf(clip)))
    : []
  if (given.length === 0) {
    return videoToolError(
      'edit',
      translate('没有给出要剪的片段'),
      'Error: give at least one clip in "clips" (e.g. {"src": "v1"}).',
    )
  }
  if (given.length > mostClips) {
    return videoToolError('edit', translate('片段太多了'), `Error: at most ${mostClips} clips in one edit.`)
  }
  const { problems } = sources
  // The model hears of all problems at once, the user of the first.
  const refusal = (advice = '') => {
    const told = problems.map(({ model }) => model).join('; ')
    return videoToolError('edit', problems[0]?.user ?? '', `Error: ${told}.${advice}`)
  }
  // All clips are looked up before the refusal, so one answer can name v9, v2 and a1 together.
  const clips = given.flatMap(clip => sources.clip(clip) ?? [])
  if (problems.length > 0) return refusal(' Use ids from the media list.')
  for (const clip of clips) sources.checkCrop(clip)
  const overlays = listOf(args.overlays).flatMap(overlay => sources.overlay(overlay) ?? [])
  const music = sources.music(args.music)
  const spec = {
    clips,
    texts: textsOf(args.texts),
    overlays,
    music,
    ...(await sources.subtitles(args.subtitles, clips, music)),
    output: outputOf(fieldsOf(args.output)),
  }
  // The same array as above, which crops, overlays, music and subtitles may have added to since.
  // The check has to come after the subtitles have been awaited.
  return problems.length > 0 ? refusal() : spec
}

async function keep(
  { out }: StudioResult,
  wanted: unknown,
  source: MediaItem | undefined,
  context: VideoContext,
  card: VideoToolMeta,
): Promise<MediaItem> {
  const { bytes, ext, duration, width: w, height: h } = out
  // For a.mp4 this gives a-剪辑 in Chinese. An empty part is filtered out, so that no dash is left
  // at the start.
  const usual = [withoutExtension(source?.name ?? ''), translate('剪辑')].filter(Boolean).join('-')
  const name = safeFileName(wanted, usual, ext)
  // Stored first, because the item needs its `ref`, and a failed store then leaves nothing in the
  // index.
  const ref = await storeMade(context, card, name, bytes)
  return context.index.add({
    kind: ext === 'gif' ? 'image' : 'video',
    ref,
    name,
    duration,
    w,
    h,
    from: 'edit',
    of: source?.id,
  })
}

function answer(
  made: StudioResult,
  spec: EditSpec,
  { id, ref, name, of, w, h }: MediaItem,
  card: VideoToolMeta,
): ToolResult {
  const { bytes, ext, codecs, duration } = made.out
  const format = `${ext.toUpperCase()} · ${codecs}`
  const notes = notesOf(made, spec)
  const note = notes.map(({ user }) => user).join(' · ') || undefined
  return {
    ok: true,
    text: [
      `Done: ${id} — ${format}, ${w}×${h}, ${durationText(duration)}, ${formatFileSize(bytes.length)}.`,
      `It is shown to the user${of && ext !== 'gif' ? ' with a player and a before/after comparison' : ''}; they can undo it or save it.`,
      ...notes.map(({ model }) => `Note: ${model}`),
      ...wordsAfterTheEnd(spec, duration),
      `To add to this result, edit ${id}; to change words or pictures that are on it already, make it again from its sources.`,
    ].join(' '),
    meta: { ...card, id, src: ref, of, duration, w, h, bytes: bytes.length, format, name, note },
    look: lookContent(made.looks, `[Tavrin: frames of ${id}, spread over it — check it looks right]`),
  }
}

/** Models mistake the times of a clip's source for those of the finished video. */
function wordsAfterTheEnd({ texts, subtitles = [], subtitlesOf }: EditSpec, duration: number): string[] {
  // With `subtitlesOf`, the subtitles have the times of their source: a line at 60 s in a clip cut
  // from 50 s is seen at 10 s, so the length of the result says nothing about it. Otherwise, in a
  // video of 75.4 s, a start of 76 is late and 70 is not.
  const late = [...texts, ...(subtitlesOf ? [] : subtitles)].filter(({ start }) => start >= duration)
  const quoted = late.slice(0, 5).map(({ text }) => `"${ellipsize(text, 30)}"`)
  return late.length > 0
    ? [`Note: ${quoted.join(', ')} would begin after the end of the video, and is never seen.`]
    : []
}

/** Where the result is not what was asked for. */
function notesOf(
  { out, unopened = [], unheard = [], unseenSubtitles }: StudioResult,
  { subtitles = [] }: EditSpec,
): { user: string; model: string }[] {
  // No keys give an empty text, which is falsy, so the note that depends on it drops out below.
  const [black, silent] = [unopened, unheard].map(keys => keys.join(', '))
  // Conditions that do not hold leave false, undefined or an empty text in the list, and the
  // filter at the end keeps just the objects.
  return [
    out.note === 'h264-unavailable' && {
      user: translate('这台电脑没有 H.264 编码器，做成了 WebM（VP9）'),
      model: 'this computer has no H.264 encoder, so it is a WebM (VP9).',
    },
    /opus/i.test(out.codecs) &&
      out.ext === 'mp4' && {
        user: translate('这台电脑没有 AAC 编码器，声音是 Opus：有些手机和聊天软件放不出声音'),
        model: 'this computer has no AAC encoder, so its sound is Opus: some phones and chat apps play it silent.',
      },
    out.note === 'webm-unavailable' && {
      user: translate('这台电脑编码不了 WebM，做成了 MP4'),
      model: 'this computer cannot encode WebM, so it is an MP4.',
    },
    black && {
      user: translate('{0} 中途打不开，它的画面是黑的', black),
      model: `${black} could not be opened during the edit, so the picture is black there.`,
    },
    silent && {
      user: translate('{0} 的声音格式不支持，那里没有声音', silent),
      model: `the sound of ${silent} is of a kind that cannot be decoded here, so it is silent there.`,
    },
    unseenSubtitles && {
      user: translate('字幕的时间都不在这个视频里'),
      model: `no subtitles are seen: their first line is at ${subtitles[0]?.start} s, their last at ${subtitles.at(-1)?.start} s, and that part isn't in the video.`,
    },
  ].filter(note => typeof note === 'object')
}
