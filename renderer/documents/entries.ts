/*
 * Turns the text of a calendar or an address book into titles with lines for people to read. The
 * text is first unfolded into fields; a stack then gathers those between each BEGIN and its END,
 * and a closed VEVENT or VCARD goes to its own reader, which leaves out what is missing. An event
 * needs a start it can read, or it yields nothing. Its times, alarms and repeat rule become words
 * in the user's language, and a rule that can't be told in full is shown as written.
 */
import { formatClock } from '../../shared/basics/format'
import { lookUp } from '../../shared/basics/look-up'
import { decodePercent } from '../../shared/basics/values'
import { weekdayNames } from '../../shared/cron/describe'
import { localeTag, translate } from '../../shared/texts/translate'

/** An event of a calendar (.ics), or a person of an address book (.vcf), as people read it. */
export interface Entry {
  title: string
  lines: string[]
}

interface Field {
  name: string
  /** ";TZID=Europe/Paris" */
  options: string
  value: string
}

/** Empty for a text of another kind. */
export function entriesIn(text: string): Entry[] {
  const entries: Entry[] = []
  // One list for each block still open, the innermost last. Fields thus stay with their own block:
  // the DTSTART of a time zone never passes for that of an event. Fields outside any block are
  // dropped.
  const open: Field[][] = []
  for (const field of fieldsIn(text)) {
    if (field.name === 'BEGIN') open.push([])
    else if (field.name !== 'END') open.at(-1)?.push(field)
    else {
      const fields = open.pop() ?? []
      // An alarm closes before the event around it, so its TRIGGER can move up to that event. Its
      // other fields stay behind, or its DESCRIPTION could be taken for the event's.
      if (field.value === 'VALARM') open.at(-1)?.push(...fields.filter(({ name }) => name === 'TRIGGER'))
      const entry = lookUp(readers, field.value)?.(new Fields(fields))
      // Readers may put an empty text for whatever is missing; it goes here.
      if (entry) entries.push({ ...entry, lines: entry.lines.filter(line => line.trim()) })
    }
  }
  return entries
}

const readers: Record<string, (fields: Fields) => Entry | undefined> = { VEVENT: eventOf, VCARD: personOf }

/** A long line goes on in those that begin with a blank; in older address books, after an equals sign. */
function fieldsIn(text: string): Field[] {
  // The empty first line gives a text that begins with a blank something to join.
  const lines = ['']
  for (const line of text.split(/\r?\n/)) {
    const last = lines.at(-1) ?? ''
    if (/^[ \t]/.test(line)) lines[lines.length - 1] = last + line.slice(1)
    else if (last.endsWith('=') && isQuoted(last)) lines[lines.length - 1] = last.slice(0, -1) + line
    else lines.push(line)
  }
  return lines.flatMap(line => {
    // Drops a group before the name, as in "item1.TEL". A colon within quotes belongs to the
    // options and doesn't start the value. Lines that don't fit, such as empty ones, give no
    // field.
    const [, name, options = '', value = ''] =
      /^(?:[\w-]+\.)?([\w-]+)((?:;(?:"[^"]*"|[^:;"])*)*):(.*)$/.exec(line) ?? []
    // Percent signs of the text itself are escaped first, so that they outlive the decoding:
    // "50%=20off" becomes "50%25%20off", then "50% off". The other way round, the new signs would
    // be escaped too.
    const plain = isQuoted(line) ? decodePercent(value.replaceAll('%', '%25').replace(/=(?=[\da-f]{2})/gi, '%')) : value
    return name ? { name: name.toUpperCase(), options, value: plain } : []
  })
}

/**
 * Looks no further than the first colon, so a value that mentions the encoding, or base64 that
 * ends in "=", isn't taken for it.
 */
const isQuoted = (line: string) => /^[^:]*=QUOTED-PRINTABLE/i.test(line)

class Fields {
  constructor(private readonly fields: readonly Field[]) {}

  first(name: string): Field | undefined {
    return this.fields.find(field => field.name === name)
  }

  /** Without the signs that keep it in one line. */
  texts(name: string): string[] {
    return this.fields.filter(field => field.name === name).map(({ value }) => unescaped(value))
  }

  text(name: string): string {
    return this.texts(name)[0] ?? ''
  }

