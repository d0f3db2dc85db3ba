/*
 * Lays out one generation as a card with a head, a grid of slots and a foot line. A single `now`
 * serves the slots and the details popover, so their times agree. The shape from mediaAspect
 * decides columns and width through galleryLayout, and also stands in for slots whose own size
 * isn't known yet. Slot actions are bound to message, generation and index, and clicks on the
 * media are handled once, on the grid.
 */
import { type MouseEvent, memo, useState } from 'react'
import type { GenPart } from '../../../shared/chat/generation'
import { translate } from '../../../shared/texts/translate'
import { handleMediaClick, pressByKey } from '../../content/media/media-click'
import { useClock } from '../../content/texts/clock'
import { InfoIcon } from '../../kit/icons'
import { Popover } from '../../kit/layers/Popover'
import { setGenJobSize, stopGenJob } from '../../state'
import { GenDetailsPopover } from './GenDetailsPopover'
import { GenJobSlot } from './GenJobSlot'
import { galleryLayout, mediaAspect, sizeOf } from './gallery-layout'
import { footTexts, headChips, isRunning, otherRatio, promptOf } from './gallery-texts'
import './gallery.css'

interface MediaGenCardProps {
  part: GenPart
  /** Absent in a sub-agent's run, whose slots can only be looked at. */
  msgId?: string
  onRetry?(msgId: string, genId: string, index: number): void
}

/** The pictures or videos of one generation, each where it stands. */
export const MediaGenCard = memo(function MediaGenCard({ part, msgId, onRetry }: MediaGenCardProps) {
  const { id, jobs } = part
  const now = useClock(isRunning(jobs))
  const aspect = mediaAspect(part)
  // Three jobs at 9:16 get three columns and 630 pixels; four at 16:9 get two columns and no limit
  // of their own; a single square gets 420.
  const { columns, width } = galleryLayout(aspect, jobs.length)
  const foot = footTexts(part)
  return (
    <div className="gen-card">
      <Head part={part} now={now} />
      <div
        className="gen-grid"
        style={{ gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`, maxWidth: width }}
        onClick={onGridClick}
        onKeyDown={pressByKey}
      >
        {jobs.map((job, index) => {
          const { w, h } = sizeOf(job) ?? aspect
          // Without a msgId this is false, and spreading false adds no props, so the slots get no
          // buttons. onSize is handed over only while the job has no size, so a known one isn't
          // stored again.
          const actions = msgId !== undefined && {
            onRetry: onRetry && (() => onRetry(msgId, id, index)),
            onSize: sizeOf(job) ? undefined : (...size: [number, number]) => setGenJobSize(msgId, id, index, ...size),
            // Once the service has it, it is paid for.
            onStop: part.bg && !job.taskId ? () => void stopGenJob(msgId, id, index) : undefined,
          }
          // The index is the key and also addresses the job in the actions, so jobs must keep
          // their places. A slot thus keeps its state when its job is made again.
          return (
            <GenJobSlot
              key={index}
              job={job}
              index={index}
              image={part.kind === 'image'}
              ratio={h / w}
              alone={jobs.length === 1}
              since={job.since ?? part.startedAt}
              now={now}
              {...actions}
            />
          )
        })}
      </div>
      {foot.length > 0 && <p className="gen-foot num">{foot.join(' · ')}</p>}
    </div>
  )
})

function Head({ part, now }: { part: GenPart; now: number }) {
  // The button is held in state, not in a ref, so that its mounting causes a render that gives the
  // popover its anchor.
  const [button, setButton] = useState<HTMLButtonElement | null>(null)
  const [open, setOpen] = useState(false)
  const other = otherRatio(part)
  return (
    <div className="gen-head">
      <p className="ell" data-tip={part.prompt || undefined}>
        {promptOf(part)}
      </p>
      {headChips(part).map(chip => (
        <span key={chip} className="tag">
          {chip}
        </span>
      ))}
      {other && (
        <span className="tag wait" data-tip={translate('服务商给的画面比例和要的不一样')}>
          {translate('实际 {0}', other)}
        </span>
      )}
      <button ref={setButton} type="button" aria-haspopup="dialog" aria-expanded={open} onClick={() => setOpen(!open)}>
        <InfoIcon />
        {translate('详细信息')}
      </button>
      <Popover anchor={button} open={open} offset={8} onClose={() => setOpen(false)}>
        <GenDetailsPopover part={part} now={now} />
      </Popover>
    </div>
  )
}

function onGridClick(event: MouseEvent): void {
  // The target may be something other than an Element, which handleMediaClick isn't given. The
  // browser's default is suppressed only if the click was taken.
  if (event.target instanceof Element && handleMediaClick(event.target, event)) event.preventDefault()
}
