import type { ReactNode } from 'react'
import { formatInteger } from '../../shared/basics/format'
import { classNames } from '../kit/class-names'
import { CountUp } from '../kit/motion/CountUp'
import './StatCell.css'

interface StatCellProps {
  label: string
  value: number
  format?(value: number): string
  /** The value in full, where `format` shortens it. Default: as a whole number. */
  exact?: string
  /** A line below, and its tooltip. */
  sub?: string
  tip?: string
  big?: boolean
}

/** One figure on a card of its own. */
export function StatCell({ label, value, format, exact = formatInteger(value), sub, tip, big = false }: StatCellProps) {
  return (
    <div className={classNames('stat-cell', big && 'big')}>
      <span>{label}</span>
      <b data-tip={exact}>
        <CountUp value={value} format={format} duration={700} />
      </b>
      {sub && <small data-tip={tip}>{sub}</small>}
    </div>
  )
}

/** Four of them in a row, the big one first. */
export function StatCells({ children }: { children: ReactNode }) {
  return <div className="stat-cells">{children}</div>
}
