import { dayKey, formatClock } from '../basics/format'

/**
 * Tells a model when a message was sent, and with the last one what time it is: "[Sent 2025-03-09 Sunday 14:30, UTC+8]".
 * What a timer sent must not be taken for the user's words of this moment. `more` is what else there is to know.
 */
export function sentNote(time: number, byTimer = false, more = ''): string {
  return `[Sent ${momentText(time)}${byTimer ? ', by a timer' : ''}${more && `; ${more}`}]\n`
}

/** Each message of a long chat has its note, and the system's own names take a thousand times as long to find. */
const weekdays = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']

/** "2025-03-09 Sunday 14:30, UTC+8" */
export function momentText(time: number): string {
  return `${dayKey(time)} ${weekdays[new Date(time).getDay()]} ${formatClock(time).slice(0, 5)}, ${zoneOf(time)}`
}

export const sentNotePattern = /\[Sent [\d-]+ \w+ [\d:]+, UTC[-+\d:]*(?:, by a timer)?(?:; [^\]]*)?\]\n/

/** "UTC+8", "UTC-3:30" */
function zoneOf(time: number): string {
  const ahead = -new Date(time).getTimezoneOffset()
  const [hours, minutes] = [Math.floor(Math.abs(ahead) / 60), Math.abs(ahead) % 60]
  return `UTC${ahead < 0 ? '-' : '+'}${hours}${minutes ? `:${String(minutes).padStart(2, '0')}` : ''}`
}
