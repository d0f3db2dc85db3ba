/** "2025-03-09" on the user's calendar. */
export function localDate(ms: number): string {
  const date = new Date(ms)
  // Months count from 0, so March is 2 and needs the 1 added. Padding leaves a four-digit year as
  // it is.
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()].map(twoDigits).join('-')
}

/** "2025-03-09 14" by the user's clock. */
export function localHour(ms: number): string {
  return `${localDate(ms)} ${twoDigits(new Date(ms).getHours())}`
}

/** "20250309-143005", for names of files. */
export function fileTime(ms: number): string {
  const date = new Date(ms)
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join('')
  // Built from the same local clock as the date, so both halves of the name belong together.
  return `${fileDate(ms)}-${time}`
}

/** "20250309". */
export function fileDate(ms: number): string {
  return localDate(ms).replaceAll('-', '')
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0')
}
