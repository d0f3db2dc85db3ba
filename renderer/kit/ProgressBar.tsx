/** How far something is, from 0 to 1; without that it moves to and fro. Words beside it have to say the same. */
export function ProgressBar({ done }: { done: number | undefined }) {
  return (
    <div className={done === undefined ? 'progress busy' : 'progress'}>
      <i style={{ '--done': done }} />
    </div>
  )
}
