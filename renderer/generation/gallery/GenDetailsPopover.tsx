/*
 * Lists what is known of one generation: the prompt, the rows of detailRows and the task ids of
 * its jobs. `now` is passed on to detailRows, which counts with it while a job still runs. The
 * copy button takes the raw prompt, so the placeholder that promptOf shows for an empty one isn't
 * copied.
 */
import { Fragment } from 'react'
import type { GenPart } from '../../../shared/chat/generation'
import { translate } from '../../../shared/texts/translate'
import { TaskIdChip } from '../../content/TaskIdChip'
import { CopyButton } from '../../content/texts/CopyButton'
import { detailRows, promptOf } from './gallery-texts'

/** All that is known of a generation. */
export function GenDetailsPopover({ part, now }: { part: GenPart; now: number }) {
  // Task ids carry the number of their slot: if the first of two jobs has no id, the second still
  // reads #2.
  return (
    <section className="gen-details" role="dialog" aria-label={translate('详细信息')}>
      <div className="gen-details-head">
        <b>{translate('提示词')}</b>
        <CopyButton text={() => part.prompt} tip={translate('复制提示词')} />
      </div>
      <p>{promptOf(part)}</p>
      <dl>
        {detailRows(part, now).map(([label, value]) => (
          <Fragment key={label}>
            <dt>{label}</dt>
            <dd className="num">{value}</dd>
          </Fragment>
        ))}
      </dl>
      {part.jobs.map(
        ({ taskId }, i) =>
          taskId && (
            <div key={i} className="gen-details-task num">
              {part.jobs.length > 1 && `#${i + 1}`}
              <TaskIdChip id={taskId} />
            </div>
          ),
      )}
    </section>
  )
}
