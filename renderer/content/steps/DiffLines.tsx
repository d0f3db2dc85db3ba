import { translate } from '../../../shared/texts/translate'
import type { DiffRow } from '../../../shared/workspace'
import { revealDirectionSigns } from '../texts/direction-signs'
import { beginsAtRight } from '../texts/right-to-left'
import { changedWords } from './changed-words'
import './steps.css'

/** What changed in a file, line by line. */
export function DiffLines({ lines, max = 400 }: { lines: DiffRow[]; max?: number }) {
  const left = linesIn(lines.slice(max))
  const shown = lines.slice(0, max)
  if (left > 0) shown.push({ t: '@', s: translate('…还有 {0} 行', left) })
  const words = changedWords(shown)
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what has the focus
    <div className="diff" tabIndex={0}>
      {shown.map(({ t, s }, i) => {
        const { sign, kind } = rows[t]
        const pieces = words.get(i)?.map(({ text, changed }, at) => {
          const told = revealDirectionSigns(text)
          return changed ? <b key={at}>{told}</b> : told
        })
        return (
          <div key={i} className={kind}>
            <i>{sign}</i>
            <span dir={beginsAtRight(s) ? 'rtl' : undefined}>
              {pieces ?? ((t === '@' ? s.replace(/^…/, '') : revealDirectionSigns(s)) || ' ')}
            </span>
          </div>
        )
      })}
    </div>
  )
}

/** A note at the end tells of how many lines a long change was cut already. */
function linesIn(rows: DiffRow[]): number {
  const last = rows.at(-1)
  return last?.t === '@' ? rows.length - 1 + Number(/\d+/.exec(last.s)) : rows.length
}

const rows: Record<DiffRow['t'], { sign: string; kind?: string }> = {
  ' ': { sign: '' },
  '+': { sign: '+', kind: 'add' },
  '-': { sign: '−', kind: 'del' },
  '@': { sign: '⋯', kind: 'gap' },
}
