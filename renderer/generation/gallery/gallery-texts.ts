/*
 * Turns the data of a generation into the texts of its card: prompt, chips, foot, detail rows and
 * the stage of a running job. Nothing is kept between calls, and the time comes in as `now`. The
 * real shape and size come from madeSize, so they are missing until a finished job has its size.
 * While a job runs, the foot stays empty and the details keep counting the time.
 */
import type { GenJob, GenPart, GenStage } from '../../../shared/chat/generation'
import { modelLabel } from '../../../shared/models/model-labels'
import { translate } from '../../../shared/texts/translate'
import { mediaValueLabel, referenceLabels } from '../../content/media/param-labels'
import { formatDuration } from '../../content/texts/time-labels'
import { madeSize, nearestRatioLabel } from './gallery-layout'

export function promptOf({ prompt }: GenPart): string {
  return prompt || translate('（没有提示词）')
}

export function headChips({ kind, model, providerId, params = {}, jobs }: GenPart): string[] {
  const { duration, ratio, resolution } = params
  // Entries that are false, undefined or empty are dropped by flatMap at the end.
  return [
    model && modelLabel(model, providerId),
    duration && `${duration}s`,
    ratio === 'adaptive' ? translate('自适应') : ratio,
    resolution?.toUpperCase(),
    kind === 'image' && jobs.length > 1 && translate('{0} 张', jobs.length),
  ].flatMap(chip => chip || [])
}

/** The shape that came, where it is not the one that was asked for. */
export function otherRatio(part: GenPart): string | undefined {
  const asked = part.params?.ratio
  const size = madeSize(part)
  const made = size && nearestRatioLabel(size)
  // Asked for 16:9, a result of 1920×1080 gives undefined and one of 1024×1024 gives "1:1". An
  // unknown size gives undefined too.
  return asked && asked !== 'adaptive' && made !== asked ? made : undefined
}

/** Nothing while a slot runs. */
export function footTexts(part: GenPart): string[] {
  const { jobs } = part
  if (isRunning(jobs) || !jobs.some(job => job.endedAt)) return []
  // `now` is left at 0 here, so a job without endedAt comes out negative and can't be the longest.
  const took = formatDuration(longestMs(part))
  // One stopped job is enough for this line, which then replaces the count of finished ones.
  if (jobs.some(job => job.stopped)) return [translate('已停止 · 用时 {0}', took)]
  const isShort = jobs.length > 1 && doneCount(jobs) < jobs.length
  return [translate('用时 {0}', took), ...(isShort ? [translate('完成 {0}/{1}', doneCount(jobs), jobs.length)] : [])]
}

/**
 * The time of the slot that took longest; one that was made again counts from then. `now`: for those that still run.
 */
function longestMs({ jobs, startedAt }: GenPart, now = 0): number {
  // With a start at 1000, one job ending at 5000 and another remade from 7000 to 9000, the result
  // is 4000. The leading 0 also covers an empty list.
  return Math.max(0, ...jobs.map(({ endedAt = now, since = startedAt }) => endedAt - since))
}

export function detailRows(part: GenPart, now: number): [label: string, value: string][] {
  const { model, providerId, params: { ratio, resolution, duration } = {}, refs, jobs } = part
  const size = madeSize(part)
  // The popover uses the labels as React keys, so they must differ from each other.
  const rows: [string, string | undefined][] = [
    [translate('模型@@one'), model && modelLabel(model, providerId)],
    [translate('画面比例'), ratio && mediaValueLabel('ratio', ratio)],
    [translate('清晰度'), resolution?.toUpperCase()],
    [translate('时长'), duration && mediaValueLabel('duration', duration)],
    [translate('实际尺寸'), size && `${size.w}×${size.h}${translate('（{0}）', nearestRatioLabel(size))}`],
    [translate('生成数量'), countText(part)],
    [translate('参考素材'), referenceLabels(refs).join(translate('、'))],
    [translate('用时'), formatDuration(longestMs(part, isRunning(jobs) ? now : 0))],
  ]
  return rows.filter((row): row is [string, string] => Boolean(row[1]))
}

/** Where a running job stands, with the percentage of that stage where it is known. */
export function runningStage({ stage, label = '', pct }: GenJob): { stage: GenStage; percent?: number } {
  // A missing or non-finite pct stays undefined, which is not the same as 0 per cent.
  const percent = Number.isFinite(pct) ? Math.min(100, Math.max(0, Number(pct))) : undefined
  if (stage === 'full' || stage === 'signedOut') return { stage }
  // A pct of 100 counts as downloading even if the stage doesn't say so yet. The number is then
  // read from the label: "45%" gives 45, while "100%" doesn't match two digits and gives none.
  if (stage === 'downloading' || percent === 100) {
    const downloaded = /\b(\d{1,2})%/.exec(label)?.[1]
    return { stage: 'downloading', percent: downloaded ? Number(downloaded) : undefined }
  }
  // A queued job with a percentage above 0 is taken as being made; at 0 it stays queued.
  return { stage: stage === 'queued' && !percent ? 'queued' : 'making', percent }
}

export function isRunning(jobs: GenJob[]): boolean {
  return jobs.some(job => job.status === 'running')
}

function countText({ kind, jobs }: GenPart): string {
  if (jobs.length === 1) return kind === 'image' ? translate('1 张') : translate('1 个')
  return kind === 'image'
    ? translate('{0} 张（完成 {1} 张）', jobs.length, doneCount(jobs))
    : translate('{0} 个（完成 {1} 个）', jobs.length, doneCount(jobs))
}

function doneCount(jobs: GenJob[]): number {
  return jobs.filter(job => job.status === 'done').length
}
