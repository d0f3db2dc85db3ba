import { clamp, finiteNumber } from '../../../shared/basics/values'
import { evenSize, scaleWithin } from '../../../shared/studio/jobs'

export interface Animation {
  html: string
  /** Seconds. */
  duration: number
  width: number
  height: number
  fps: number
  transparent: boolean
}

/** No encoder takes more, and a page a million pixels wide would fill the memory before one could say so. */
const longestSide = 8192
const frameRates = [24, 25, 30, 50, 60]

/** A transparent one keeps all its frames as PNGs, so it is held to less. */
const limits = {
  opaque: { area: 3840 * 2160, seconds: 60 },
  transparent: { area: 1920 * 1080, seconds: 20 },
}

/** What a model asked for, within what can be recorded. */
export function animationOf(args: Record<string, unknown>): Animation {
  const transparent = args.transparent === true
  const { area, seconds } = transparent ? limits.transparent : limits.opaque
  const whole = (value: unknown, usual: number) => Math.round(finiteNumber(value) ?? usual)
  const [width, height, fps] = [whole(args.width, 1920), whole(args.height, 1080), whole(args.fps, 30)]
  const side = (length: number) =>
    clamp(evenSize(Math.round(length * scaleWithin(width, height, area))), 64, longestSide)
  return {
    html: typeof args.html === 'string' ? args.html : '',
    duration: clamp(finiteNumber(args.duration) ?? 5, 0.5, seconds),
    width: side(width),
    height: side(height),
    fps: frameRates.includes(fps) ? fps : 30,
    transparent,
  }
}
