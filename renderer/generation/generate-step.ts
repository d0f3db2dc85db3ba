/*
 * Works out what the line of a generation call says: its phase, title, detail, prompt and failure.
 * The phase comes from the call itself, or from the jobs of its generation where the call has
 * ended but they tell more. Everything else follows from that choice: errors and counts are read
 * from the same source, and titleOf picks the wording by phase, count and redo.
 */
import { isQueued, type ToolPart, toolMeta } from '../../shared/chat/conversation'
import type { GenJob, GenPart, GenStepMeta } from '../../shared/chat/generation'
import { translate } from '../../shared/texts/translate'
import { mediaParamNames, mediaValueLabel, referenceLabels } from '../content/media/param-labels'
import { parseToolArgsLoose, textArg } from '../content/steps/tool-args'

/** `background`: the call has ended, and its jobs go on. `asking`: nothing is made until the user has chosen. */
type Phase = 'queued' | 'held' | 'denied' | 'running' | 'background' | 'asking' | 'failed' | 'stopped' | 'done'

/** What the line of a call for pictures or videos says. */
export function describeGenerateStep(part: ToolPart, gen: GenPart | undefined, held: boolean) {
  const meta = toolMeta<GenStepMeta>(part, 'gen')
  const args = parseToolArgsLoose(part.args)
  // A call that ended in error is still judged by its jobs if at least one of them isn't in error.
  const isAlive = part.status === 'error' && gen?.jobs.some(job => job.status !== 'error')
  /** The jobs that say how it stands, where the call no longer does. */
  const jobs = isAlive || (meta?.bg && part.status === 'done') ? gen?.jobs : undefined
  const phase = jobs ? phaseOfJobs(jobs) : phaseOfCall(part, held, Boolean(meta?.missing?.length))
  const error = jobs ? jobs.find(job => job.error && !job.stopped)?.error : part.meta?.error
  const asked = jobs?.length ?? meta?.count ?? 1
  // Of four jobs with three done, this is 3. Without jobs the counts in meta serve, and without
  // those all that were asked for count as made.
  const made = jobs?.filter(job => job.status === 'done').length ?? meta?.made ?? asked
  const isPicture = part.name === 'generate_image' || meta?.media === 'image'
  // As soon as there is meta, it alone decides; the arguments count only before that.
  const isRedo = meta ? meta.redo === true : args.redo === true
  const values = (['resolution', 'ratio', 'duration'] as const).flatMap(key =>
    meta?.params?.[key] ? mediaValueLabel(key, meta.params[key]) : [],
  )
  return {
    phase,
    isPicture,
    meta,
    title: titleOf(phase, isPicture ? pictureTitles : videoTitles, isRedo, asked > 1 ? made : 0),
    detail:
      phase === 'asking'
        ? mediaParamNames(...(meta?.missing ?? []))
        : [...values, ...referenceLabels(meta)].join(' · '),
    prompt: meta?.prompt || textArg(args, 'prompt'),
    failure: phase === 'failed' ? error || translate('执行失败') : '',
  }
}

function phaseOfJobs(jobs: GenJob[]): Phase {
  // The order sets the precedence: one running job outweighs finished ones, and one finished job
  // outweighs failures, so one done and three failed is 'done'. 'stopped' needs every job stopped;
  // a mix with errors is 'failed'.
  if (jobs.some(job => job.status === 'running')) return 'background'
  if (jobs.some(job => job.status === 'done')) return 'done'
  return jobs.every(job => job.stopped) ? 'stopped' : 'failed'
}

function phaseOfCall(part: ToolPart, held: boolean, isAsking: boolean): Phase {
  const { status } = part
  // A queued call that is held passes this line, so that the next one can name it 'held'.
  if (isQueued(part) && !held) return 'queued'
  if (status === 'running' || status === 'waiting') return held ? 'held' : 'running'
  // A call that ended well but reports missing parameters has made nothing yet and waits for the
  // user's choice.
  if (status === 'done') return isAsking ? 'asking' : 'done'
  return status === 'denied' ? 'denied' : 'failed'
}

/** Texts to translate. */
const pictureTitles = {
  queued: '生成图片',
  held: '等你确认后开始',
  denied: '没有生成图片',
  running: '正在生成图片',
  background: '正在生成图片',
  asking: '生成图片',
  failed: '生成图片',
  stopped: '生成图片',
  done: '生成了图片',
  several: '生成了 {0} 张图片',
  redoing: '正在重新生成图片',
  redone: '重新生成了图片',
}

/**
 * The type demands the same keys as for pictures, so titleOf finds a text for each phase in either
 * table.
 */
const videoTitles: typeof pictureTitles = {
  queued: '生成视频',
  held: '等你确认后开始',
  denied: '没有生成视频',
  running: '正在生成视频',
  background: '正在后台生成视频',
  asking: '生成视频前先问你',
  failed: '生成视频',
  stopped: '生成视频',
  done: '生成了视频',
  several: '生成了 {0} 个视频',
  redoing: '正在重新生成视频',
  redone: '重新生成了视频',
}

function titleOf(phase: Phase, titles: typeof pictureTitles, isRedo: boolean, count: number): string {
  // The count comes first, so a redone set of three also reads as three made. A count of 0, passed
  // when only one was asked for, leads to the plain titles.
  if (phase === 'done' && count > 0) return translate(titles.several, count)
  if (isRedo && phase === 'running') return translate(titles.redoing)
  return translate(isRedo && phase === 'done' ? titles.redone : titles[phase])
}
