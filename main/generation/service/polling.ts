import { translate } from '../../../shared/texts/translate'
import { HttpError } from '../../models'
import type { Progress } from '../services'
import { reasonIn } from './answers'
import { failureIn, MediaApiError } from './errors'

/** A question for a job's state that hangs is asked again; the job itself has no time limit. */
export const pollTimeoutMs = 60_000

const mostMisses = 10
const longestStreakMs = 30 * 60_000

/**
 * Services don't know their own jobs for a while, and lines break. A job is paid for, so it is given up only when the
 * service has denied it many times and for long.
 */
export class PollMisses {
  private count = 0
  private since = 0

  answered(): void {
    this.count = 0
  }

  /** Throws the error when it is time to give up. */
  failed(error: unknown): void {
    const status = statusOf(error)
    if (status < 400 || status > 499 || status === 408 || status === 429) return
    if (this.count++ === 0) this.since = Date.now()
    if (this.count >= mostMisses && Date.now() - this.since >= longestStreakMs) throw error
  }
}

/** 0: no answer came. */
export function statusOf(error: unknown): number {
  return error instanceof HttpError || error instanceof MediaApiError ? error.status : 0
}

/** The words in which services tell that a job has ended. One that is not understood would be waited for without end. */
export const doneStates = /^(completed?|succeed(ed)?|success(ful)?|done|finished)$/i
export const failedStates = /^(fail(ed|ure)?|error|cancell?ed|expired|time(d[ _-]?)?out|rejected|aborted)$/i

/** For an earlier job that is neither done nor has failed. Throws unless its service is at work on it. */
export function assertUnderWay(answer: unknown, status: string): void {
  if (/queue|pending|submitted|waiting|created|progress|running|processing/i.test(status)) return
  throw failureIn(answer, reasonIn(answer) || translate('服务商没有说明原因'), 0)
}

export function submitted(): Progress {
  return { stage: 'queued', label: translate('任务已提交，排队中'), pct: 0 }
}

export function underWay(kind: 'image' | 'video', isQueued: boolean, pct?: number): Progress {
  const making = kind === 'video' ? translate('正在生成视频') : translate('正在生成图片')
  return {
    stage: isQueued ? 'queued' : 'making',
    label: isQueued ? translate('排队中') : making,
    ...(pct !== undefined && { pct }),
  }
}

export function downloading(kind: 'image' | 'video', percent?: number): Progress {
  const video = percent === undefined ? translate('正在下载视频') : translate('正在下载视频 {0}%', percent)
  return { stage: 'downloading', label: kind === 'video' ? video : translate('正在下载图片'), pct: 100 }
}
