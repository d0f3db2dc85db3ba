import { languages, monthsOf, monthWordIn, namesMonth } from '../../../../shared/slides/months'

/**
 * A date in the figures of a sample such as "14.04.2026"; none where one of the two can't be told for sure, or where its
 * readers might take the month for the day. `language`: of the text around it.
 */
export function dateLike(sample: string, date: string, language = 'en-US'): string | undefined {
  const [, one = '', between = '', two = ''] = /^(\d{1,2})([./-])(\d{1,2})\2\d{4}$/.exec(sample.trim()) ?? []
  const isDayFirst = between === '.' || Number(one) > 12
  const [day, year] = [/(?<!\d)\d{1,2}(?!\d)/.exec(date)?.[0], /\d{4}/.exec(date)?.[0]]
  const month = monthIn(date)
  if (!between || (!isDayFirst && Number(two) <= 12) || !day || !year || !month) return undefined
  if (!isDayFirst && !language.startsWith('en')) return inFigures(date, language, '2-digit')
  // "9 February" was written for people who read 02/09 as the second of September.
  const isMisread = between !== '.' && language.startsWith('en') && /^\d/.test(date.trim()) !== isDayFirst
  if (isMisread && Number(day) <= 12) return undefined
  const figures = [day, String(month)].map(figure => figure.padStart(2, '0'))
  return [...(isDayFirst ? figures : figures.toReversed()), year].join(between)
}

const whole =
  /\d{4}年\d{1,2}月\d{1,2}日|(?<!\d)\d{4}\. \p{L}{3,} \d{1,2}\.?(?!\d)|(?<!\d)(\d{1,2}([./-])\d{1,2}\2\d{4}|\d{4}([./-])\d{1,2}\3\d{1,2})(?!\d)|(?<!\d)\d{1,2}\.? (?:de )?\p{L}{3,}\.? (?:de )?\d{4}(?!\d)|\p{L}{3,} \d{1,2}, \d{4}(?!\d)/gu

/** The first date in a text, with its day, month and year, as it is written there, but for spaces that don't break. */
export function dateIn(text: string): string | undefined {
  return (text.replace(/\s/g, ' ').match(whole) ?? []).find(date => !/\p{L}{3}/u.test(date) || monthIn(date))
}

/**
 * A day as the sample has another one: in figures, or in words, which are in the language of the text around it where
 * that is known, and else in the sample's.
 */
export function dayLike(sample: string, day: Date, around?: string): string | undefined {
  const inWords = (language: string, date: Date) =>
    new Intl.DateTimeFormat(language, { dateStyle: 'long' }).format(date)
  const month = Number(/年(\d{1,2})月/.exec(sample)?.[1]) || monthIn(sample)
  const [year, date] = [/\d{4}/.exec(sample), /(?<!\d)\d{1,2}(?!\d|月)/.exec(sample)].map(Number)
  const own = month && year ? new Date(year, month - 1, date) : undefined
  const language = own && [...languages, 'en-GB', 'zh'].find(one => inWords(one, own) === sample.trim())
  if (language) return inWords(!around || around.startsWith(language.slice(0, 2)) ? language : dayFirst(around), day)
  // An English deck goes by the sample alone.
  const isDayFirst = Number(/^\d+/.exec(sample.trim())) > 12
  return dateLike(sample, inWords(isDayFirst ? 'en-GB' : 'en', day), around)
}

/** As English is written in the countries whose own languages have the day first, too. */
const dayFirst = (language: string) => (language === 'en-US' ? 'en-GB' : language)

/** As short as figures make it. `language`: of the text around it. */
export function inFigures(
  date: string,
  language: string,
  digits: 'numeric' | '2-digit' = 'numeric',
): string | undefined {
  const [day, year, month] = [/(?<!\d)\d{1,2}(?!\d)/.exec(date)?.[0], /\d{4}/.exec(date)?.[0], monthIn(date)]
  if (!day || !year || !month) return undefined
  const isBritish = language === 'en-US' && /^\d/.test(date)
  const format = new Intl.DateTimeFormat(isBritish ? 'en-GB' : language, {
    day: digits,
    month: digits,
    year: 'numeric',
  })
  return format.format(new Date(Number(year), month - 1, Number(day)))
}

/** A day, a month or a time, as people write them over what happens then: "15 sept.", "10月1日", "03.30". */
export const isDay = (text: string) =>
  /\d月|^\d{1,2}[.:h]\d{2}$|^\d{1,2}[./]\d{1,2}\.?$/.test(text) || (/\d/.test(text) && namesMonth(text))

/** From 1. */
function monthIn(date: string): number | undefined {
  const word = monthWordIn(date)
  const at = Math.max(...languages.map(language => (word ? monthsOf(language).indexOf(word) : -1)))
  return at < 0 ? undefined : at + 1
}
