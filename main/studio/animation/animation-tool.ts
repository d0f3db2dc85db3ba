/*
 * Turns the model's tool call into a stored video, a card for the user and a report for the model.
 * The arguments are first brought within bounds and the media ids in the HTML exchanged for refs;
 * then the page is recorded, the files are stored and the result is entered in the media index.
 * The order matters: the index needs the ref of a stored file, and the report needs the id that
 * the index gives. The same `card` fields go into each update of the card.
 */
import { sizeOfAll } from '../../../shared/basics/bytes'
import { rewriteHtmlMedia } from '../../../shared/media/media-in-html'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { VideoToolMeta } from '../../../shared/tools/tool-cards'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import {
  durationText,
  lookContent,
  looksWanted,
  safeFileName,
  storeMade,
  type VideoContext,
  videoToolError,
} from '../tool-context'
import { animationOf } from './animation'
import { type AnimationRender, renderAnimation } from './render-animation'

const { text, number, integer, flag } = toolArgument

/**
 * The model must give html and duration. The handler still copes without them: animationOf turns
 * missing HTML into an empty string and a missing duration into 5 seconds.
 */
export const renderAnimationDef = functionTool(
  'render_animation',
  [
    'Make a motion-graphics video from a web page you write: an intro or title animation, animated text, numbers counting up, charts growing, a logo reveal. Write one self-contained HTML document (inline CSS and script; libraries from a public CDN such as cdnjs or jsdelivr are allowed, GSAP for example) that animates from time 0 and looks finished at every moment. It is played frame by frame on a fixed clock and recorded: CSS animations and transitions, requestAnimationFrame, timers, Date and performance.now() all follow that clock, so never wait for clicks or real time.',
    "Size the content to the viewport (100vw × 100vh; use vw/vh units or the given width and height). Design it like a top motion designer's work: restrained, generous spacing, one or two typefaces, smooth easing (cubic-bezier), nothing jumping or flickering. Pictures and videos of the conversation are used by their id (<img src='i1'>).",
    'transparent: true keeps the background see-through (leave html and body without a background); the result is then a MOV for putting over other videos in an editor. The result gets an id (v…) for edit_video, for example as an intro before a clip (not the transparent kind).',
  ].join(' '),
  {
    html: text('The complete HTML document.'),
    duration: number('Seconds, 1–60.'),
    width: integer('Default 1920.'),
    height: integer('Default 1080.'),
    fps: integer('24, 25, 30 or 60 (default 30).'),
    transparent: flag(),
    name: text('A short file name, without extension.'),
  },
  ['html', 'duration'],
)

/**
 * Too little HTML comes back as an error result. A recording that fails or is stopped rejects
 * instead, since nothing here catches it.
 */
export async function renderAnimationTool(args: Record<string, unknown>, context: VideoContext): Promise<ToolResult> {
  const given = animationOf(args)
  // An id that the index does not know stays in the page as written, so the complaint about what
  // did not load can name it (i7, not a path).
  const animation = { ...given, html: rewriteHtmlMedia(given.html, id => context.index.find(id)?.ref || id) }
  // This also catches html that was missing or no string, before a card is shown or a page is
  // loaded.
  if (animation.html.trim().length < 20) {
    return videoToolError('animate', translate('没有给出动画的网页'), 'Error: give the whole HTML document in "html".')
  }
  const card: VideoToolMeta = { kind: 'video', op: 'animate', transparent: animation.transparent || undefined }
  context.meta({ ...card, progress: { stage: translate('载入网页'), done: 0, total: 1 } })
  const made = await renderAnimation(context, animation, {
    looks: looksWanted(context),
    signal: context.signal,
    progress: (done, total) => context.meta({ ...card, progress: { stage: translate('逐帧渲染'), done, total } }),
  })
  // This comes before anything is stored or indexed, so a rejection here leaves no file and no id
  // behind.
  await context.assertOpen(made.sources) // the model sees the frames, and reads what the page's scripts complain of

  // Size and duration are those of the recorded file, not those asked for, which may have been cut
  // to the limits.
  const { duration, width: w, height: h, ext, codecs } = made.preview
  const files = await store(made, args.name, context, card)
  // For a transparent animation the id stands for the MOV, not for the preview that the card
  // plays.
  const { id } = context.index.add({
    kind: 'video',
    ref: files.file ?? files.src,
    name: files.name,
    duration,
    w,
    h,
    from: 'anim',
  })
  const format = made.alpha ? translate('MOV · PNG（透明背景）') : `${ext.toUpperCase()} · ${codecs}`
  // The recording keeps at most 8 errors, so this number stops at 8 however many the page throws.
  const note = made.errors.length > 0 ? translate('网页报了 {0} 个错误', made.errors.length) : undefined
  return {
    ok: true,
    text: reportOf(id, made, animation.fps),
    meta: { ...card, id, ...files, duration, w, h, format, note },
    look: lookContent(made.looks, `[Tavrin: frames of ${id}, spread over it — check it looks finished and polished]`),
  }
}

/** `src` is what the card plays. Name and size are those of the file that the user takes away. */
async function store({ preview, alpha }: AnimationRender, wanted: unknown, context: VideoContext, card: VideoToolMeta) {
  const nameAs = (ext: string) => safeFileName(wanted, translate('动画'), ext)
  // Without alpha pieces `file` is undefined, and the caller falls back to `src`.
  const file = alpha && (await storeMade(context, card, nameAs('mov'), alpha))
  const src = await storeMade(context, card, nameAs(preview.ext), preview.bytes)
  // The MOV comes as a list of pieces and the MP4 as one, which is wrapped in a list so that both
  // are summed alike.
  return { src, file, name: nameAs(alpha ? 'mov' : preview.ext), bytes: sizeOfAll(alpha ?? [preview.bytes]) }
}

function reportOf(id: string, { preview, alpha, errors }: AnimationRender, fps: number): string {
  const { ext, codecs, width, height, duration } = preview
  const format = alpha ? 'MOV with PNG frames (transparent background)' : `${ext.toUpperCase()} (${codecs})`
  return [
    `Done: ${id} — ${format}, ${width}×${height}, ${fps} fps, ${durationText(duration)}.`,
    `It is shown to the user${alpha ? ' (over a checkerboard, to show the transparency)' : ''}.`,
    ...(errors.length > 0
      ? [`The page reported errors (fix them if the animation looks wrong): ${errors.join(' | ')}`]
      : []),
  ].join(' ')
}
