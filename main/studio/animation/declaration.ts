/*
 * Declares the render_animation tool for the model: its name, a description in three parts, and
 * the arguments with their types. It holds data and no behaviour, and here the description has
 * pictures named by their ref.
 */
import { functionTool, toolArgument } from '../../../shared/tool-declaration'

const { text, number, integer, flag } = toolArgument

/**
 * The ranges and defaults are words for the model and hold nobody to them; animationOf sets the
 * real bounds, so the two must be changed together. Left out, width, height and fps become 1920,
 * 1080 and 30. An fps that is not in its list, such as 48, becomes 30 as well, and a transparent
 * animation ends at 20 seconds.
 */
export const renderAnimationDef = functionTool(
  'render_animation',
  [
    'Make a motion-graphics video from a web page you write: an intro or title animation, animated text, numbers counting up, charts growing, a logo reveal. Write one self-contained HTML document (inline CSS and script; libraries from a public CDN such as cdnjs or jsdelivr are allowed, GSAP for example) that animates from time 0 and looks finished at every moment. It is played frame by frame on a fixed clock and recorded: CSS animations and transitions, requestAnimationFrame, timers, Date and performance.now() all follow that clock, so never wait for clicks or real time.',
    "Size the content to the viewport (100vw × 100vh; use vw/vh units or the given width and height). Design it like a top motion designer's work: restrained, generous spacing, one or two typefaces, smooth easing (cubic-bezier), nothing jumping or flickering. Pictures of the conversation can be used by their ref (zivel-file://att/…).",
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
