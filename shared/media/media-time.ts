import { twoDigits } from '../basics/format'

/** 65 → "1:05". */
export function formatMinutesSeconds(seconds: number): string {
  const whole = Math.max(0, Math.round(seconds))
  return `${Math.floor(whole / 60)}:${twoDigits(whole % 60)}`
}

/** Minutes and seconds of a clock that runs: a second counts once it is over. */
export function formatMinSec(seconds: number): string {
  return formatMinutesSeconds(Math.floor(seconds))
}

/** 3725.25 → "01:02:05,250", as subtitle files write it. */
export function formatSrtTime(seconds: number): string {
  const ms = Math.max(0, Math.round(seconds * 1000))
  const [hours, minutes, rest] = [Math.floor(ms / 3_600_000), Math.floor(ms / 60_000) % 60, Math.floor(ms / 1000) % 60]
  return `${[hours, minutes, rest].map(twoDigits).join(':')},${String(ms % 1000).padStart(3, '0')}`
}
