/*
 * Draws an install job as a list of nine steps, with live figures below while it runs or a callout
 * with the caller's buttons once it has ended in an error. Stage and step number are first folded
 * into one index, and the look of each step follows from comparing its place with that index. The
 * download rate is measured once and shared by the amount beside the current step and the time
 * left below.
 */
import type { ReactNode } from 'react'
import type { KilnorInstallJob } from '../../../../shared/models/kilnor'
import { translate } from '../../../../shared/texts/translate'
import { useClock } from '../../../content/texts/clock'
import { joinFacts } from '../../../content/texts/join-facts'
import { CheckIcon, ErrorIcon } from '../../../kit/icons'
import { ProgressBar } from '../../../kit/ProgressBar'
import { Callout } from './Callout'
import { downloadSourcesText, formatEta, formatGB, formatRate } from './texts'
import { useDownloadRate } from './use-download-rate'

/** Two of ours, then the seven of the engine's own setup. */
const kilnorInstallSteps = [
  '下载 Kilnor',
  '准备 Python 环境',
  '检查电脑',
  '确认选择',
  '安装 Python 组件',
  '下载 Kilnor 引擎',
  '下载模型',
  '整理模型',
  '写启动设置',
]

/**
 * Setup steps 1 to 7 land on places 2 to 8 of the list. A missing step counts as 1, and a step of
 * 9 is held at 7 and so marks the last place, 8. `done` gives 9, one past the end, which makes all
 * steps count as done.
 */
function installStepIndex({ stage, step = 1 }: KilnorInstallJob): number {
  return { fetch: 0, python: 1, setup: 1 + Math.min(7, Math.max(1, step)), done: 9 }[stage]
}

const marks = {
  done: <CheckIcon weight="bold" />,
  running: <span className="spin" />,
  halted: <ErrorIcon weight="fill" />,
  ahead: <i />,
}

/** `children` are the buttons for a job that has ended before it was done. */
export function KilnorInstallProgress({ job, children }: { job: KilnorInstallJob; children: ReactNode }) {
  const { running, received = 0, total, error, hint, stopped } = job
  // The hook gets the raw count and not the default 0, so that a job without a count differs from
  // one that has received nothing yet.
  const rate = useDownloadRate(running ? job.received : undefined, total)
  const current = installStepIndex(job)
  const stateOf = (index: number) =>
    index < current ? 'done' : index > current ? 'ahead' : running ? 'running' : 'halted'
  // Without a total there is nothing to compare with, and the empty text keeps the amount off the
  // step.
  const amount = total
    ? joinFacts(`${formatGB(received)} / ${formatGB(total)}`, rate !== undefined && formatRate(rate))
    : ''
  return (
    <>
      <ol className="kilnor-steps">
        {kilnorInstallSteps.map((name, index) => (
          <li key={name} className={stateOf(index)} aria-current={index === current ? 'step' : undefined}>
            <span className="kilnor-mark">{marks[stateOf(index)]}</span>
            {translate(name)}
            {stateOf(index) === 'running' && amount && <small className="num">{amount}</small>}
          </li>
        ))}
      </ol>
      {running && <Activity job={job} rate={rate} />}
      {!running && error && (
        <Callout kind={stopped ? 'calm' : 'error'} text={error} hint={hint}>
          {children}
        </Callout>
      )}
    </>
  )
}

function Activity({ job, rate }: { job: KilnorInstallJob; rate: number | undefined }) {
  const { startedAt, received = 0, total, line, via = [] } = job
  // Whole minutes only: 150 seconds give 2, and below one minute the fact is left out.
  const minutes = Math.floor((useClock(true) - startedAt) / 60_000)
  // The time left needs a rate above zero, which also rules out a division by zero. With 6 GB left
  // at 20 MB a second it is 300 seconds, passed on as 300,000 milliseconds.
  const times = joinFacts(
    minutes >= 1 && translate('已经 {0} 分钟', minutes),
    rate && total ? translate('这个文件还要{0}', formatEta(((total - received) / rate) * 1000)) : undefined,
  )
  return (
    <div className="kilnor-activity">
      <ProgressBar done={total ? Math.min(1, received / total) : undefined} />
      <code className="ell" data-tip={line || undefined}>
        {line}
      </code>
      {via.length > 0 && <p className="s-hint">{downloadSourcesText(via)}</p>}
      <p className="s-hint">
        {times && translate('{0}。', times)}
        {translate('模型有七八十 GB，要下一阵子。可以关掉设置去做别的；退出 Tavrin 会停下，下次接着下。')}
      </p>
    </div>
  )
}
