import { messageOf } from '../../../shared/basics/values'
import { ollamaOrigin } from '../../../shared/models/endpoints'
import type { HardwareInfo, LocalModelStatus } from '../../../shared/models/local-models'
import type { ModelCaps, ProviderEntry } from '../../../shared/models/providers'
import type { OllamaOptions } from '../../models'
import { log } from '../../shell'
import { LoadTimes } from '../load-times'
import { bytesPerToken, fitContext } from './context-fit'
import { isSameModel, type Ollama } from './ollama'

interface Surroundings {
  ollama: Ollama
  hardware(): Promise<HardwareInfo>
  /** The context length that the user has set. 0: what fits. */
  chosenContext(): number
  /** Remembers how long models take to load. */
  timesFile: string
  /** Whatever else holds the graphics card lets go of it. False when that is at work. Never rejects. */
  makeRoom(): Promise<boolean>
  /** A model was loaded, let go, or is on its way. */
  changed(model: string): void
}

/** The models that Ollama runs on this computer: what fits, what is loaded, and how long loading takes. */
export class LocalModels {
  private readonly fitted = new Map<string, number>()
  private readonly warming = new Map<string, Promise<boolean>>()
  /** Models that a turn waits for. */
  private readonly awaited = new Set<string>()
  private readonly loadTimes: LoadTimes

  constructor(private readonly around: Surroundings) {
    this.loadTimes = new LoadTimes(around.timesFile)
  }

  /** Tokens of context to run a model with. */
  async fitLocalContext(origin: string, model: string): Promise<number> {
    const chosen = this.around.chosenContext()
    if (chosen > 0 && !(await this.isRemote(origin, model))) return chosen
    const key = `${origin}|${model}`
    const known = this.fitted.get(key)
    if (known) return known
    const { ollama } = this.around
    const [hardware, facts, listed] = await Promise.all([
      this.around.hardware(),
      ollama.modelInfo(origin, model).catch(() => null),
      ollama.listedFacts(origin, model).catch(() => null),
    ])
    const size = listed?.size ?? null
    const context = (listed?.isRemote && facts?.trained) || fitContext(facts, size, hardware)
    if (!facts) return context // a guess, such as before Ollama is started, must not hold for the rest of the run
    this.fitted.set(key, context)
    const perTok = Math.round(bytesPerToken(facts, size))
    log('local: context for', model, '=', context, { vramMB: hardware.vramMB, size, perTok, trained: facts?.trained })
    return context
  }

  /** The options without a context length where a model always has its full one. */
  async sized<Options extends OllamaOptions>(options: Options, model: string): Promise<Options> {
    return (await this.isRemote(options.origin, model)) ? { ...options, context: undefined } : options
  }

  /** It runs at Ollama's own service: there is nothing to load, and its window is the one it was made for. */
  private async isRemote(origin: string, model: string): Promise<boolean> {
    const listed = await this.around.ollama.listedFacts(origin, model).catch(() => null)
    return listed?.isRemote === true
  }

  /** What Ollama tells of a model. Fails when it can't be asked. */
  async capsOf(origin: string, model: string): Promise<ModelCaps> {
    const { caps } = await this.around.ollama.modelInfo(origin, model)
    return (await this.isRemote(origin, model)) ? { ...caps, remote: true } : caps
  }

  /** Before a model is asked. */
  async makeRoomFor(origin: string, model: string): Promise<void> {
    if (!(await this.isRemote(origin, model))) await this.around.makeRoom()
  }

  /** After the user chose another context length. */
  forgetFittedContexts(): void {
    this.fitted.clear()
  }

  /** Loads a model before it is needed, or keeps it for longer. Answers whether it is loaded. */
  warm(origin: string, model: string, keepAlive: string): Promise<boolean> {
    const key = `${origin}|${model}`
    const running = this.warming.get(key)
    if (running) return running
    const warming = this.load(origin, model, keepAlive).finally(() => {
      this.warming.delete(key)
      this.around.changed(model)
    })
    this.warming.set(key, warming)
    return warming
  }

