/*
 * Turns the speech of a video or sound into timed subtitle lines, or reads on in lines made
 * before. The id in src decides: subtitles go to readOn, anything else has to pass sourceOf. The
 * studio window then cuts the speech into chunks, the transcriber returns a text for each, and
 * splitSubtitleLines joins the two into cues. These are stored as SRT and added to the media list
 * only once there is at least one, so a refusal adds nothing to it. The model is told a limited
 * number of lines, while the card gets every cue.
 */
import { existsSync } from 'node:fs'
import { asText, numberBetween } from '../../../shared/basics/values'
import type { MediaItem } from '../../../shared/media/media-item'
import { writeSrt } from '../../../shared/media/srt'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { SubtitleCue, VideoToolMeta } from '../../../shared/tools/tool-cards'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import { safeFileName, storeMade, studioStageLabel, type VideoContext, videoToolError } from '../tool-context'
import { splitSubtitleLines } from './subtitle-lines'
import { workOnSubtitles } from './work-on-subtitles'

const { text, number } = toolArgument

export const makeSubtitlesDef = functionTool(
  'make_subtitles',
  'Work out what is said in a video (or sound) with speech recognition on this computer, as timed subtitle lines (SRT). The user sees them in a card and can correct the words. To put them on the video, call edit_video with subtitles set to the id this returns (the user may ask for that after correcting them). Check the lines it returns, and fix obvious mishearings by passing corrected lines to edit_video.',
  {
    src: text('The video or sound id (v1, a1). Or that of subtitles (s1), to read on in their lines.'),
    from: number('With subtitles: the number of the first line to read.'),
  },
  ['src'],
)

/** So many lines are read to the model at first, and so many when it reads on. The card has all. */
const linesTold = 80
/**
 * More than at first, since the model has asked for these lines itself.
 */
const linesReadOn = 250

/**
 * `words` is a short text that goes through translate; `text` is the fuller English answer and is
 * passed on untranslated.
 */
const refusal = (words: string, text?: string) => videoToolError('subs', translate(words), text)

/** Finds where people speak, has that understood, and keeps it as a subtitle file in the media list. */
export async function makeSubtitles(args: Record<string, unknown>, context: VideoContext): Promise<ToolResult> {
  const { signal } = context
  const subtitles = context.index.find(asText(args.src))
  // Has to come before sourceOf, which refuses whatever is not a video or sound.
  if (subtitles?.kind === 'subs') return readOn(subtitles, args.from, context)
  const found = sourceOf(asText(args.src), context)
  // Only a ToolResult has `ok`, so this tells a refusal from a usable source.
  if ('ok' in found) return found
  const { source, path } = found

  // The part that all states of the card share: progress, storing and the final result each build
  // on it.
  const card: VideoToolMeta = { kind: 'video', op: 'subs', before: source.ref }
  const progress = (stage: string, done: number, total: number) =>
    context.meta({ ...card, progress: { stage: studioStageLabel(stage), done, total } })
  // Shown before the job is given, as the window may first have to open or finish another job.
  progress('listen', 0, 1)
  // The job names its file by the key 'src'; the path itself goes into the options, and the page
  // never sees it.
  const { chunks, duration, audio } = await context.window.runStudio(
    { type: 'speech', file: 'src' },
    { paths: { src: path }, signal, progress },
  )
  // A recording has a sound: one without any is of a kind that browsers don't know, such as a phone's AMR.
  if (!audio && source.kind === 'audio')
    throw new Error(`${source.id}: its sound is of a kind that cannot be decoded here`)
  // Sounds without audio have thrown above, so only a video gets here, and for a video having no
  // sound track is an ordinary answer.
  if (!audio) return refusal('这个视频没有声音', `Error: ${source.id} has no sound track.`)
  // There is a sound track, but nothing in it was taken for speech, so the recogniser need not be
  // asked.
  if (chunks.length === 0) {
    const text = `No speech found in ${source.id} (only quiet, music or noise) — no subtitles were made.`
    return refusal('没有听到有人说话', text)
  }

  const onHeard = (count: number) => progress('hear', count, chunks.length)
  onHeard(0)
  // The recogniser gets lengths, not positions: a chunk from 12.5 to 20 becomes 7.5 seconds. The
  // positions stay in `chunks`, which splitSubtitleLines pairs with `texts` by index, so neither
  // may be filtered or sorted in between.
  const pieces = chunks.map(({ wav, start, end }) => ({ wav, seconds: end - start }))
  const { texts, via } = await context.transcriber.transcribeSubtitles(pieces, signal, onHeard)
  const cues = splitSubtitleLines(chunks, texts)
  if (cues.length === 0) return refusal('没有听出说了什么', `The speech recogniser heard no words in ${source.id}.`)

  const name = safeFileName(source.name, translate('字幕'), 'srt')
  // The order matters: the list item needs the ref of the stored file, and the answer below needs
  // the id that the list gives out.
  const ref = await storeMade(context, card, name, Buffer.from(writeSrt(cues)))
  const { id } = context.index.add({ kind: 'subs', ref, name, duration, from: 'subs', of: source.id })
  return {
    ok: true,
    text: [
      `Done: ${id} — ${cues.length} subtitle lines for ${source.id} (recognised by ${via}). The user sees them in a card and can correct them; edit_video with subtitles: "${id}" burns them in (their latest version).`,
      'The lines:',
      ...linesForModel(cues),
    ].join('\n'),
    meta: { ...card, id, src: ref, srt: ref, of: source.id, duration, cues, name, format: via },
  }
}