  /** Of a name or an address. */
  parts(name: string): string[] {
    // Splits before unescaping; afterwards an escaped semicolon would look like a separator.
    const pieces = this.first(name)?.value.split(/(?<!\\);/) ?? []
    return pieces.map(piece => unescaped(piece).trim()).filter(Boolean)
  }
}

/**
 * Line breaks come first: the second step would turn "\n" into a bare "n".
 */
const unescaped = (value: string) => value.replace(/\\n/gi, '\n').replace(/\\(.)/g, '$1')

function personOf(fields: Fields): Entry | undefined {
  // The family name stands first in N. "Doe;Jane" becomes "Jane Doe", while a family name in
  // Chinese characters stays in front, without a space.
  const [family = '', ...given] = fields.parts('N')
  const title =
    fields.text('FN') || (/\p{Script=Han}/u.test(family) ? [family, ...given].join('') : [...given, family].join(' '))
  // "1990-05-17" loses its hyphens to fit timeIn. A birthday without a year doesn't fit, and gets
  // no line.
  const born = timeIn(fields.first('BDAY')?.value.replaceAll('-', ''))
  const work = [fields.text('TITLE'), fields.parts('ORG').join(' ')].filter(Boolean).join(translate('，'))
  return {
    title,
    lines: [
      ...[...fields.texts('TEL'), ...fields.texts('EMAIL'), work, fields.parts('ADR').join(' ')],
      ...[born ? translate('生日：{0}', dayOf(born.time)) : '', ...fields.texts('URL'), fields.text('NOTE')],
    ],
  }
}

function eventOf(fields: Fields): Entry | undefined {
  const [start, end] = ['DTSTART', 'DTEND'].map(name => timeIn(fields.first(name)?.value))
  if (!start) return undefined
  const length = durationIn(fields.text('DURATION'))
  // A time with a zone isn't converted: it keeps the clock time as written, and the zone is named
  // beside it when it differs from the device's.
  const zone = /;TZID="?([^;"]+)/i.exec(fields.first('DTSTART')?.options ?? '')?.[1]
  const isElsewhere = zone && zone !== Intl.DateTimeFormat().resolvedOptions().timeZone
  // DTEND wins over DURATION. With neither, the length is 0 and timeText shows the start alone.
  const time = timeText(start, end?.time ?? start.time + length)
  return {
    title: fields.text('SUMMARY'),
    lines: [
      isElsewhere ? translate('{0}（{1}）', time, zone) : time,
      fields.text('LOCATION'),
      repeatText(fields, start.time),
      ...fields.texts('TRIGGER').map(alarmText),
      fields.text('DESCRIPTION'),
    ],
  }
}

interface Moment {
  time: number
  isDay: boolean
}

/** "20270108T091000", "20270108T081000Z", "20270108" */
function timeIn(value = ''): Moment | undefined {
  const [, year, month, day, hour, minute, utc] = /^(\d{4})(\d\d)(\d\d)(?:T(\d\d)(\d\d)\d\d(Z?))?$/.exec(value) ?? []
  if (!year) return undefined
  const parts = [Number(year), Number(month) - 1, Number(day), Number(hour ?? 0), Number(minute ?? 0)] as const
  // A closing Z means UTC; without it the digits count as local time, so they come out again as
  // they were written. Seconds are dropped.
  return { time: utc ? Date.UTC(...parts) : new Date(...parts).getTime(), isDay: hour === undefined }
}

const date = { year: 'numeric', month: 'short', day: 'numeric' } as const
const dateOf = (time: number) => new Date(time).toLocaleDateString(localeTag(), date)
const dayOf = (time: number) =>
  new Date(time).toLocaleDateString(localeTag(), { ...date, month: 'long', weekday: 'long' })
const clockOf = (time: number) => formatClock(time).slice(0, 5)

/** The end of a whole day is the midnight after it. */
function timeText({ time: start, isDay }: Moment, end: number): string {
  // From 20270108 to 20270109 is one day: a millisecond less ends it on the 8th. The maximum keeps
  // a day without an end from slipping into the one before.
  const last = isDay ? Math.max(start, end - 1) : end
  const [first, other] = [dayOf(start), dayOf(last)]
  if (isDay) return first === other ? first : `${first} – ${other}`
  const from = `${first} ${clockOf(start)}`
  if (last <= start) return from
  return first === other ? `${from}–${clockOf(last)}` : `${from} – ${other} ${clockOf(last)}`
}

