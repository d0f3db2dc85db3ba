import { isWebAddress } from '../../../shared/basics/addresses'
import type { ChatRequest } from '../../../shared/chat/chat'
import { doneGenJob, type GenJob, queuedGenJob, stoppedGenJob } from '../../../shared/chat/generation'
import type { ReplyTarget } from '../../../shared/chat/reply-target'
import type { TurnEvent } from '../../../shared/chat/turn-events'
import type { MediaRoute } from '../../../shared/media/media-route'
import type { Settings } from '../../../shared/settings/settings'
import { log } from '../../shell'
import type { BackgroundSlot } from '../jobs/background-jobs'
import { startMaking } from '../jobs/making'
import { runWithProviderSlot } from '../jobs/provider-slot'
import { withNewsOfMaker } from '../service/call-service'
import { explainGenError, failedGenJob } from '../service/errors'
import { submitted, underWay } from '../service/polling'
import type { GenInput, MadeMedia, Workshop } from '../services'
import { finishVideoTicket, startVideoJob } from './video-job'

/** The videos of one generation, each a job of its own at the service. */
export interface VideoOrder {
  genId: string
  route: MediaRoute
  input: GenInput
  convId: string | undefined
  /** The answer that shows them, maybe in a sub-agent's work. Without one they end with their turn. */
  target: ReplyTarget | undefined
  inAgent?: boolean
  /** Nobody waits for the videos, only for the service to take them. Needs a target. */
  background: boolean
  emit(event: TurnEvent): void
}

/** Whether an answer ends before its videos are there. That of a scheduled task waits: nobody else would tell of a failure. */
export function leavesVideos({ media }: Settings, { target, taskId }: ChatRequest): boolean {
  return media.background && target !== undefined && !taskId
}

export type VideoOutcome =
  | { state: 'done'; src: string }
  /** In the background: the service has it, or has no place for it yet. */
  | { state: 'handed' | 'waiting' }
  | { state: 'failed'; error: unknown }

/** Rejects at once when the answer is stopped. What the service has by then goes on in the background. */
export async function runVideoJobs(
  workshop: Workshop,
  order: VideoOrder,
  count: number,
  answer: AbortSignal,
): Promise<VideoOutcome[]> {
  answer.throwIfAborted()
  const slots = Array.from({ length: count }, (_, index) => new VideoSlot(workshop, order, index))
  let onStop = () => {}
  try {
    return await new Promise((resolve, reject) => {
      onStop = () => {
        for (const slot of slots) slot.answerStopped()
        reject(answer.reason)
      }
      answer.addEventListener('abort', onStop)
      Promise.all(slots.map(slot => slot.start())).then(resolve, reject)
    })
  } finally {
    answer.removeEventListener('abort', onStop)
  }
}

export class VideoSlot {
  private readonly stop = new AbortController()
  private readonly kept: BackgroundSlot | undefined
  /** The slot's news go out as events of the turn. */
  private inTurn: boolean
  /** From the moment the job is sent: the service may take it, and charge for it, before we hear of that. */
  private isAtService = false
  private isUnwanted = false
  private taskId = ''

  constructor(
    private readonly workshop: Workshop,
    private readonly order: VideoOrder,
    private readonly index: number,
    first: Partial<GenJob> = {},
  ) {
    const { target, genId, background } = order
    this.inTurn = !background
    this.kept =
      target && workshop.background.add({ ...target, genId, index }, first, { stop: this.stop, inTurn: this.inTurn })
  }

  /** Resolves with what the turn has to know. In the background the job goes on after that. */
  start(): Promise<VideoOutcome> {
    return new Promise(settle => {
      const onState = (state: 'handed' | 'waiting') => this.order.background && settle({ state })
      this.make(onState).then(
        made => settle(this.done(made)),
        error => settle(this.failed(error)),
      )
    })
  }

  answerStopped(): void {
    this.isUnwanted = true
    if (this.isAtService && this.kept) this.leaveTurn(this.kept)
    else this.stop.abort()
  }

  private leaveTurn(kept: BackgroundSlot): void {
    if (!this.inTurn) return
    this.inTurn = false
    kept.leaveTurn()
    const task = this.taskId || '(being handed in)'
    log('video: the answer stopped, the service has it — followed in the background', this.order.route.model.id, task)
  }

  private make(onState: (state: 'handed' | 'waiting') => void): Promise<MadeMedia> {
    const { route, input, convId } = this.order
    const making = startMaking(this.workshop, route, this.stop.signal, report =>
      this.tell({ status: 'running', ...report }),
    )
    let hasWaited = false
    const onWait = () => {
      hasWaited = true
      this.isAtService = false
      if (this.isUnwanted) return this.stop.abort() // turned away after all, so nothing is lost
      this.tell(queuedGenJob())
      onState('waiting')
    }
    return runWithProviderSlot(making, route.provider, onWait, async () => {
      this.isAtService = true
      if (hasWaited) this.tell({ status: 'running', ...underWay('video', false) })
      const started = await withNewsOfMaker(route, this.workshop, startVideoJob(making, route, input, convId))
      if (this.order.inAgent) started.ticket.inAgent = true
      const { id, url = '' } = started.ticket
      this.taskId = id
      if (id || isWebAddress(url)) this.kept?.handed(started.ticket)
      if (id) {
        this.emit({ taskId: id })
        making.progress(submitted())
      }
      onState('handed')
      return finishVideoTicket(making, started)
    })
  }

  private done(made: MadeMedia): VideoOutcome {
    const job = doneGenJob(made)
    this.isAtService = false
    this.kept?.end(job, made.usage)
    this.emit(job)
    if (this.inTurn) this.order.emit({ type: 'usage', usage: made.usage })
    return { state: 'done', src: made.src }
  }

  private failed(error: unknown): VideoOutcome {
    const { route, input } = this.order
    const job = this.stop.signal.aborted
      ? stoppedGenJob()
      : failedGenJob('video failed:', route.model.id, explainGenError(error, route.model.id, input))
    this.isAtService = false
    this.kept?.end(job)
    if (!this.isUnwanted) this.emit(job)
    return { state: 'failed', error }
  }

  private tell(change: Partial<GenJob>): void {
    this.kept?.update(change)
    this.emit(change)
  }

  private emit(job: Partial<GenJob>): void {
    if (this.inTurn) this.order.emit({ type: 'gen_job', id: this.order.genId, index: this.index, job })
  }
}
