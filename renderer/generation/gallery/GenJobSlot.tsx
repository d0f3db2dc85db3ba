/*
 * Shows one slot of a generation as progress, as the finished medium or as a failure, going by
 * job.status and by what MadeMedium reports of the file. A job that ends while the slot is mounted
 * keeps its veil until the medium is ready. Whatever neither runs nor has a usable address falls
 * to Failure. Progress draws the badge, the elapsed time and the stop button; Badge gets its stage
 * from runningStage and lets the percentage glide.
 */
import { type CSSProperties, useState } from 'react'
import type { GenJob } from '../../../shared/chat/generation'
import { translate } from '../../../shared/texts/translate'
import { TaskIdChip } from '../../content/TaskIdChip'
import { formatDuration } from '../../content/texts/time-labels'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { IconButton } from '../../kit/IconButton'
import { DownloadIcon, ErrorIcon, RetryIcon, StopIcon } from '../../kit/icons'
import { useLinger } from '../../kit/motion/use-linger'
import { ProgressBar } from '../../kit/ProgressBar'
import { runningStage } from './gallery-texts'
import { MadeMedium } from './MadeMedium'
import { useEasedNumber } from './use-eased-number'

interface GenJobSlotProps {
  job: GenJob
  index: number
  image: boolean
  /** Height by width. */
  ratio: number
  alone: boolean
  since: number
  now: number
  onRetry?(): void
  onSize?(w: number, h: number): void
  onStop?(): void
}

/** One picture or video: in the making, made, or not. */
export function GenJobSlot(props: GenJobSlotProps) {
  const { job, index, image, ratio, alone, onSize } = props
  const running = job.status === 'running'
  // This state and the next hold an address, not a flag, so a new result in the same slot counts
  // as neither ready nor gone without any reset.
  const [readySrc, setReadySrc] = useState<string>()
  const [goneSrc, setGoneSrc] = useState<string>()
  const isGone = job.status === 'done' && job.src !== undefined && job.src === goneSrc
  const src = job.status === 'done' && !isGone ? job.src : undefined
  const [seenRunning, setSeenRunning] = useState(running)
  // Set during render, which React allows under such a condition: it holds only once, so there is
  // no loop. A job that was already done on mounting leaves this false and gets no veil.
  if (running && !seenRunning) setSeenRunning(true)
  // What was made before the user's eyes stays veiled until it can be shown.
  const veiled = running || (seenRunning && src !== undefined && readySrc !== src)
  // The veil has to outlast `veiled`, as the class 'lifting' is set only in that span.
  const hasVeil = useLinger(veiled, 1500)
  // This covers more than errors: a stopped job, a done job without an address and one whose file
  // is gone all end here.
  const failed = !running && !src
  // CSS wants width by height, while `ratio` is height by width, hence the inversion: 9/16 becomes
  // about 1.78.
  return (
    <div
      className={classNames('gen-slot', failed && 'failed', job.stopped && 'stopped', alone && 'alone')}
      style={{ aspectRatio: 1 / ratio, '--i': index } as CSSProperties}
    >
      {src && (
        <MadeMedium
          key={src}
          src={src}
          label={image ? translate('图片') : translate('视频')}
          onReady={() => setReadySrc(src)}
          onSize={onSize}
          onGone={() => setGoneSrc(src)}
        />
      )}
      {failed && <Failure {...props} gone={isGone} />}
      {hasVeil && <div className={classNames('gen-veil', !veiled && 'lifting')} />}
      {running && <Progress {...props} />}
    </div>
  )
}

function Failure({ job, image, gone, onRetry }: GenJobSlotProps & { gone: boolean }) {
  const { stopped, error, taskId, unfetched } = job
  // For an unfetched result the button offers to fetch it instead of making it again, though both
  // call the same onRetry. A missing file takes precedence over 'stopped' in the heading, and that
  // over this text.
  const notMade = unfetched ? translate('还没取回来') : image ? translate('这张没画成') : translate('这个没做成')
  return (
    <>
      {stopped ? <StopIcon weight="fill" /> : <ErrorIcon />}
      <b>{gone ? translate('文件已不在了') : stopped ? translate('已停止') : notMade}</b>
      {!stopped && error && <p data-tip={error}>{error}</p>}
      {(taskId || onRetry) && (
        <div className="gen-acts">
          {taskId && <TaskIdChip id={taskId} />}
          {onRetry && (
            <Button size="sm" onClick={onRetry}>
              {unfetched ? <DownloadIcon /> : <RetryIcon />}
              {unfetched ? translate('取回') : translate('重新生成')}
            </Button>
          )}
        </div>
      )}
    </>
  )
}

function Progress({ job, since, now, onStop }: GenJobSlotProps) {
  const { pct = 0 } = job
  // The elapsed time can't go below zero, even if `since` is later than `now`. The bar appears
  // only above 0 and ends at full: a pct of 120 gives 1.
  return (
    <div className="gen-progress">
      <Badge job={job} />
      {onStop && (
        <IconButton
          size="sm"
          tip={translate('停止等待：服务商那边可能仍会做完，并照常计费')}
          aria-label={translate('停止等待')}
          onClick={onStop}
        >
          <StopIcon weight="fill" />
        </IconButton>
      )}
      <time className="num">{formatDuration(Math.max(0, now - since))}</time>
      {pct > 0 && <ProgressBar done={Math.min(1, pct / 100)} />}
    </div>
  )
}

/** The number stands by itself, so that nothing else is drawn again while it glides. */
function Badge({ job }: { job: GenJob }) {
  const { stage, percent } = runningStage(job)
  // Only the percentage of 'making' glides; in other stages the hook gets undefined and drops its
  // number at once.
  const eased = useEasedNumber(stage === 'making' ? percent : undefined)
  const texts = {
    queued: translate('排队中'),
    making: eased ? translate('{0}%造梦中', eased) : translate('造梦中'),
    downloading: percent === undefined ? translate('即将完成') : translate('即将完成 · {0}%', percent),
    signedOut: translate('登录后取回'),
    full: translate('磁盘满了'),
  }
  // The job's own label becomes the tooltip only where it says something other than the badge.
  return (
    <span className={classNames('gen-badge num', stage)} data-tip={job.label === texts[stage] ? undefined : job.label}>
      {texts[stage]}
    </span>
  )
}
