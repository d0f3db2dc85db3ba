import type { VideoSpecParam } from '../../../shared/chat/generation'

/** The lengths of a video on a line, in seconds. */
export interface DurationTrack {
  start: number
  end: number
  ticks: number[]
}

/** Beyond this few videos are wanted; longer ones can be typed. */
const longestLoose = 30

export function durationTrack({ options, range, loose }: VideoSpecParam): DurationTrack {
  if (!range) {
    const ticks = secondsOf(options)
    return { start: ticks[0] ?? 0, end: ticks.at(-1) ?? 0, ticks }
  }
  const [start, end] = loose ? [0, longestLoose] : range
  const step = end - start > 20 ? 5 : end - start > 8 ? 2 : 1
  const first = Math.ceil(start / step) * step
  const ticks = Array.from({ length: Math.floor((end - first) / step) + 1 }, (_, i) => first + i * step)
  return { start, end, ticks }
}

/** From 0 at the track's start to 1 at its end. */
export function shareOnTrack({ start, end }: DurationTrack, seconds: number): number {
  return (Math.min(end, Math.max(start, seconds)) - start) / Math.max(1, end - start)
}

/** The length that the model can make for a wish: any whole one within its range, else the nearest, the shorter of two. */
export function settledDuration({ options, range }: VideoSpecParam, wish: number): number {
  if (range) return Math.min(range[1], Math.max(range[0], Math.round(wish)))
  const distance = (seconds: number) => Math.abs(seconds - wish)
  return secondsOf(options).reduce((best, seconds) => (distance(seconds) < distance(best) ? seconds : best))
}

/** One step up or down from a length. */
export function steppedDuration(param: VideoSpecParam, seconds: number, step: 1 | -1): number {
  if (param.range) return settledDuration(param, seconds + step)
  const lengths = secondsOf(param.options)
  return lengths[lengths.indexOf(settledDuration(param, seconds)) + step] ?? seconds
}

function secondsOf(options: string[]): number[] {
  return options
    .map(Number)
    .filter(Number.isFinite)
    .sort((one, other) => one - other)
}
