import type { SubtitleCue } from '../tools/tool-cards'

/**
 * An edit as the studio gets it. Times are seconds. Sources are named by their keys, which are the ids of the media
 * list. What is absent has the studio's default, and the studio keeps every number within its limits.
 */
export interface EditSpec {
  /** In playing order. At least one. */
  clips: EditClip[]
  texts: EditText[]
  overlays: EditOverlay[]
  subtitles?: SubtitleCue[]
  /** The source whose own timing the subtitles have. Without it, theirs are times of the finished video. */
  subtitlesOf?: string
  /** What they were made for is none of the clips: their times fit only where the finished video is as long as that. */
  timedFor?: { subtitles: string; src: string; duration: number }
  music?: EditMusic
  output: EditOutput
}

export interface EditClip {
  src: string
  kind: 'image' | 'video'
  /** In the source. */
  start?: number
  end?: number
  /** How long a picture is shown. */
  duration?: number
  speed?: number
  volume?: number
  mute?: boolean
  /** Fractions of the upright picture. */
  crop?: { x: number; y: number; w: number; h: number }
  fit?: (typeof clipFits)[number]
  fade_in?: number
  fade_out?: number
  /** Into the next clip. */
  transition?: { type: VideoTransition; duration: number }
  /** Drifts closer while it is shown. */
  zoom?: boolean
}

export interface EditText {
  text: string
  start: number
  end: number
  style?: TextStyle
  position?: FramePosition
  color?: string
  /** Times the size of its style. */
  size?: number
  animate?: TextAnimation
  font?: 'serif'
}

export interface EditOverlay {
  src: string
  start: number
  end: number
  position?: FramePosition
  /** A fraction of the frame's. */
  width?: number
  opacity?: number
}

export interface EditMusic {
  src: string
  volume?: number
  /** On the finished video. */
  start?: number
  end?: number
  /** Into the music. */
  offset?: number
  fade_in?: number
  fade_out?: number
  loop?: boolean
  /** Quieter while the clips' own sound is going. */
  duck?: boolean
}

export interface EditOutput {
  format: (typeof outputFormats)[number]
  width?: number
  height?: number
  /** As the model wrote it: "9:16". */
  aspect?: string
  fps?: number
  quality?: VideoQuality
}

export const videoTransitions = [
  'crossfade',
  'fade',
  'fade-white',
  'wipe-left',
  'wipe-right',
  'wipe-up',
  'wipe-down',
  'slide-left',
  'slide-right',
  'slide-up',
  'slide-down',
  'zoom',
  'blur',
] as const
export const framePositions = [
  'center',
  'top',
  'bottom',
  'top-left',
  'top-right',
  'bottom-left',
  'bottom-right',
] as const
export const textStyles = ['title', 'subtitle', 'caption', 'lower-third', 'label'] as const
export const textAnimations = ['fade', 'rise', 'pop', 'typewriter', 'none'] as const
export const clipFits = ['cover', 'contain'] as const
export const outputFormats = ['mp4', 'webm', 'gif'] as const
export const videoQualities = ['high', 'standard', 'small'] as const

export type VideoTransition = (typeof videoTransitions)[number]
export type FramePosition = (typeof framePositions)[number]
export type TextStyle = (typeof textStyles)[number]
export type TextAnimation = (typeof textAnimations)[number]
export type VideoQuality = (typeof videoQualities)[number]
