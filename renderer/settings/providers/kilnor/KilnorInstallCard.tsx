/*
 * Decides whether the user sees an install job or the form for a new install. A job that runs, or
 * one that ended in an error and was not an update, is drawn with its progress and, once it has
 * ended, with buttons to go on or to change the choices. Which broken-off job the user has put
 * aside is kept in this component's own state, so nothing is told to the main process and the note
 * is lost on unmount.
 */
import { useState } from 'react'
import type { KilnorInstallJob, KilnorState } from '../../../../shared/models/kilnor'
import { translate } from '../../../../shared/texts/translate'
import { ActionButton } from '../../../content/ActionButton'
import { Button } from '../../../kit/Button'
import { useScrollIntoView } from '../../../kit/use-scroll-into-view'
import { ipcClient } from '../../../state'
import { LocalCardHead } from '../LocalCardHead'
import { reveal, startInstall } from './actions'
import { InstallChoices } from './InstallChoices'
import { KilnorInstallProgress } from './KilnorInstallProgress'
import { quantizationLabel } from './texts'

/** The install under way or broken off, else the choices for a new one. */
export function KilnorInstallCard({ state }: { state: KilnorState }) {
  const { job } = state
  /** The start of the job that the user would rather not go on with. */
  const [setAside, putAside] = useState<number>()
  // The start time serves as the job's identity: with job 1 put aside, a later failure with
  // `startedAt` 2 shows up again. Failed updates are left out because the status card reports
  // them.
  const unfinished = job?.error && !job.update && job.startedAt !== setAside
  // A running job is shown even if it was put aside; a finished one without an error gives way to
  // the choices.
  if (!job || !(job.running || unfinished)) return <InstallChoices state={state} />
  return <JobView job={job} installed={state.installed} onEdit={() => putAside(job.startedAt)} />
}

function JobView({ job, installed, onEdit }: { job: KilnorInstallJob; installed: boolean; onEdit(): void }) {
  const card = useScrollIntoView<HTMLElement>() // the button that starts it stands at the foot of a long card
  return (
    <section ref={card} className="s-card">
      <LocalCardHead title={titleOf(job, installed)}>
        {job.running && <ActionButton action={() => ipcClient.kilnorCancel()}>{translate('停止')}</ActionButton>}
      </LocalCardHead>
      <KilnorInstallProgress job={job}>
        <Button size="sm" variant="primary" onClick={() => startInstall(job.options)}>
          {job.stopped ? translate('继续') : translate('再试一次')}
        </Button>
        <Button size="sm" onClick={onEdit}>
          {translate('改选项')}
        </Button>
        {!job.stopped && (
          <Button size="sm" variant="ghost" onClick={() => reveal('setup-log')}>
            {translate('安装日志')}
          </Button>
        )}
      </KilnorInstallProgress>
    </section>
  )
}

/**
 * The update has to be tested first, since its options would otherwise make it read like the
 * install of a size.
 */
function titleOf({ update, running, stopped, options }: KilnorInstallJob, installed: boolean): string {
  if (update) return translate('正在更新 Kilnor')
  if (!running) return stopped ? translate('安装停下了') : translate('安装没有完成')
  return translate(installed ? '正在换成 {0}' : '正在安装 Kilnor 和 {0}', quantizationLabel(options))
}
