/*
 * Draws one bar for each day, scaled against the highest day, with a tip that gives the date and
 * the formatted value. The caller supplies the days in order and the way to write a value.
 */
import { monthLabel } from '../../../shared/basics/format'
import { translate } from '../../../shared/texts/translate'
import './DayBars.css'

interface DayBarsProps {
  title: string
  /** Today comes last. */
  days: { date: string; value: number }[]
  format(value: number): string
}

/** The least height of a bar, in percent: a day on which anything happened can be told from an empty one. */
const lowestBar = 3

export function DayBars({ title, days, format }: DayBarsProps) {
  // The 1 keeps the divisor above zero when there are no days or all are 0. With 0, 5 and 200 the
  // top is 200: the first day gets no bar, the second is raised from 2.5 to 3 percent, the third
  // fills 100.
  const top = Math.max(1, ...days.map(({ value }) => value))
  return (
    <figure className="s-card day-bars">
      <figcaption>{title}</figcaption>
      <div>
        {days.map(({ date, value }, index) => {
          // Relies on dates written as year-month-day with hyphens; the year is skipped.
          const [, month = '', day = ''] = date.split('-')
          const tip = `${translate('{0} 月 {1} 日', monthLabel(Number(month)), Number(day))} · ${format(value)}`
          // Only the last bar, the first and the eighth carry a label. Over 14 days the two dates
          // are a week apart.
          const label =
            index === days.length - 1 ? translate('今天') : (index === 0 || index === 7) && `${month}/${day}`
          return (
            <div key={date} className="day-bar" role="img" aria-label={tip} data-tip={tip} style={{ '--i': index }}>
              {value > 0 && <i style={{ height: `${Math.max(lowestBar, (value / top) * 100)}%` }} />}
              {label && <small>{label}</small>}
            </div>
          )
        })}
      </div>
    </figure>
  )
}
