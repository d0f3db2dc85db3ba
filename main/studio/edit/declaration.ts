/*
 * Declares the edit_video tool for the model, built from smaller records for clips, words,
 * overlays, music and output. The choices for styles, transitions and formats come from the shared
 * edit spec, so the model is offered the same lists as other users of that spec. The smaller
 * records are constants used while the module loads, so they must stand above the declaration that
 * joins them. Defaults are told in the descriptions; nothing here fills them in.
 */
import {
  clipFits,
  framePositions,
  outputFormats,
  textAnimations,
  textStyles,
  videoQualities,
  videoTransitions,
} from '../../../shared/studio/edit-spec'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'

const { text, number, integer, flag, choice, list, record } = toolArgument

/**
 * Only `src` is required, as one record serves both videos and pictures: start, end and speed suit
 * a video, duration a picture. Start and end count in the source, so a clip from 10 to 14 at speed
 * 2 takes 2 seconds of the result. The example crop keeps the middle half of the width: of 1920
 * pixels, those from 480 to 1440. A transition belongs to the clip that it leaves, and needs at
 * least its type.
 */
const clip = record(
  {
    src: text('A video or picture id (v1, i1).'),
    start: number('Seconds into the video where the clip starts (default 0).'),
    end: number('Where it ends (default the end).'),
    duration: number("A picture's seconds on screen (default 3)."),
    speed: number('0.25–4; 2 is twice as fast, the voice keeps its pitch (default 1).'),
    volume: number('Its own sound, 0–2 (default 1).'),
    mute: flag('Without its own sound.'),
    crop: record(
      { x: number(), y: number(), w: number(), h: number() },
      [],
      'The part kept, as fractions of the upright width and height, e.g. {x:0.25,y:0,w:0.5,h:1}.',
    ),
    fit: choice(
      clipFits,
      'cover fills the frame with the edges cut off; contain shows the whole picture on a blurred copy of itself. Default: cover when the shapes are close, contain otherwise.',
    ),
    fade_in: number('Seconds fading in from black.'),
    fade_out: number('Seconds fading out to black.'),
    transition: record(
      { type: choice(videoTransitions), duration: number('Seconds; 0.3–1.5 looks good.') },
      ['type'],
      'How this clip turns into the next.',
    ),
    zoom: flag('Drift slowly closer while shown (nice for pictures).'),
  },
  ['src'],
)

/**
 * Start and end are required here, unlike in a clip, and count on the finished video. The doubled
 * backslash lets the model read the two characters \n, where a single one would put a real line
 * break into the description.
 */
const words = record(
  {
    text: text('A line break is \\n; a lower-third is name\\nrole.'),
    start: number(),
    end: number(),
    style: choice(
      textStyles,
      'title: big and centred; subtitle: medium; caption: on a dark band at the bottom; lower-third: a name bar at the bottom left; label: a small tag. Default title.',
    ),
    position: choice(framePositions),
    color: text('A CSS colour (default white).'),
    size: number("0.5–2 times the style's size."),
    animate: choice(textAnimations, 'How it comes in and goes (default fade).'),
    font: choice(['sans', 'serif']),
  },
  ['text', 'start', 'end'],
)

/**
 * Takes a picture and needs both times, which are on the finished video. The width is a fraction,
 * so a logo keeps its proportion at any output size: 0.18 of 1920 is about 346 pixels.
 */
const overlay = record(
  {
    src: text('A picture id (i1).'),
    start: number(),
    end: number(),
    position: choice(framePositions),
    width: number("A fraction of the video's width (default 0.18)."),
    opacity: number(),
  },
  ['src', 'start', 'end'],
)

/**
 * Two clocks meet here: start and end are on the video, offset is in the music. With start 5 and
 * offset 30, the music's thirtieth second is heard five seconds into the video. Some defaults
 * depend on whether the clips have sound, so they are described in words.
 */
const music = record(
  {
    src: text('A sound or video id (a1, v2).'),
    volume: number('0–2 (default 1, or 0.5 when the clips have sound of their own).'),
    start: number('Where on the video it starts (default 0).'),
    end: number('Where on the video it stops (default the end).'),
    offset: number('Seconds into the music to start from.'),
    fade_in: number(),
    fade_out: number('Default: a gentle fade at the end.'),
    loop: flag('Repeat when shorter than the video (default true).'),
    duck: flag("Quieter while the clips' own sound is going (default true when they have sound)."),
  },
  ['src'],
  'Music under the video.',
)

/**
 * Nothing is required, so an empty object is as good as none. As described, an aspect keeps the
 * long side of the first clip: 1920 × 1080 with 9:16 gives 1080 × 1920.
 */
const output = record(
  {
    format: choice(
      outputFormats,
      'Default mp4 (plays everywhere). gif is an animated picture without sound (a meme, a short loop): keep it short and small.',
    ),
    aspect: text('A shape: "16:9", "9:16" (phone, vertical), "1:1", "4:5"…; the long side of the first clip stays.'),
    width: integer(),
    height: integer(),
    fps: integer('Default 30.'),
    quality: choice(videoQualities, 'Default standard.'),
  },
  [],
)

/**
 * Clips are the one thing required; their order in the list is their order in the video. Subtitles
 * are written as a plain schema because they take two forms: a string is the id of existing
 * subtitles, whose times follow the clips, while a list holds lines with times on the finished
 * video. Whoever reads the argument must tell the two apart by type.
 */
export const editVideoDef = functionTool(
  'edit_video',
  [
    'Edit videos on this computer and show the result to the user: cut a part out, join clips (with transitions), change speed, crop or change the shape (16:9, 9:16, 1:1…), fade in and out, put titles and words on the picture, burn in subtitles, add music (looped, faded, quieter while people speak), add a logo, change the format or size. Pictures can be clips too (shown for a while, optionally drifting closer). Each call makes one new video from the clips, in order; the sources are never changed.',
    'Refer to videos, pictures and sounds by their ids from the media list (v1, i2, a1), and to subtitles, made with make_subtitles or sent by the user, by theirs (s1). The result gets a new id, given in the result: use it for the next edit of that result (for example "make it shorter" after an edit: edit the new one).',
    "Times are seconds: a clip's start and end are in its source; the times of texts, overlays and music are on the finished video. Keep titles short and tasteful; one or two looks per video. Leave output out to keep the first clip's size (30 fps, MP4).",
  ].join(' '),
  {
    clips: list(clip, 'The clips, in order.'),
    texts: list(words, 'Words on the picture.'),
    overlays: list(overlay, 'Pictures over the video (a logo, a watermark).'),
    subtitles: {
      description:
        'The id of subtitles (their times follow the clips of that video, cut or sped up), or lines of your own with times on the finished video.',
      anyOf: [text(), list(record({ start: number(), end: number(), text: text() }, ['start', 'end', 'text']))],
    },
    music,
    output,
    name: text('A short file name for the result, without extension.'),
  },
  ['clips'],
)
