import { formatMoney } from '../../../shared/account/account'
import { type GenJob, stoppedGenJob } from '../../../shared/chat/generation'
import type { ChatErrorInfo } from '../../../shared/chat/turn-events'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import type { ReferenceMedia } from '../../chat'
import {
  classifyChatError,
  describeRequestError,
  HttpError,
  isBrokenOff,
  isEndpointMissing,
  type RefusalKind,
  refusalKind,
  serverErrorText,
  taskIdOf,
} from '../../models'
import { log, withoutKeys } from '../../shell'

/** A generation has failed in another way than by a refused request. The message is meant for the user. */
export class MediaApiError extends Error {
  /** Millionths of a yuan that the account's relay has given back. */
  refunded = 0
  readonly body: string

  constructor(
    /** 0: none. */
    readonly status: number,
    body: string,
    message: string,
  ) {
    super(withoutKeys(message))
    this.body = withoutKeys(body)
  }
}

/** The service itself says that a job has failed. One that it only doesn't know may be there, and is paid for. */
export class JobFailed extends MediaApiError {}

/** What is made, and paid for, did not come from where it should be. */
export class ResultRefused extends MediaApiError {
  url = ''
}
/** The result did not come, and never will. */
export class ResultGone extends ResultRefused {}

/** The service has answered well, but not with what was hoped for. */
export function failureIn(answer: unknown, message: string, status = 400): MediaApiError {
  return new MediaApiError(status, JSON.stringify(answer ?? '').slice(0, 2000), message)
}

/** The result is there, and only the line to it broke. */
export class ResultUnreached extends ResultRefused {
  constructor(override url: string) {
    super(0, '', translate('已经做好了，但下载断了，还没有存下来'))
  }
}

/** For a result that nobody can fetch later: its address may still bring it. */
export function addressIn(error: unknown): string {
  if (error instanceof ResultUnreached) return error.url
  throw error
}

/** Marks the failure of a job that the service had taken: the user can quote the id, and nobody submits it again. */
export function attachTaskId(error: unknown, id: string): unknown {
  const isStop = error instanceof Error && error.name === 'AbortError'
  return id && error instanceof Error && !isStop && !taskIdOf(error) ? Object.assign(error, { taskId: id }) : error
}

/** What the service means, which may also say so in a good answer. */
export function refusalIn(error: unknown): RefusalKind | null {
  if (error instanceof HttpError) return refusalKind(error)
  if (!(error instanceof MediaApiError) || error instanceof ResultRefused) return null
  const { status, message, body } = error
  return refusalKind({ status: 0, body: message }) ?? refusalKind({ status, body })
}

/** Of two interfaces that were tried: where there is no second one, the first refusal is the real reason. */
export function realReason(first: unknown, second: unknown): unknown {
  return isEndpointMissing(second) ? first : second
}

/** In the user's language; with a hint when reference videos or sounds are the likely cause. */
export function explainGenError(error: unknown, model: string, references?: ReferenceMedia): ChatErrorInfo {
  const taskId = taskIdOf(error)
  const isThere = error instanceof ResultRefused && !(error instanceof ResultGone)
  const unfetched = isThere || (taskId !== undefined && !(error instanceof JobFailed))
  const failure = { ...explained(error, model), ...(taskId && { taskId }), ...(unfetched && { unfetched }) }
  const clips = references && clipsLabel(references.videos.length > 0, references.audios.length > 0)
  if (!clips || /不支持|没法接收|(can|doesn).t take/i.test(failure.message)) return failure
  const message = translate('{0}（这次带了{1}：如果这个模型不支持{1}，就会这样报错，去掉再试）', failure.message, clips)
  return { ...failure, message }
}

export function clipsLabel(videos: boolean, sounds: boolean): string {
  return [videos && translate('参考视频'), sounds && translate('参考音频')].filter(Boolean).join(translate('和'))
}

/** The tile of a job that has failed. `what` begins its line in the log. */
export function failedGenJob(what: string, model: string, failure: ChatErrorInfo): GenJob {
  const { message, detail, taskId, unfetched } = failure
  log(what, model, message, ...(taskId ? ['task', taskId] : []), detail.slice(0, 300))
  return {
    status: 'error',
    error: message,
    ...(taskId && { taskId }),
    ...(taskId && unfetched && { unfetched }), // without an id, only a picture is found again
    endedAt: Date.now(),
  }
}

/** The tile of an earlier job after one more try to fetch it. */
export function notFetched(error: unknown, model: string, { aborted }: AbortSignal): GenJob {
  if (aborted) return stoppedGenJob()
  return failedGenJob('earlier job not fetched:', model, explainGenError(error, model))
}

function explained(error: unknown, model: string): ChatErrorInfo {
  if (error instanceof Refusal) return { kind: 'other', message: error.card, detail: '' }
  if (!(error instanceof MediaApiError)) {
    const failure = classifyChatError(error, { model })
    // Which lengths or sizes it takes, only the service can say.
    const isRefused = failure.kind === 'other' && error instanceof HttpError && refusalKind(error) === 'value'
    if (isRefused && serverErrorText(error.body))
      return { ...failure, message: describeRequestError(error), detail: '' }
    if (taskIdOf(error) && refusalIn(error) === 'missing')
      return { ...failure, message: translate('服务商说没有这个任务：可能它刚收到，也可能已经过期') }
    // With a task's id it can still be fetched.
    if (taskIdOf(error) || !isBrokenOff(error)) return failure
    const message = translate('等结果时连接断了。服务商可能已经做好并照常计费：重做之前，先到它的后台看看。')
    return { ...failure, message }
  }
  const { body, message, refunded } = error
  const isFiltered = refusalIn(error) === 'filter'
  const said = isFiltered ? translate('这次生成被服务商的内容安全审核拦下了，换个说法再试试。') : message
  const refund = refunded > 0 ? translate('（{0} 已退回 Tavrin 余额）', formatMoney(refunded)) : ''
  return { kind: isFiltered ? 'filter' : 'other', message: said + refund, detail: body.slice(0, 1200) }
}
