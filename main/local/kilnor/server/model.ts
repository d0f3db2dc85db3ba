import { setTimeout as pause } from 'node:timers/promises'
import { asText, isRecord } from '../../../../shared/basics/values'
import { translate } from '../../../../shared/texts/translate'
import { errorMessage, KilnorLoadError, type KilnorProgress } from '../../../models'
import { log } from '../../../shell'
import type { KilnorEngine } from '../engine'
import { describeEngineLoadError, isTracebackWhole, parsePythonTraceback } from './traceback'

const longestLoad = () => Number(process.env.TAVRIN_KILNOR_LOAD_MS) || 15 * 60_000

/** The server's one model. It takes minutes to load, and fills the graphics card and most of the memory. */
export class KilnorModel {
  /** The server has been asked to load it. Before that, a load waits for the server to start. */
  isLoading = false
  /** Why the last load failed. */
  error: string | undefined
  /** How many turns and single questions it works for. */
  private answering = 0
  private current: { since: number; done: Promise<void> } | undefined
  /** Turns that wait, to be told when the server is up. */
  private readonly waiting = new Set<() => void>()

  constructor(private readonly engine: Omit<KilnorEngine, 'model' | 'installs'>) {}

  get loadingSince(): number | undefined {
    return this.current?.since
  }

  async isReady(): Promise<boolean> {
    const { installation, server } = this.engine
    if (!installation.installed || this.current) return false
    const ready = (await server.checkHealth()) && server.health?.loaded === true
    if (ready) this.error = undefined // a load that took too long has come to its end after all
    return ready
  }

  /** For a turn. When that is stopped the load goes on, for the next one. */
  async ensure({ signal, progress }: { signal: AbortSignal; progress?(report: KilnorProgress): void }): Promise<void> {
    const { installation, server, loadTimes } = this.engine
    const { installed } = installation
    if (!installed) {
      throw new KilnorLoadError(translate('Kilnor 还没有安装好：在「设置 → 模型服务 → Kilnor」里安装。'), 'config')
    }
    if ((await this.isReady()) || signal.aborted) return
    const done = this.load()
    const timing = { since: this.loadingSince ?? Date.now(), eta: loadTimes.last(installed.model) }
    const starting = !this.isLoading && !server.health
    const started = () => progress?.({ ...timing, starting: false })
    progress?.({ ...timing, starting })
    if (starting) this.waiting.add(started)
    const stopped = new Promise(resolve => signal.addEventListener('abort', resolve, { once: true }))
    await Promise.race([done, stopped]).finally(() => this.waiting.delete(started))
  }

  /** The model stays until this work for a request to it has ended. */
  keepFor<Result>(work: Promise<Result>): Promise<Result> {
    this.answering++
    return work.finally(() => this.answering--)
  }

  /** Callers share one load. Fails with a `KilnorLoadError`. */
  load(): Promise<void> {
    if (this.current) return this.current.done
    const since = Date.now()
    const done = this.bringIn(since).finally(() => {
      this.current = undefined
      this.isLoading = false
      this.engine.tell()
    })
    this.current = { since, done }
    this.engine.tell()
    return done
  }

  private async bringIn(since: number): Promise<void> {
    const { server, installation, loadTimes, around } = this.engine
    const size = installation.record?.model ?? ''
    const { stops } = server
    const assertNotStopped = () => {
      if (server.stops > stops && !server.error) throw new KilnorLoadError(translate('Kilnor 的模型没有加载'))
    }
    if (!(await server.start())) {
      assertNotStopped()
      const unexplained = translate('Kilnor 没能启动，详情在日志里（设置 → 模型服务 → Kilnor → 运行日志）。')
      throw new KilnorLoadError(server.error ?? unexplained)
    }
    this.error = undefined
    if (server.health?.loaded) return
    const released = await around.makeRoom()
    if (released.length > 0) log('kilnor: Ollama let go of', released.join(', '))

    this.isLoading = true
    this.engine.tell()
    for (const started of this.waiting) started()
    log('kilnor: loading its model')
    const printed = server.output.fromNow()
    const failure = await server.request('POST', '/load', longestLoad()).then(
      ({ status, body }) => (status === 200 ? null : refusalIn(body)),
      error => this.explainLoadFailure(error, printed),
    )
    if (failure) assertNotStopped()
    this.error = failure?.message
    if (failure) throw failure
    loadTimes.keep(size, Date.now() - since)
    log('kilnor: its model loaded in', Date.now() - since, 'ms')
    await server.checkHealth()
  }

  private async explainLoadFailure(failure: unknown, printed: () => string): Promise<KilnorLoadError> {
    const { server, codePage, installation } = this.engine
    const timedOut = failure instanceof Error && failure.name === 'TimeoutError'
    // The connection closes first; the reason is printed a moment later.
    for (let tries = 0; !timedOut && tries < 20 && server.hasProcess && !isTracebackWhole(printed()); tries++) {
      await pause(100)
    }
    const traceback = timedOut ? null : parsePythonTraceback(printed())
    const lines = traceback ? [`${traceback.type}: ${traceback.message}`, ...traceback.more] : []
    const pathProblem = codePage.problemWith(installation.record?.root ?? '')
    const message =
      pathProblem ??
      (timedOut ? timeOutText() : traceback ? describeEngineLoadError(traceback) : server.error) ??
      translate(
        'Kilnor 没回话就断开了，模型没能加载（{0}）。详情在 设置 → 模型服务 → Kilnor → 运行日志。',
        errorMessage(failure),
      )
    const said = [errorMessage(failure), message.slice(0, 300), lines[0]?.slice(0, 200)]
    log('kilnor: the load failed:', said.filter(Boolean).join(' · '))
    return new KilnorLoadError(message, pathProblem ? 'config' : 'server', lines.join('\n').slice(0, 4000))
  }

  /** The server keeps running. Answers the status, or null when it could not be asked. */
  async unload(): Promise<number | null> {
    const { server } = this.engine
    const answer = await server.request('POST', '/unload', 15_000).catch(() => null) // its health tells how it stands
    await server.checkHealth()
    return answer?.status ?? null
  }

  /**
   * For a model of Ollama's. A load that somebody waits for is not undone, and no answer is broken off: false while one is
   * being written.
   */
  async makeRoom(): Promise<boolean> {
    if (!this.engine.server.health?.loaded || this.current) return true
    if (this.answering > 0) return false
    log('kilnor: let its model go for an Ollama model', await this.unload())
    return true
  }
}

function refusalIn(body: unknown): KilnorLoadError {
  const told = isRecord(body) && isRecord(body.error) ? asText(body.error.message) : ''
  const reason = told || (typeof body === 'string' ? body : JSON.stringify(body))
  return new KilnorLoadError(translate('Kilnor 没能加载模型：{0}', reason.slice(0, 300)))
}

function timeOutText(): string {
  return translate(
    'Kilnor 加载模型 {0} 分钟还没好，Tavrin 不等了。再试一次；常常这样的话换一个小一点的大小。',
    Math.round(longestLoad() / 60_000),
  )
}
