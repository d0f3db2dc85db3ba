/** "20/12/2026", "20.12.2026", "12-20-2026", with a time behind it or not. */
const byCountry = /^(\d{1,2})([/.-])(\d{1,2})\2(\d{4})((?: \d{1,2}:\d\d)?)$/
const byYear = /^(\d{4})(年|년 ?|\. ?)(\d{1,2})(月|월 ?|\. ?)(\d{1,2})(日|일|\.|)$/

interface WrittenDate {
  /** As `cellOf` knows it. */
  iso: string
  /** Shows it as it was written. */
  format: string
}

type DateReader = (text: string) => WrittenDate | undefined

/**
 * Reads the dates of a column that are written in the way of some country, or each in that of its own. Where some could
 * also be meant in another way, as 3/4/2026 could, `isDoubtful`, and these are not read. `format`: of the real dates there.
 */
export function datesIn(texts: readonly string[], format = ''): { read: DateReader; isDoubtful: boolean } {
  const dates = [...texts.filter(text => byCountry.test(text)), ...dateLike(format)]
  const ways = [true, false].filter(isDayFirst => dates.every(text => read(text, isDayFirst)))
  const readAlone = (text: string) => {
    const [one, other] = (ways.length > 0 ? ways : [true, false]).flatMap(isDayFirst => read(text, isDayFirst) ?? [])
    return other ? undefined : one
  }
  return {
    read: text => readYear(text) ?? readAlone(text),
    isDoubtful: dates.some(text => !readAlone(text) && (read(text, true) ?? read(text, false))),
  }
}

/** A date that can only be meant as the format has it: 3/4/2026 is in March or April, as the others in its column are. */
function dateLike(format: string): string[] {
  const [, first] = /^([dm])[dm]*[/.-][dm]/.exec(format.replace(/\[[^\]]*\]|\\/g, '')) ?? []
  return first ? [first === 'm' ? '12/31/2026' : '31/12/2026'] : []
}

function read(text: string, isDayFirst: boolean): WrittenDate | undefined {
  const [, first = '', sign = '', second = '', year = '', time = ''] = byCountry.exec(text) ?? []
  if (sign === '.' && !isDayFirst) return
  const [day, month] = isDayFirst ? [first, second] : [second, first]
  const [d, m] = first.length + second.length === 4 ? ['dd', 'mm'] : ['d', 'm']
  const format = `${isDayFirst ? d + sign + m : m + sign + d}${sign}yyyy${time && (/:.*:/.test(time) ? ' hh:mm:ss' : ' hh:mm')}`
  return dateOf(year, month, day, time, format)
}

function readYear(text: string): WrittenDate | undefined {
  const [, year = '', sign, month = '', next, day = '', end] = byYear.exec(text) ?? []
  return dateOf(
    year,
    month,
    day,
    '',
    sign === '.' && !end ? 'yyyy.mm.dd' : `yyyy"${sign}"m"${next}"d${end && `"${end}"`}`,
  )
}

function dateOf(year: string, month: string, day: string, time: string, format: string): WrittenDate | undefined {
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)))
  const isThere = Number(year) > 1900 && date.getUTCMonth() === Number(month) - 1 && Number(day) > 0
  return isThere ? { iso: `${year}-${month}-${day}${time}`, format } : undefined
}
