import { getLanguage, translate } from '../texts/translate'

/** Numbers, times and durations as they stand on the screen. */

/** A token count in few characters: "1.23k", "12.3k", "1.5M". */
export function formatCompact(count: number): string {
  const unit = compactUnits.find(({ from }) => count >= from)
  return unit ? Number((count / unit.size).toFixed(unit.decimals)) + unit.name : String(Math.round(count))
}

const compactUnits = [
  { from: 1e9, size: 1e9, decimals: 2, name: 'B' },
  { from: 1e6, size: 1e6, decimals: 2, name: 'M' },
  { from: 1e4, size: 1e3, decimals: 1, name: 'k' },
  { from: 1e3, size: 1e3, decimals: 2, name: 'k' },
]

/** "12,345" */
export function formatInteger(count: number): string {
  return String(Math.round(count)).replace(/\B(?=(\d{3})+$)/g, ',') // the system's own way takes 40 ms the first time
}

/** For a model: "1 KB", "3.4 MB", "1.2 GB". */
export function formatFileSize(bytes: number): string {
  if (bytes >= 2 ** 30) return `${(bytes / 2 ** 30).toFixed(1)} GB`
  return bytes >= 2 ** 20 ? `${(bytes / 2 ** 20).toFixed(1)} MB` : `${Math.max(1, Math.round(bytes / 1024))} KB`
}

/** In lists of files, where a few bytes count: "812 B", "1.5 KB", "20.0 MB". */
export function sizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1024 ** 2).toFixed(1)} MB`
}

/** "45 秒", "2 分 5 秒", "2 分钟" */
export function formatSeconds(duration: number): string {
  const total = Math.round(duration)
  const minutes = Math.floor(total / 60)
  const seconds = total % 60
  if (minutes === 0) return translate('{0} 秒', seconds)
  return seconds === 0 ? translate('{0} 分钟', minutes) : translate('{0} 分 {1} 秒', minutes, seconds)
}

export const twoDigits = (number: number) => String(number).padStart(2, '0')

/** "09:05:07" */
export function formatClock(time: number): string {
  const date = new Date(time)
  return [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':')
}

/** The local date by which days are stored: "2025-03-09". */
export function dayKey(time: number): string {
  const date = new Date(time)
  return [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-')
}

/** "2025-03-15 14:30:00": the form in which the model reads and gives times. */
export function localTime(time: number): string {
  return `${dayKey(time)} ${formatClock(time)}`
}

/** The local date and hour by which hours are stored: "2025-03-09 14". */
export function hourKey(time: number): string {
  return `${dayKey(time)} ${twoDigits(new Date(time).getHours())}`
}

/** "20250309", for names of files. */
export function fileDate(time: number): string {
  return dayKey(time).replaceAll('-', '')
}

/** "20250309-143005" */
export function fileTime(time: number): string {
  return `${fileDate(time)}-${formatClock(time).replaceAll(':', '')}`
}

const englishMonths = 'Jan Feb Mar Apr May Jun Jul Aug Sep Oct Nov Dec'.split(' ')

/** For dates in texts, from 1. In English "1/2" is another day for each half of its readers. */
export function monthLabel(month: number): string {
  return (getLanguage() === 'en' && englishMonths[month - 1]) || String(month)
}

/** "3月9日" */
export function dayKeyLabel(key: string): string {
  const [, month, day] = key.split('-').map(Number)
  return translate('{0}月{1}日', monthLabel(month ?? 0), day ?? 0)
}
