/*
 * Holds the table of video tools and runs one of them by name, turning whatever it throws into a
 * result. A failure is told twice: the model gets the raw message, sometimes with advice, while
 * the user's card gets a translated explanation headed by the names of the files concerned.
 * Explanations come from an ordered list of patterns matched against the message, so the wording
 * of errors thrown elsewhere in the studio matters here.
 */
import { ellipsize, messageOf } from '../../shared/basics/values'
import { translate } from '../../shared/texts/translate'
import type { FunctionTool, ToolResult } from '../../shared/tools/tool'
import type { VideoToolMeta } from '../../shared/tools/tool-cards'
import { Refusal } from '../../shared/tools/tool-failure'
import { log } from '../shell'
import { renderAnimationDef, renderAnimationTool } from './animation/animation-tool'
import { editVideoDef } from './edit/declaration'
import { editVideo } from './edit/edit-video'
import { StudioCancelled } from './studio-window'
import { makeSubtitles, makeSubtitlesDef } from './subtitles/make-subtitles'
import { type VideoContext, videoToolError } from './tool-context'

interface VideoTool {
  declaration: FunctionTool
  /**
   * Marks the cards of this tool, failed ones included, and is also what `videoToolDefs` filters
   * by.
   */
  op: VideoToolMeta['op']
  /** What it throws is put into words for it. */
  run(args: Record<string, unknown>, context: VideoContext): Promise<ToolResult>
}

/**
 * A new tool needs its name in `videoToolNames` in `tools.ts` as well, or the family won't own its
 * calls.
 */
const videoTools: VideoTool[] = [
  { declaration: editVideoDef, op: 'edit', run: editVideo },
  { declaration: makeSubtitlesDef, op: 'subs', run: makeSubtitles },
  { declaration: renderAnimationDef, op: 'animate', run: renderAnimationTool },
]

export function videoToolDefs({ animOnly }: { animOnly: boolean }): FunctionTool[] {
  // Keeps the order of the table. With `animOnly` just the entry whose `op` is "animate" is left.
  return videoTools.filter(({ op }) => !animOnly || op === 'animate').map(({ declaration }) => declaration)
}

/** Never throws. */
export async function runVideoTool(
  name: string,
  args: Record<string, unknown>,
  context: VideoContext,
): Promise<ToolResult> {
  const tool = videoTools.find(({ declaration }) => declaration.function.name === name)
  // Without a tool there is no `op` to take, so the card is filed under "edit".
  if (!tool) return videoToolError('edit', translate('未知工具 {0}', name), `Unknown tool: ${name}`)
  const { op, run } = tool
  try {
    // The `await` matters: without it a rejected promise would leave this function without passing
    // through the `catch` below.
    return await run(args, context)
  } catch (error) {
    // Comes first because a stop can surface as almost any error from the step it interrupts. With
    // the signal aborted, the message no longer counts and the card just says that it was stopped.
    if (context.signal.aborted || error instanceof StudioCancelled) return videoToolError(op, translate('已停止'))
    const message = messageOf(error)
    // A refusal brings its own words for the card, so it skips the explanations and the log.
    // `denied` sets it apart from a failure.
    if (error instanceof Refusal) return { ...videoToolError(op, error.card, `Error: ${message}`), denied: true }
    log('video tool failed:', name, message)
    // The advice goes to the model only, which may be able to run commands; the user's card is
    // built without it.
    const advice = unreadable.test(message) ? ` — ${convertFirst}` : ''
    // `describeStudioError` picks the explanation and `withNames` puts the file names before it.
    // Both need the raw message, since the ids and the matched words are lost in translation.
    return videoToolError(op, withNames(describeStudioError(message), message, context), `Error: ${message}${advice}`)
  }
}

/**
 * Matched separately from `explanations`, so a message can have an explanation and still bring no
 * advice: running out of memory is explained, but converting the file is not suggested.
 */
const unreadable = /could not be (opened|decoded)|cannot be decoded|decod(er|ing) error|no sound could be read/i
const convertFirst =
  'it is damaged or of a kind that can not be edited here. If you can run commands, convert it with ffmpeg (to MP4 with H.264, MP3 or PNG) and use that file'

/** The user knows the files by their names, not by the ids that begin a failure. */
function withNames(explanation: string, message: string, { index }: VideoContext): string {
  // A message may join several failures with "; ", and each may begin with an id. From "v1:
  // Decoder error; a2: not supported" this takes v1 and a2; a part without an id adds nothing, as
  // the empty array vanishes in `flatMap`.
  const ids = message.split('; ').flatMap(failure => /^([aiv]\d+): /.exec(failure)?.[1] ?? [])
  // Ids that the index doesn't know, or whose item has no name, drop out. If none is left, the
  // explanation stands alone.
  const names = ids.flatMap(id => index.find(id)?.name ?? [])
  return names.length > 0 ? translate('{0}：{1}', names.join(translate('、')), explanation) : explanation
}

/** The first that matches holds. */
const explanations: [RegExp, (message: string) => string][] = [
  // First, as the name of the file may hold any of the words below.
  [/file not found/i, () => translate('找不到素材文件（可能已经被删除）')],
  [
    /out of memory|\boom\b|allocation failed/i,
    () => translate('内存不够了：素材太长或分辨率太高，可以先剪短一些或者降低分辨率'),
  ],
  [
    /codec (hvc1|hev1)/i,
    () =>
      translate(
        '这个视频是 HEVC（H.265）编码的，这台电脑解码不了。Windows 上可以在微软商店安装「HEVC 视频扩展」后再试',
      ),
  ],
  [
    /can't encode|no audio encoder|not supported/i,
    message => translate('这台电脑编码不了这种视频：{0}', /\d+×\d+/.exec(message)?.[0] ?? message),
  ],
  [/which is none of the clips/, () => translate('字幕是给另一个视频做的，和这个视频对不上')],
  [/the music begins after/, () => translate('音乐在视频结束之后才开始')],
  [/the music is over before/, () => translate('音乐没有这么长')],
  [/the edit is empty|there is nothing from/, () => translate('剪出来什么也没有：片段没有长度')],
  [
    /no sound could be read from (.*)/,
    message => translate('读不出「{0}」里的声音', message.replace(/^.*? read from /, '')),
  ],
  [
    /could not be opened|frame by frame|unsupported|decod(er|ing) error/i,
    () => translate('有个视频打不开（格式不支持或文件损坏）'),
  ],
  [/sound is of a kind that cannot be decoded/, () => translate('声音的格式不支持，听不出说了什么')],
  [/image could not be decoded|createImageBitmap/i, () => translate('有张图片打不开（格式不支持或文件损坏）')],
  [/does not answer/, () => translate('动画的网页没有反应，它的脚本可能停不下来')],
  [/could not be drawn/, () => translate('动画的网页画不出来')],
  [/ (did not start|stopped|closed|took too long)\b/, () => translate('处理视频的窗口中断了，可以再试一次')],
  [/^failed to execute|encod(er|ing) error/i, message => translate('处理视频时出错了：{0}', message)],
]

/** A failure of the studio in the user's words. */
export function describeStudioError(message: string): string {
  // For "this computer can't encode a 9000×64 video" the "can't encode" entry is the first to
  // match, and its function takes "9000×64" out of the message. A message that no pattern fits is
  // shown as it is, shortened by `ellipsize` with a limit of 160.
  return explanations.find(([pattern]) => pattern.test(message))?.[1](message) ?? ellipsize(message, 160)
}