const [minute, hour, day] = [60_000, 3_600_000, 86_400_000]

/** "-PT30M", "P1DT2H" */
function durationIn(value: string): number {
  // The sign is passed over, which leaves it to alarmText, and so are seconds. "P1DT2H" gives
  // 86,400,000 + 7,200,000 = 93,600,000; a text that doesn't fit gives 0.
  const [, weeks, days, hours, minutes] = /P(?:(\d+)W)?(?:(\d+)D)?(?:T(?:(\d+)H)?(?:(\d+)M)?)?/.exec(value) ?? []
  return (Number(weeks ?? 0) * 7 + Number(days ?? 0)) * day + Number(hours ?? 0) * hour + Number(minutes ?? 0) * minute
}

function alarmText(trigger: string): string {
  const before = durationIn(trigger)
  // Each unit takes what the larger one leaves: "-PT90M" is 0 days, 1 hour and 30 minutes, and the
  // zero is left out.
  const lengths: [number, string][] = [
    [Math.floor(before / day), '{0} 天'],
    [Math.floor((before % day) / hour), '{0} 小时'],
    [(before % hour) / minute, '{0} 分钟'],
  ]
  const text = lengths.flatMap(([count, unit]) => (count > 0 ? translate(unit, count) : [])).join(' ')
  return text && trigger.startsWith('-') ? translate('提前 {0}提醒', text) : translate('到时提醒')
}

const everyUnit: Record<string, [one: string, many: string]> = {
  DAILY: ['每天', '每 {0} 天'],
  WEEKLY: ['每周', '每 {0} 周'],
  MONTHLY: ['每月', '每 {0} 个月'],
  YEARLY: ['每年', '每 {0} 年'],
}

const ordinals = ['第一个{0}', '第二个{0}', '第三个{0}', '第四个{0}']
/**
 * In the order of weekdayNames(), as the index found here picks the name there.
 */
const weekdays = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA']

/** "2TU", "-1FR". Undefined for what can't be said here. */
function weekdayText(rule: string): string | undefined {
  const [, number, day = ''] = /^(-?\d+)?(\w\w)$/.exec(rule) ?? []
  const name = weekdayNames()[weekdays.indexOf(day)]
  if (!name || !number) return name
  // "2TU" takes ordinals[1]. A fifth or a second to last has no words, and the undefined makes
  // repeatText show the rule itself.
  const text = number === '-1' ? '最后一个{0}' : ordinals[Number(number) - 1]
  return text && translate(text, name)
}

/** A rule with more in it than can be said here stands for itself. */
function repeatText(fields: Fields, start: number): string {
  const rule = fields.text('RRULE')
  const {
    FREQ,
    INTERVAL,
    COUNT,
    UNTIL,
    BYDAY,
    WKST: _,
    BYMONTHDAY,
    BYMONTH,
    ...others
  } = Object.fromEntries(rule.split(';').map(part => part.split('=', 2) as [string, string?]))
  const first = new Date(start)
  // A part that repeats what the start already says needs no words: BYMONTHDAY=8 for an event that
  // starts on the 8th.
  const isImplied = (given: string | undefined, own: number) => given === undefined || given === `${own}`
  const [every, everyFew] = lookUp(everyUnit, FREQ) ?? []
  const days = BYDAY?.split(',').map(weekdayText) ?? []
  const isPlain =
    isImplied(BYMONTHDAY, first.getDate()) &&
    isImplied(BYMONTH, first.getMonth() + 1) &&
    Object.keys(others).length === 0
  // An event without RRULE also ends here, with an empty text that entriesIn drops.
  if (!every || !everyFew || !isPlain || days.includes(undefined)) return rule
  const last = timeIn(UNTIL)
  const left = fields.texts('EXDATE').flatMap(list => list.split(','))
  return [
    Number(INTERVAL) > 1 ? translate(everyFew, INTERVAL ?? '') : translate(every),
    days.join(translate('、')),
    last && translate('到{0}为止', dateOf(last.time)),
    COUNT && translate('共 {0} 次', COUNT),
    ...left.map(value => translate('{0}除外', dateOf(timeIn(value)?.time ?? start))),
  ]
    .filter(Boolean)
    .join(' · ')
}
