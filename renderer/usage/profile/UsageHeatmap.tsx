/*
 * Draws about a year of daily values as a grid of weeks, with months above, weekdays beside it and
 * a legend of the levels below. heatmapWeeks decides which days appear and how strong each one is;
 * here they become cells with a class and a tip. Days still to come get their own class and no
 * tip.
 */
import { dayKeyLabel, formatCompact } from '../../../shared/basics/format'
import { localeTag, translate, translateParts } from '../../../shared/texts/translate'
import { type HeatmapDay, heatmapWeeks } from './heatmap'
import './UsageHeatmap.css'

interface UsageHeatmapProps {
  /** The values by day: "2025-03-09". */
  values: Record<string, number>
  measure: 'tokens' | 'messages'
}

/** A year of use, day by day. */
export function UsageHeatmap({ values, measure }: UsageHeatmapProps) {
  // The month row needs the weeks nested, to read the Monday of each; the cells take them
  // flattened, oldest day first.
  const weeks = heatmapWeeks(values)
  return (
    <div className="heatmap">
      <div className="heatmap-months">
        {weeks.map(([monday]) => (
          <span key={monday?.key}>{monday && monthStartingIn(monday)}</span>
        ))}
      </div>
      <div className="heatmap-weekdays">
        {['一', '', '三', '', '五', '', ''].map((name, i) => (
          <span key={i}>{name && translate(name)}</span>
        ))}
      </div>
      <div className="heatmap-cells">
        {weeks.flat().map(day => (
          <i
            key={day.key}
            className={day.future ? 'future' : `level-${day.level}`}
            data-tip={day.future ? undefined : tipOf(day, measure)}
          />
        ))}
      </div>
      <p>
        {translateParts(
          '少{0}多',
          <span key="levels">
            {[0, 1, 2, 3, 4].map(level => (
              <i key={level} className={`level-${level}`} />
            ))}
          </span>,
        )}
      </p>
    </div>
  )
}

/**
 * A month is named above the week whose Monday falls on its 1st to 7th, which happens once a
 * month: 4 March 2024 gives the name, 11 March an empty text.
 */
function monthStartingIn({ key }: HeatmapDay): string {
  // With a time but no zone the text is read as local time. A bare date would be read as UTC and
  // fall on the day before in zones west of it.
  const monday = new Date(`${key}T12:00`)
  return monday.getDate() <= 7 ? monday.toLocaleDateString(localeTag(), { month: 'short' }) : ''
}

function tipOf({ key, value }: HeatmapDay, measure: UsageHeatmapProps['measure']): string {
  const used = measure === 'tokens' ? `${formatCompact(value)} tokens` : `${value} ${translate('条消息')}`
  return `${dayKeyLabel(key)} · ${value === 0 ? translate('没有使用') : used}`
}
