/** An interval of "/loop" as the nearest one that a cron expression can keep. */
export interface LoopInterval {
  cron: string
  minutes: number
  /** It is not the interval that was asked for. */
  rounded: boolean
}

const units = [
  { minutes: 1 / 60, english: /^(s|secs?|seconds?)$/, chinese: /^秒钟?$/ },
  { minutes: 1, english: /^(m|mins?|minutes?)$/, chinese: /^分钟?$/ },
  { minutes: 60, english: /^(h|hrs?|hours?)$/, chinese: /^个?小时$/ },
  { minutes: 1440, english: /^(d|days?)$/, chinese: /^天$/ },
]

/** Reads "5m", "every 2 hours" or "每 3 天". Hours and days count from the clock's present minute. */
export function parseLoopInterval(text: string, now = new Date()): LoopInterval | null {
  const [, every, count, word = ''] = /^(every\s+|每\s*)?(\d+(?:\.\d+)?)\s*(\D+)$/.exec(text.trim().toLowerCase()) ?? []
  const unit = units.find(
    ({ english, chinese }) => chinese.test(word) || (english.test(word) && !every?.includes('每')),
  )
  if (!unit) return null
  const asked = Math.max(1, unit.minutes < 1 ? Math.ceil(Number(count) / 60) : Math.round(Number(count) * unit.minutes))
  const { cron, minutes } = nearestInterval(asked, now)
  return { cron, minutes, rounded: minutes !== asked }
}

function nearestInterval(asked: number, now: Date): { cron: string; minutes: number } {
  if (asked < 60) {
    const minutes = nearest(asked, [1, 2, 3, 4, 5, 6, 10, 12, 15, 20, 30])
    return { cron: `${each(minutes)} * * * *`, minutes }
  }
  if (asked < 1440) {
    const hours = nearest(Math.round(asked / 60), [1, 2, 3, 4, 6, 8, 12])
    return { cron: `${now.getMinutes()} ${each(hours)} * * *`, minutes: hours * 60 }
  }
  const days = Math.round(asked / 1440)
  return { cron: `${now.getMinutes()} ${now.getHours()} ${each(days)} * *`, minutes: days * 1440 }
}

const each = (step: number) => (step === 1 ? '*' : `*/${step}`)

/** Of two that are as near, the smaller. */
function nearest(wanted: number, choices: number[]): number {
  return choices.reduce((best, choice) => (Math.abs(choice - wanted) < Math.abs(best - wanted) ? choice : best))
}

const leading = /^(\d+\s*(?:s|sec|m|min|h|hr|d|秒|分钟|分|小时|天))(?:$|\s+)/i
const english = 'every\\s+\\d+\\s*[a-z]+|every\\s+(?:minute|hour|day)'
const chinese = '每隔?\\s*\\d+\\s*(?:秒钟?|分钟?|个?小时|天)|每(?:分钟|个?小时|天)(?=[\\s,，:：]|$)'
const trailing = new RegExp(`(?:^|[\\s,，])(${english}|${chinese})$`, 'i')
/** "每 5 分钟的视频" names no interval. */
const opening = new RegExp(`^(?:(${english})(?=[\\s,，:：])|(${chinese})(?![的内里钟]))[\\s,，:：]*`, 'i')

/** What was typed after "/loop": the interval at its start or its end, and the prompt that is left. */
export function splitLoopText(typed: string): { interval: LoopInterval | null; prompt: string } {
  const text = typed.trim()
  const first = leading.exec(text)
  if (first?.[1]) return { interval: parseLoopInterval(first[1]), prompt: text.slice(first[0].length) }
  const spelled = opening.exec(text)
  const opened = parseSpelled(spelled?.[1] ?? spelled?.[2])
  if (spelled && opened) return { interval: opened, prompt: text.slice(spelled[0].length) }
  const last = trailing.exec(text)
  const interval = parseSpelled(last?.[1])
  if (!last || !interval) return { interval: null, prompt: text }
  let end = last.index
  while (/[\s,，]/.test(text.charAt(end - 1))) end--
  return { interval, prompt: text.slice(0, end) }
}

function parseSpelled(words = ''): LoopInterval | null {
  const counted = words.replace(/^every\s+(?=[a-z])/i, 'every 1 ').replace(/^每(?=[分个小天])/, '每1')
  return parseLoopInterval(counted.replace('隔', ''))
}
