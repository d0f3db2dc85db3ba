/** Those in which people most often write dates in words. */
const languages = ['en', 'de', 'fr', 'es', 'it', 'pt', 'nl', 'pl', 'sv', 'da', 'nb', 'fi', 'cs', 'tr', 'ru']

/** A date in the figures of a sample such as "14.04.2026"; none where one of the two can't be told for sure. */
export function dateLike(sample: string, date: string): string | undefined {
  const [, one = '', between = '', two = ''] = /^(\d{1,2})([./-])(\d{1,2})\2\d{4}$/.exec(sample.trim()) ?? []
  const isDayFirst = between === '.' || Number(one) > 12
  const [day, year] = [/(?<!\d)\d{1,2}(?!\d)/.exec(date)?.[0], /\d{4}/.exec(date)?.[0]]
  const month = monthIn(date)
  if (!between || (!isDayFirst && Number(two) <= 12) || !day || !year || !month) return undefined
  const figures = [day, String(month)].map(figure => figure.padStart(2, '0'))
  return [...(isDayFirst ? figures : figures.toReversed()), year].join(between)
}

/** From 1. */
function monthIn(date: string): number | undefined {
  const word = /\p{L}{3,}/u.exec(date.toLowerCase().replace(/\b(de|den)\b/g, ''))?.[0]
  const months = Array.from({ length: 12 }, (_, i) => i + 1)
  const isNamed = (month: number) =>
    languages.some(language => {
      // With a day, as some languages have another form of it then.
      const parts = new Intl.DateTimeFormat(language, { month: 'long', day: 'numeric' }).formatToParts(
        new Date(2000, month - 1, 1),
      )
      return parts.find(({ type }) => type === 'month')?.value.toLowerCase() === word
    })
  return word ? months.find(isNamed) : undefined
}
