import type { DiffRow } from '../../../shared/workspace'
import './steps.css'

/** What changed in a file, line by line. */
export function DiffLines({ lines, max = 400 }: { lines: DiffRow[]; max?: number }) {
  return (
    <div className="diff">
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
