import { classNames } from './class-names'

/** How far something is, from 0 to 1; without that it moves to and fro. Words beside it have to say the same. */
export function ProgressBar({ done, className }: { done: number | undefined; className?: string }) {
  return (
    <div className={classNames('progress', done === undefined && 'busy', className)}>
      <i style={{ '--done': done }} />
    </div>
  )
}
