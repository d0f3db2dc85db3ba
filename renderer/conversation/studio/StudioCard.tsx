/*
 * Draws the step of a video tool in a chat, from the moment it runs to its result. The operation
 * picks icon and words; the detail beside them tells the sources until there is a result with an
 * id, and then the facts of that result. Only a finished part gets a body: the subtitle editor for
 * subtitles, the player card for the rest. A result that was taken back stays visible with a tag.
 */
import { memo, type ReactNode } from 'react'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { VideoToolMeta } from '../../../shared/tools/tool-cards'
import { parseToolArgs, textArg } from '../../content/steps/tool-args'
import { joinFacts } from '../../content/texts/join-facts'
import { AnimationIcon, CutIcon, SubtitlesIcon } from '../../kit/icons'
import { ResultStep } from '../results/ResultStep'
import { formatMediaSeconds } from './media-times'
import { StudioResultCard } from './StudioResultCard'
import { SubtitleEditor } from './SubtitleEditor'

/**
 * Here "read" is only a way to show "subs", chosen in the card below.
 */
const operations = {
  edit: { Icon: CutIcon, words: { done: '剪辑视频', doing: '正在剪辑视频' } },
  subs: { Icon: SubtitlesIcon, words: { done: '生成字幕', doing: '正在生成字幕' } },
  read: { Icon: SubtitlesIcon, words: { done: '读字幕', doing: '正在读字幕' } },
  animate: { Icon: AnimationIcon, words: { done: '制作动画', doing: '正在制作动画' } },
}

/** The tools of the video studio, and what they do. */
const studioTools: Record<string, VideoToolMeta['op']> = {
  edit_video: 'edit',
  make_subtitles: 'subs',
  render_animation: 'animate',
}

/** A video that was cut, subtitles or an animation. */
export const StudioCard = memo(function StudioCard({ part }: { part: ToolPart }) {
  const meta = toolMeta<VideoToolMeta>(part, 'video')
  // What the tool reported wins over its name. The name decides while there is no video meta yet
  // or when the call failed without one; an unknown name counts as an edit.
  const op = meta?.op ?? studioTools[part.name] ?? 'edit'
  // Meta can exist while the tool runs, for its progress, so results are taken from it only once
  // the part is done.
  const made = part.status === 'done' ? meta : undefined
  // Finished subtitles without an id made nothing new: they were only read.
  const { Icon, words } = operations[op === 'subs' && made && !made.id ? 'read' : op]
  return (
    <ResultStep
      part={part}
      className={made?.undone ? 'studio undone' : 'studio'}
      icon={<Icon />}
      words={words}
      id={made?.id}
      detail={made?.id ? resultFacts(made) : sourcesOf(op, parseToolArgs(part.args))}
      progress={meta?.progress}
      status={made?.undone ? <span className="tag">{translate('已撤销')}</span> : undefined}
    >
      {made && resultOf(part, made)}
    </ResultStep>
  )
})

function resultOf(part: ToolPart, meta: VideoToolMeta): ReactNode {
  // An empty list of cues still opens the editor; only a missing one shows nothing.
  if (meta.op === 'subs') return meta.cues && <SubtitleEditor part={part} meta={meta} />
  return meta.src && <StudioResultCard part={part} meta={meta} src={meta.src} />
}

/**
 * A video of 74.2 seconds and 640 by 360 reads "1:14 · 640×360". A missing duration or size is
 * simply left out.
 */
function resultFacts({ op, cues = [], duration, w, h }: VideoToolMeta): string {
  if (op === 'subs') return translate('{0} 条@@lines', cues.length)
  return joinFacts(duration && formatMediaSeconds(duration), w && h && `${w}×${h}`)
}

/** What it is made from, as the model calls it. */
function sourcesOf(op: VideoToolMeta['op'], args: Record<string, unknown>): string {
  if (op === 'subs') return textArg(args, 'src')
  // The arguments are the model's own and may have any shape, so clips that are no list count as
  // none. An animation has no sources to name.
  const clips: unknown[] = op === 'edit' && Array.isArray(args.clips) ? args.clips : []
  // Wrapping and spreading turns null or a bare number into an empty object, so an odd clip yields
  // no source instead of an error.
  const sources = clips.map(clip => textArg({ ...Object(clip) }, 'src')).filter(Boolean)
  // Several clips can be cut from one video: v1, v2, v1 reads "v1 + v2".
  return [...new Set(sources)].join(' + ')
}
