import type { StudioProgress } from '../../../shared/tool-cards'
import { ProgressBar } from '../../kit/ProgressBar'
import './results.css'

/** How far a long piece of work is: a bar that fills where its steps are counted, and glides where they are not. */
export function ToolProgress({ stage, done, total }: StudioProgress) {
  const counted = total > 1
  return (
    <div className="tool-progress">
      <span className="ell">{stage}</span>
      <ProgressBar done={counted ? Math.max(0, Math.min(1, done / total)) : undefined} />
      {counted && (
        <small className="num">
          {Math.min(done, total)}/{total}
        </small>
      )}
    </div>
  )
}

/** "43%"; nothing where the steps are not counted. */
export function progressPercent({ done, total }: Pick<StudioProgress, 'done' | 'total'>): string {
  return total > 1 ? `${Math.round((Math.min(done, total) / total) * 100)}%` : ''
}
