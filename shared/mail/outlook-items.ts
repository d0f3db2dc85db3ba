import { momentText } from '../model-texts/sent-note'

/** What one of Outlook's files says under the number of a property. Where it says nothing, texts are empty and others 0. */
export interface ItemFacts {
  text(property: string): string
  number(property: string): number
  /** In milliseconds. */
  time(property: string): number
}

/** What an appointment, a contact or a task says besides its words: a line for each thing. Empty for a mail. */
export function itemLines(kind: string, facts: ItemFacts): string {
  const [, name = ''] = /^IPM\.(Appointment|Schedule\.Meeting|Contact|Task)/i.exec(kind) ?? []
  const lines = linesOf[name.toLowerCase()]?.(facts) ?? {}
  const told = Object.entries(lines).map(([name, value]) => [name, value.trim().replace(/\s*\n\s*/g, ', ')])
  return told.flatMap(([name, value]) => (value ? `${name}: ${value}` : [])).join('\n')
}

const linesOf: Record<string, (facts: ItemFacts) => Record<string, string>> = {
  appointment,
  'schedule.meeting': appointment,
  contact: ({ text, time }) => ({
    Contact: text('3001'),
    'Work phone': list(text('3a08'), text('3a1b')),
    'Home phone': list(text('3a09'), text('3a2f')),
    Mobile: text('3a1c'),
    'Other phone': text('3a1f'),
    Fax: text('3a24'),
    Mail: list(...['808', '809', '80a'].map(mail => addressIn(text(`${mail}3`), text(`${mail}4`)))),
    Firm: list(text('3a16'), text('3a18')),
    Job: text('3a17'),
    'Work address': text('801b'),
    'Home address': text('801a'),
    'Other address': text('801c'),
    // Older files only have the second. Some programs put it at noon.
    Birthday: dayOf(time('80de')) || dayOf(time('3a42'), 12),
    'Web page': text('3a51') || text('802b'),
  }),
  task: ({ time }) => ({ Starts: dayOf(time('8104')), Due: dayOf(time('8105')) }),
}

function appointment({ text, number, time }: ItemFacts): Record<string, string> {
  const [start, end] = [time('820d'), time('820e')]
  const isWholeDay = start && number('8215') // its end is the midnight after it
  const times = isWholeDay
    ? { Starts: `${dayOf(start)}, all day`, Ends: dayOf(Math.max(start, end - 24 * hour)) }
    : { Starts: start ? momentText(start) : '', Ends: end ? momentText(end) : '' }
  return { ...times, Repeats: text('8232'), Place: text('8208') }
}

const list = (...texts: string[]) => texts.filter(Boolean).join('; ')

/** Within a firm, people are also known by their place in its directory: "/o=Firm/cn=Ann". */
export const addressIn = (...texts: string[]) => texts.find(text => /^[^/].*@/.test(text)) ?? ''

const hour = 3_600_000

/** The day that began then where the author lives: midnight comes up to 13 hours before Greenwich's, or 10 after it. */
const dayOf = (time: number, ahead = 13) => (time ? new Date(time + ahead * hour).toISOString().slice(0, 10) : '')
