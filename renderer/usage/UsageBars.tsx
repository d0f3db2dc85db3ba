/*
 * Draws one bar for each span of time, scaled to the largest one, and splits it into input and
 * output. The same sentence serves as the tip and as the label for screen readers.
 */
import { formatCompact } from '../../shared/basics/format'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { totalTokens } from '../state'
import { isLabelled, type UsageBar } from './ranges'
import './UsageBars.css'

/** Tokens over time: what went in below, what came out above. */
export function UsageBars({ bars }: { bars: UsageBar[] }) {
  // At least 1, so that a range without any use does not lead to a division by zero.
  const top = Math.max(1, ...bars.map(({ totals }) => totalTokens(totals)))
  return (
    <figure className="usage-chart">
      <div className="usage-bars">
        {bars.map((bar, i) => (
          <Bar key={bar.key} bar={bar} top={top} index={i} labelled={isLabelled(i, bars.length)} />
        ))}
      </div>
      <figcaption>
        <i className="in" />
        {translate('输入')}
        <i className="out" />
        {translate('输出')}
      </figcaption>
    </figure>
  )
}

interface BarProps {
  bar: UsageBar
  top: number
  index: number
  labelled: boolean
}

function Bar({ bar: { label, totals }, top, index, labelled }: BarProps) {
  // A span may have no totals at all, so they are checked again below before their parts are read.
  const total = totalTokens(totals)
  const tip =
    totals && total > 0
      ? translate(
          '{0} · 输入 {1} · 输出 {2} · {3} 次',
          label,
          formatCompact(totals.input),
          formatCompact(totals.output),
          totals.requests,
        )
      : translate('{0} · 没有调用', label)
  // A used span gets at least 2% of the height: 5 tokens beside a top of 1000 would be 0.5% and
  // hard to see. Within the bar, 300 in and 100 out share the height as three to one.
  return (
    <div className="usage-bar" role="img" aria-label={tip} data-tip={tip} style={{ '--i': index }}>
      <div>
        {totals && total > 0 && (
          <span style={{ height: `${Math.max(2, (total / top) * 100)}%` }}>
            <i className="out" style={{ flexGrow: totals.output }} />
            <i className="in" style={{ flexGrow: totals.input }} />
          </span>
        )}
      </div>
      <small className={classNames(!labelled && 'hidden')}>{label}</small>
    </div>
  )
}
