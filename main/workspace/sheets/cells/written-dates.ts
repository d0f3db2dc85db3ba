/** "20/12/2026", "20.12.2026", "12-20-2026", with a time behind it or not. */
const byCountry = /^(\d{1,2})([/.-])(\d{1,2})\2(\d{4})((?: \d{1,2}:\d\d)?)$/
const byYear = /^(\d{4})(年|\.)(\d{1,2})(月|\.)(\d{1,2})(日?)$/

interface WrittenDate {
  /** As `cellOf` knows it. */
  iso: string
  /** Shows it as it was written. */
  format: string
}

type DateReader = (text: string) => WrittenDate | undefined

/**
 * Reads the dates of a column that are written in the way of some country. Where all of them could also be meant in
 * another way, as 3/4/2026 could, `isDoubtful`, and none is read.
 */
export function datesIn(texts: readonly string[]): { read: DateReader; isDoubtful: boolean } {
  const dates = texts.filter(text => byCountry.test(text))
  const fits = (isDayFirst: boolean) => dates.length > 0 && dates.every(text => read(text, isDayFirst))
  const [isDayFirst, isMonthFirst] = [fits(true), fits(false) && !dates.some(text => text.includes('.'))]
  const isKnown = isDayFirst !== isMonthFirst
  return {
    read: text => readYear(text) ?? (isKnown ? read(text, isDayFirst) : undefined),
    isDoubtful: isDayFirst && isMonthFirst,
  }
}

function read(text: string, isDayFirst: boolean): WrittenDate | undefined {
  const [, first = '', sign = '', second = '', year = '', time = ''] = byCountry.exec(text) ?? []
  const [day, month] = isDayFirst ? [first, second] : [second, first]
  const [d, m] = first.length + second.length === 4 ? ['dd', 'mm'] : ['d', 'm']
  const format = `${isDayFirst ? d + sign + m : m + sign + d}${sign}yyyy${time && ' hh:mm'}`
  return dateOf(year, month, day, time, format)
}

function readYear(text: string): WrittenDate | undefined {
  const [, year = '', sign, month = '', , day = '', end] = byYear.exec(text) ?? []
  return dateOf(year, month, day, '', sign === '年' && end ? 'yyyy"年"m"月"d"日"' : 'yyyy.mm.dd')
}

function dateOf(year: string, month: string, day: string, time: string, format: string): WrittenDate | undefined {
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)))
  const isThere = Number(year) > 1900 && date.getUTCMonth() === Number(month) - 1 && Number(day) > 0
  return isThere ? { iso: `${year}-${month}-${day}${time}`, format } : undefined
}
