import type { Page } from '../../../desktop'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { ChatErrorKind, TurnEvent } from '../../../shared/chat/turn-events'
import { isThisComputer } from '../../../shared/models/endpoints'
import { isMediaModel } from '../../../shared/models/model-kinds'
import { translate } from '../../../shared/texts/translate'
import type { KilnorLoadError, KilnorProgress, LocalModels } from '../../models'
import { classifyChatError, errorMessage, modelLabelOf } from '../../models'
import { conversationIdPattern, log } from '../../shell'
import type { IdleEngine } from '../engine'
import { causeOf } from './cause'

/** For areas that do something whenever a chat request starts or ends, however it ends. */
export interface RequestWatcher {
  started?(request: ChatRequest): void
  /** `failure`: the model has given no answer. */
  ended?(request: ChatRequest, failure?: ChatErrorKind): void
  /** No turn works for the conversation any more, neither a main one nor an agent's. May come more than once. */
  quiet?(convId: string): void
  /** The user is asked something there. `answer` never fails. */
  asked?(convId: string, answer: Promise<unknown>): void
}

/** The requests that run now. Any number may, each with its own way to be stopped. */
export class ChatRequests {
  private readonly running = new Map<string, AbortController>()

  constructor(
    private readonly engine: IdleEngine,
    private readonly watchers: readonly RequestWatcher[],
  ) {}

  get count(): number {
    return this.running.size
  }

  isRunning(requestId: string): boolean {
    return this.running.has(requestId)
  }

  /** Returns at once. All that follows is told by events. */
  start(page: Page, request: ChatRequest): void {
    const { requestId, convId, target, resume, taskId } = request
    if (convId && !conversationIdPattern.test(convId)) throw new Error(`bad conversation id ${convId}`)
    const { program, steering, replies, undone } = this.engine
    const stop = new AbortController()
    this.running.set(requestId, stop)
    steering.open(requestId)
    undone.began(request)
    // A task may go on by itself after a crash, and a scheduled one begins so.
    if (convId && !resume && !taskId && causeOf(request) === 'user') program.mediaOrders.forget(convId)
    replies.window = page
    this.tellWatchers(watcher => watcher.started?.(request))
    const tell = replies.open(page, requestId, target)
    const emit = (event: TurnEvent) => tell(explainRefusedConnection(request, event))
    void this.run(page, request, stop.signal, emit)
  }

  abort(requestId: string): void {
    this.running.get(requestId)?.abort()
  }

  tellQuiet(convId: string): void {
    this.tellWatchers(watcher => watcher.quiet?.(convId))
  }

  tellAsked(convId: string, answer: Promise<unknown>): void {
    this.tellWatchers(watcher => watcher.asked?.(convId, answer))
  }

  private async run(page: Page, request: ChatRequest, signal: AbortSignal, emit: (event: TurnEvent) => void) {
    const { engine } = this
    const loading = engine.local.watchLoad(request, emit)
    let failure: ChatErrorKind | undefined
    const emitAnswer = (event: TurnEvent) => {
      if (endOfLoading.has(event.type)) loading?.stop()
      if (event.type === 'error') failure = event.kind
      emit(event)
    }
    try {
      const notReady = await startKilnor(engine.local, request, signal, emit)
      if (notReady) emit(notReady)
      else
        await engine.runTurn({
          request,
          signal,
          emit: emitAnswer,
          stop: () => this.abort(request.requestId),
          page,
          loading,
        })
    } catch (error) {
      log('chat: turn failed:', error)
      if (signal.aborted) return emit({ type: 'aborted' })
      const model = modelLabelOf(request.model, engine.program.settings.current.providers)
      emit({ type: 'error', ...classifyChatError(error, { model }) })
    } finally {
      loading?.stop()
      this.end(request, failure)
    }
  }

  private end(request: ChatRequest, failure?: ChatErrorKind): void {
    const { requestId } = request
    this.running.delete(requestId)
    this.engine.steering.close(requestId)
    this.tellWatchers(watcher => watcher.ended?.(request, failure))
    this.engine.local.keepLoaded(request)
  }

  private tellWatchers(tell: (watcher: RequestWatcher) => void): void {
    for (const watcher of this.watchers) {
      try {
        tell(watcher)
      } catch (error) {
        log('chat: watcher failed:', error)
      }
    }
  }
}

/** The model answers, so it has been loaded; or nobody waits for it any more. */
const endOfLoading = new Set<TurnEvent['type']>(['text', 'reasoning', 'tool_start', 'error', 'done', 'aborted'])

/** Our own engine may have to start and load its model first. Answers how the request ends when it can't. */
async function startKilnor(
  local: LocalModels,
  { preset, model }: ChatRequest,
  signal: AbortSignal,
  emit: (event: TurnEvent) => void,
): Promise<TurnEvent | null> {
  if (preset !== 'kilnor' || isMediaModel(model)) return null
  let last: KilnorProgress | undefined
  try {
    await local.ensureKilnorModel({
      signal,
      progress: report => {
        last = report
        emit({
          type: 'progress',
          label: report.starting ? translate('正在启动 Kilnor') : translate('正在加载 Kilnor 的模型'),
          stage: report.starting ? 'kilnor-start' : 'kilnor-load',
          since: report.since,
          ...(report.eta !== undefined && { eta: report.eta }),
        })
      },
    })
  } catch (error) {
    if (signal.aborted) return { type: 'aborted' }
    const { kind = 'server', detail = '' } = error as Partial<KilnorLoadError>
    return { type: 'error', kind, message: errorMessage(error), detail }
  }
  if (signal.aborted) return { type: 'aborted' }
  if (last) {
    const label = translate('模型已就绪，正在生成')
    emit({ type: 'progress', label, since: last.since, until: Date.now(), stage: 'ready' })
  }
  return null
}

/** A server on this computer that refuses connections is not running: the user is told which one to start. */
function explainRefusedConnection(
  { baseURL, preset, providerName = '' }: Pick<ChatRequest, 'baseURL' | 'preset' | 'providerName'>,
  event: TurnEvent,
): TurnEvent {
  if (event.type !== 'error' || !isThisComputer(baseURL)) return event
  if (!/CONNECTION_REFUSED|连接被拒绝|connection refused/i.test(`${event.message} ${event.detail}`)) return event
  const { port } = new URL(baseURL)
  return { ...event, message: messageFor(preset, providerName, port) }
}

function messageFor(preset: string | undefined, providerName: string, port: string): string {
  if (preset === 'kilnor') {
    return translate('Kilnor 的服务停了。点「重试」会重新启动它；停的原因在「设置 → 模型服务 → Kilnor → 运行日志」里。')
  }
  if (port === '11434' || /ollama/i.test(providerName)) {
    return translate(
      '连不上本机的 Ollama，它现在好像没有在运行。打开 Ollama（或在终端运行 ollama serve），等右下角出现它的图标后再点「重试」。',
    )
  }
  return translate(
    '连不上本机的模型服务（端口 {0}），它现在好像没有在运行。把它启动起来后再点「重试」。',
    port || translate('默认'),
  )
}
