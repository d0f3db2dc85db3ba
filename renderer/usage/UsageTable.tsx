/*
 * Draws a table of token use, one line per row passed in and in the same order. The first row sets
 * the scale: its token sum divides that of each row, and the result reaches the stylesheet as the
 * property that sizes the share bar. Cached and reasoning tokens show only as tips on the input
 * and output cells, and only when they aren't zero.
 */
import type { ReactNode } from 'react'
import { formatCompact, formatInteger } from '../../shared/basics/format'
import type { UsageTotals } from '../../shared/chat/usage'
import { translate } from '../../shared/texts/translate'
import { totalTokens } from '../state'
import './UsageTable.css'

interface UsageRowData {
  key: string
  name: string
  /** A small second line. */
  detail: string
  totals: UsageTotals
  /** What stands in place of the plain sum. */
  total?: ReactNode
}

interface UsageTableProps {
  title: string
  rows: UsageRowData[]
}

/** Who or what used how much, the largest first, each with its share of the largest. */
export function UsageTable({ title, rows }: UsageTableProps) {
  // Nothing is sorted here, so the caller must pass the largest row first, or shares rise above 1.
  // Sums of 400 and 100 give shares of 1 and 0.25; the floor of 1 avoids a division by zero when
  // the first row has no tokens.
  const top = Math.max(1, totalTokens(rows[0]?.totals))
  return (
    <table className="usage-table">
      <thead>
        <tr>
          {[title, '请求', '输入', '输出', '合计'].map(name => (
            <th key={name}>{translate(name)}</th>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map(({ key, name, detail, totals, total }) => (
          <tr key={key}>
            <td>
              <b className="ell">{name}</b>
              <small className="ell">{detail}</small>
              <i className="usage-share" style={{ '--share': totalTokens(totals) / top }} />
            </td>
            <td>{formatInteger(totals.requests)}</td>
            <td data-tip={totals.cached ? translate('缓存命中 {0}', formatInteger(totals.cached)) : undefined}>
              {formatCompact(totals.input)}
            </td>
            <td data-tip={totals.reasoning ? translate('推理 {0}', formatInteger(totals.reasoning)) : undefined}>
              {formatCompact(totals.output)}
            </td>
            <td>{total ?? <b>{formatCompact(totalTokens(totals))}</b>}</td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}