  /** Renews the time of a model that has worked. One that has let go of the graphics card meanwhile is not loaded again. */
  async keepLoaded(origin: string, model: string, keepAlive: string): Promise<void> {
    if (await this.isLoaded(origin, model)) await this.warm(origin, model, keepAlive)
  }

  private async load(origin: string, model: string, keepAlive: string): Promise<boolean> {
    const since = Date.now()
    try {
      if (await this.isRemote(origin, model)) return true
      const wasLoaded = await this.isLoaded(origin, model)
      if (!wasLoaded) {
        this.around.changed(model)
        if (!(await this.around.makeRoom())) return false
      }
      await this.around.ollama.hold(origin, model, keepAlive, await this.fitLocalContext(origin, model).catch(() => 0))
      if (!wasLoaded) {
        this.keepLoadTime(origin, model, Date.now() - since)
        log('local: loaded', model, 'in', Date.now() - since, 'ms')
      }
      return true
    } catch (error) {
      log('local: loading', model, 'failed:', messageOf(error))
      return false
    }
  }

  async release(origin: string, model: string): Promise<boolean> {
    const released = await this.around.ollama.hold(origin, model, '0').then(
      () => true,
      () => false,
    )
    if (released) this.around.changed(model)
    return released
  }

  /** Empties the graphics card of all that these services have loaded. Answers the names of the models. */
  async releaseAll(providers: readonly ProviderEntry[]): Promise<string[]> {
    const released: string[] = []
    await Promise.all(this.warming.values()) // a model that is on its way is not on the card's list yet
    for (const { enabled, baseURL, preset } of providers) {
      const origin = enabled && ollamaOrigin(baseURL, preset)
      if (!origin) continue
      const loaded = await this.around.ollama.loadedModels(origin).catch(() => []) // one that doesn't run holds nothing
      for (const { name } of loaded) if (await this.release(origin, name)) released.push(name)
    }
    return released
  }

  /** Null when Ollama doesn't answer. */
  async isLoaded(origin: string, model: string): Promise<boolean | null> {
    if (await this.isRemote(origin, model)) return true
    const models = await this.around.ollama.loadedModels(origin).catch(() => null)
    return models ? models.some(({ name }) => isSameModel(name, model)) : null
  }

  isLoading(origin: string, model: string): boolean {
    const key = `${origin}|${model}`
    return this.warming.has(key) || this.awaited.has(key)
  }

  /** A turn waits until its model is loaded, or waits no longer. */
  setAwaited(origin: string, model: string, awaited: boolean): void {
    const key = `${origin}|${model}`
    if (this.awaited.has(key) === awaited) return
    if (awaited) this.awaited.add(key)
    else this.awaited.delete(key)
    this.around.changed(model)
  }

  lastLoadMs(origin: string, model: string): number | undefined {
    return this.loadTimes.last(`${origin}|${model}`)
  }

  keepLoadTime(origin: string, model: string, ms: number): void {
    this.loadTimes.keep(`${origin}|${model}`, ms)
    this.around.changed(model)
  }

  async status(origin: string, model: string): Promise<LocalModelStatus> {
    const { ollama } = this.around
    const [caps, models, ctx] = await Promise.all([
      this.capsOf(origin, model).catch(() => null),
      ollama.loadedModels(origin).catch(() => null),
      this.fitLocalContext(origin, model),
    ])
    const lastLoadMs = this.lastLoadMs(origin, model)
    const status = {
      reachable: models !== null,
      loaded: false,
      loading: this.isLoading(origin, model),
      ...(lastLoadMs !== undefined && { lastLoadMs }),
    }
    if (!models) return status
    const found = models.find(({ name }) => isSameModel(name, model))
    return {
      ...status,
      ...(caps && { caps: { ...caps, context: ctx }, ctx }),
      ...(found && { loaded: true, vram: found.vram, size: found.size, expiresAt: found.expiresAt }),
    }
  }
}
