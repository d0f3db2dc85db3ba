/*
 * Puts into one translated line how the making of pictures or videos went, for a tool call, for a
 * call that was cut off and for media made without a call. The lines are pieced together from the
 * same helpers: a name with its settings, counts of jobs by how they ended, and a warning where a
 * result is paid for but not fetched.
 */
import type { GenJob, GenParams, GenPart, GenStepMeta } from '../../../shared/chat/generation'
import { translate } from '../../../shared/texts/translate'
import type { Call } from './tool-activity'

/** What a call for pictures or videos came to. */
export function generationLine({ meta, outcome, error, gen }: Call<GenStepMeta>): string {
  const job = nameOf(meta.media) + settingsText(meta.params)
  // Comes before the look at the outcome: with settings missing nothing was made, whatever the
  // call reports.
  if (meta.missing?.length) return translate('{0}：还没生成，先问了用户要什么设置', job)
  if (outcome !== 'done') {
    const task = meta.taskId ? translate('（任务编号 {0}）', meta.taskId) : ''
    return translate('{0}：失败——{1}{2}', job, error, task + paidText(gen?.jobs))
  }
  if (meta.bg && gen) return backgroundLine(job, gen)
  return translate('{0}：成功，已经显示给用户', job)
}

/** A call was cut off, but the service had taken its order by then, and may have charged for it. */
export function outlivesItsCall(gen: GenPart | undefined): gen is GenPart {
  // Only a job that failed without a task id counts as never ordered. One failed job with an id is
  // enough for true; no part or no jobs gives false.
  return gen?.jobs.some(({ status, taskId }) => status !== 'error' || taskId !== undefined) === true
}

export function cutOffLine(gen: GenPart): string {
  return backgroundLine(nameOf(gen.kind) + settingsText(gen.params), gen)
}

/** The media that a chat model made without calling a tool. */
export function directGenLine(gen: GenPart): string {
  const { done, running, failed } = countJobs(gen)
  const job = gen.kind === 'image' ? translate('用图片模型直接生成图片') : translate('用视频模型直接生成视频')
  return (
    translate(
      '{0}：成功 {1} 个{2}',
      job + settingsText(gen.params),
      done.length,
      failed.length ? translate('，失败 {0} 个', failed.length) + paidText(failed) : '',
    ) + (running.length ? translate('，还有 {0} 个在后台生成', running.length) : '')
  )
}

const nameOf = (kind: GenStepMeta['media'] = 'video') =>
  kind === 'video' ? translate('生成视频') : translate('生成图片')

const backgroundLine = (job: string, gen: GenPart) => translate('{0}：在后台生成——{1}', job, genJobsSummary(gen))

function genJobsSummary(gen: GenPart): string {
  const { done, running, failed, stopped } = countJobs(gen)
  // A count of 0 is dropped by the filter, so only groups with jobs are named. The first failed
  // job's error speaks for all of them.
  return [
    done.length && translate('{0} 个已经做好，显示给了用户', done.length),
    running.length && translate('{0} 个还在生成', running.length),
    failed.length &&
      translate('{0} 个失败（{1}）', failed.length, failed[0]?.error || translate('出错了')) + paidText(failed),
    stopped.length && translate('{0} 个用户停止了等待', stopped.length),
  ]
    .filter(Boolean)
    .join(translate('，'))
}

/** Else the model would order it anew. */
function paidText(jobs: GenJob[] = []): string {
  // One such job is enough to add the warning to the whole line.
  return jobs.some(job => job.unfetched)
    ? translate('（已经付过费，用户点卡片上的「取回」就能拿到，不要重新生成）')
    : ''
}

function countJobs({ jobs }: GenPart) {
  // A job the user stopped has the status error as well; the stopped mark alone keeps it from
  // being told as a failure.
  const ended = jobs.filter(job => job.status === 'error')
  return {
    done: jobs.filter(job => job.status === 'done'),
    running: jobs.filter(job => job.status === 'running'),
    failed: ended.filter(job => !job.stopped),
    stopped: ended.filter(job => job.stopped),
  }
}

function settingsText({ resolution, ratio, duration }: GenParams = {}): string {
  // Unset values fall out: 720p, no ratio and 5 seconds give "720p · 5 秒" before translation. With
  // none set the text is empty, so callers can append it unchecked.
  const chosen = [resolution, ratio, duration && translate('{0} 秒', duration)].filter(Boolean)
  return chosen.length ? translate('（{0}）', chosen.join(' · ')) : ''
}
