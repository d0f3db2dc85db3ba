import { formatMinutesSeconds, formatSrtTime } from '../../../shared/media/media-time'
import { translate } from '../../../shared/texts/translate'

/** "3 秒", "59.9 秒", "1:05" */
export function formatMediaSeconds(seconds: number): string {
  return seconds < 59.95 ? translate('{0} 秒', Math.round(seconds * 10) / 10) : formatMinutesSeconds(seconds)
}

/** When a line of subtitles begins: "01:02.3". The hour is left out. */
export function cueTimeLabel(seconds: number): string {
  return formatSrtTime(seconds).slice(3, -2).replace(',', '.')
}