/** The video or sound that is meant, or the answer that refuses it. */
function sourceOf(src: string, { index, attachments }: VideoContext): { source: MediaItem; path: string } | ToolResult {
  const source = index.find(src)
  if (source?.kind !== 'video' && source?.kind !== 'audio') {
    return refusal('找不到这个视频', `Error: "${src}" is not a video or sound in the media list.`)
  }
  // An item that was undone or is still being made gets its own answer before its file is looked
  // for, so the model learns whether waiting helps.
  const { id, undone, pending, ref } = source
  if (undone) return refusal('这个视频已经被撤销了', `Error: ${id} was undone by the user.`)
  if (pending) return refusal('这个视频还在生成', `Error: ${id} is still being made — wait until it is ready.`)
  const path = attachments.attachmentPathOfRef(ref)
  return path && existsSync(path) ? { source, path } : refusal('找不到素材文件（可能已经被删除）')
}

/**
 * Reads the stored file anew on each call, so the answer shows the lines as they are in the file
 * by then.
 */
async function readOn(
  { id, ref }: MediaItem,
  first: unknown,
  { attachments, signal }: VideoContext,
): Promise<ToolResult> {
  const path = attachments.attachmentPathOfRef(ref)
  if (!path || !existsSync(path)) return refusal('找不到素材文件（可能已经被删除）')
  const cues = await workOnSubtitles('readSubtitles', path, signal)
  // Line numbers start at 1. The upper bound is held at 1 for a file without lines, or it would
  // fall below the lower one.
  const from = numberBetween(first, 1, 1, Math.max(1, cues.length))
  const lines = linesForModel(cues, from - 1, linesReadOn)
  const meta: VideoToolMeta = { kind: 'video', op: 'subs' }
  return { ok: true, text: [`${id} has ${cues.length} lines. From line ${from}:`, ...lines].join('\n'), meta }
}

/**
 * `from` counts from 0, but the printed numbers from 1, matching what the model passes to read on.
 * With 120 cues, the first call prints 1 to 80 and '… (40 more)'; from 80 with room for 250 it
 * prints 81 to 120, and as `left` is negative nothing is added.
 */
function linesForModel(cues: SubtitleCue[], from = 0, most = linesTold): string[] {
  const lines = cues
    .slice(from, from + most)
    .map(({ start, end, text }, i) => `${from + i + 1}. [${start.toFixed(1)}–${end.toFixed(1)}] ${text}`)
  const left = cues.length - from - most
  return left > 0 ? [...lines, `… (${left} more)`] : lines
}
