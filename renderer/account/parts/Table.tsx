import type { ReactNode } from 'react'
import { classNames } from '../../kit/class-names'
import './Table.css'

interface TableProps {
  /** An empty one stands above buttons. */
  heads?: string[]
  /** The columns whose head stands at the right, as cells of the class "figure" do. */
  figures?: number[]
  className?: string
  /** The rows; "dim" ones no longer count. */
  children: ReactNode
}

export function Table({ heads, figures = [], className, children }: TableProps) {
  return (
    <table className={classNames('account-table', className)}>
      {heads && (
        <thead>
          <tr>
            {heads.map((head, column) =>
              head ? (
                <th key={head} className={classNames(figures.includes(column) && 'figure')}>
                  {head}
                </th>
              ) : (
                <td key={column} />
              ),
            )}
          </tr>
        </thead>
      )}
      <tbody>{children}</tbody>
    </table>
  )
}
