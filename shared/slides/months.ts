/** Those in which people most often write dates in words. */
export const languages = 'en de fr es it pt nl pl sv da nb fi cs tr ru hu'.split(' ')

const known = new Map<string, (string | undefined)[]>()

/** In small letters. With a day, as some languages have another form of them then. */
export function monthsOf(language: string): (string | undefined)[] {
  const months = known.get(language) ?? readMonths(language)
  known.set(language, months)
  return months
}

function readMonths(language: string) {
  const format = new Intl.DateTimeFormat(language, { month: 'long', day: 'numeric' })
  return Array.from({ length: 12 }, (_, month) =>
    format
      .formatToParts(new Date(2000, month, 1))
      .find(({ type }) => type === 'month')
      ?.value.toLowerCase(),
  )
}

/** The first word that may be a month. */
export const monthWordIn = (date: string) => /\p{L}{3,}/u.exec(date.toLowerCase().replace(/\b(de|den)\b/g, ''))?.[0]

/** Also one that is written shorter: "15 sept." */
export function namesMonth(text: string): boolean {
  const word = monthWordIn(text)
  return !!word && languages.some(language => monthsOf(language).some(month => month?.startsWith(word)))
}
