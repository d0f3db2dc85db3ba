import type { VideoTransition } from '../../../shared/studio/edit-spec'
import type { Box, Size } from './canvas'
import { easeInOutCubic } from './easing'

/** How a clip is drawn at one moment. Lengths are pixels. */
export interface ClipLook {
  alpha?: number
  dx?: number
  dy?: number
  scale?: number
  blur?: number
  /** The layer shows only here. */
  within?: Box
}

/** The clip that leaves, the one that comes, or a white sheet. */
export type Layer = [what: 'old' | 'new' | 'white', look?: ClipLook]

interface Moment extends Size {
  /** How far the transition is, from 0 to 1: evenly, and eased. */
  p: number
  c: number
}

/** What is drawn, from the bottom up, at that `progress` of a transition. */
export function transitionLayers(type: VideoTransition, progress: number, { width, height }: Size): Layer[] {
  return transitions[type]({ p: progress, c: easeInOutCubic(progress), width, height })
}

/** 0 at both ends, 1 in the middle. */
const dip = (p: number) => easeInOutCubic(1 - Math.abs(2 * p - 1))
const eitherAt = (p: number) => (p < 0.5 ? 'old' : 'new')

const wipe = (within: Box): Layer[] => [['old'], ['new', { within }]]

const slide =
  (x: number, y: number) =>
  ({ c, width, height }: Moment): Layer[] => [
    ['old', { dx: x * width * c, dy: y * height * c }],
    ['new', { dx: x * width * (c - 1), dy: y * height * (c - 1) }],
  ]

const transitions: Record<VideoTransition, (moment: Moment) => Layer[]> = {
  crossfade: ({ p }) => [['old'], ['new', { alpha: p }]],
  fade: ({ p }) => [[eitherAt(p), { alpha: 1 - dip(p) }]],
  'fade-white': ({ p }) => [[eitherAt(p)], ['white', { alpha: dip(p) }]],
  'wipe-left': ({ c, width, height }) => wipe({ x: width * (1 - c), y: 0, width: width * c + 1, height }),
  'wipe-right': ({ c, width, height }) => wipe({ x: 0, y: 0, width: width * c, height }),
  'wipe-up': ({ c, width, height }) => wipe({ x: 0, y: height * (1 - c), width, height: height * c + 1 }),
  'wipe-down': ({ c, width, height }) => wipe({ x: 0, y: 0, width, height: height * c }),
  'slide-left': slide(-1, 0),
  'slide-right': slide(1, 0),
  'slide-up': slide(0, -1),
  'slide-down': slide(0, 1),
  zoom: ({ c }) => [
    ['new', { scale: 1.08 - 0.08 * c }],
    ['old', { scale: 1 + 0.25 * c, alpha: 1 - c }],
  ],
  blur: ({ c }) => [
    ['old', { blur: 28 * c }],
    ['new', { blur: 28 * (1 - c), alpha: c }],
  ],
}
