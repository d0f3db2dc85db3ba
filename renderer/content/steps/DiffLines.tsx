import type { DiffRow } from '../../../shared/workspace'
import './steps.css'

/** What changed in a file, line by line. */
export function DiffLines({ lines, max = 400 }: { lines: DiffRow[]; max?: number }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what has the focus
    <div className="diff" tabIndex={0}>
      {lines.slice(0, max).map(({ t, s }, i) => {
        const { sign, kind } = rows[t]
        return (
          <div key={i} className={kind}>
            <i>{sign}</i>
            <span>{(t === '@' ? s.replace(/^…/, '') : s) || ' '}</span>
          </div>
        )
      })}
    </div>
  )
}

const rows: Record<DiffRow['t'], { sign: string; kind?: string }> = {
  ' ': { sign: '' },
  '+': { sign: '+', kind: 'add' },
  '-': { sign: '−', kind: 'del' },
  '@': { sign: '⋯', kind: 'gap' },
}
