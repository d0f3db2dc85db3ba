import { join } from 'node:path'
import type { Net } from '../../../desktop'
import { type KilnorPhase, type KilnorState, kilnorModelId } from '../../../shared/models/kilnor'
import { Postponed } from '../../../shared/pacing/postponed'
import type { Settings } from '../../../shared/settings/settings'
import { LoadTimes } from '../load-times'
import { CodePage } from './code-page'
import { InstallJobs } from './install/install-jobs'
import { Installation, kilnorPort } from './installation'
import { KilnorModel } from './server/model'
import { KilnorServer } from './server/server'

export interface Surroundings {
  dataDir: string
  /** The program's own folder, where the download helper lies. */
  appDir: string
  fetch: Net['fetch']
  /** For programs that can't go the way which is set here themselves. */
  proxyForPrograms: string
  settings(): Settings
  /** Others let go of the graphics card. Answers the models that they held. */
  makeRoom(): Promise<string[]>
  tell(state: KilnorState): void
}

/** Our own engine: what is installed, the server, its model, and the install under way. Pages see them as one state. */
export class KilnorEngine {
  readonly codePage = new CodePage()
  readonly installation: Installation
  readonly loadTimes: LoadTimes
  readonly server: KilnorServer
  readonly model: KilnorModel
  readonly installs: InstallJobs
  /** The newest release that was seen. */
  latest: string | undefined
  private readonly telling = new Postponed(() => this.tell(), 250)

  constructor(readonly around: Surroundings) {
    this.installation = new Installation(join(around.dataDir, 'kilnor.json'))
    this.loadTimes = new LoadTimes(join(around.dataDir, 'cache/kilnor-load-times.json'))
    this.server = new KilnorServer(this)
    this.model = new KilnorModel(this)
    this.installs = new InstallJobs(this)
  }

  get state(): KilnorState {
    const { installed } = this.installation
    const { health, error } = this.server
    const state: KilnorState = {
      installed: installed !== undefined,
      phase: this.phase(installed !== undefined),
      modelName: health?.model || (installed && kilnorModelId(installed)),
      context: health?.context || undefined,
      images: health?.images,
      job: this.installs.job,
      error,
      loadingSince: this.model.loadingSince,
    }
    if (!installed) return state
    const { root, version, model, family } = installed
    const { others, projection } = this.installation
    return {
      ...state,
      root,
      version,
      model,
      family,
      projection,
      port: kilnorPort(installed),
      latest: this.latest === version ? undefined : this.latest,
      lastLoadMs: this.loadTimes.last(model),
      others: others.length > 0 ? others : undefined,
      own: this.server.isUsersOwn,
      pathProblem: this.codePage.problemWith(root),
      loadError: this.model.error,
    }
  }

  private phase(installed: boolean): KilnorPhase {
    const { health, isStarting, error } = this.server
    if (this.installs.job?.running) return 'installing'
    if (!installed) return 'none'
    if (this.model.isLoading) return 'loading'
    if (health) return health.loaded ? 'ready' : 'idle'
    if (isStarting) return 'starting'
    return error ? 'error' : 'stopped'
  }

  /** For what changes many times a second, such as the bytes of a download. */
  tellSoon(): void {
    this.telling.soon()
  }

  tell(): void {
    this.telling.cancel()
    this.around.tell(this.state)
  }

  logPath(of: 'server' | 'setup'): string {
    return join(this.around.dataDir, 'logs', of === 'server' ? 'kilnor.log' : 'kilnor-setup.log')
  }

  requestFields(): object {
    if (this.installation.projection !== 'on') return {}
    return { experimental_speed_projection: this.around.settings().kilnor?.uncensored === true }
  }

  async checkRelease(): Promise<void> {
    if (!this.installation.installed) return
    const { fetchLatestKilnorRelease } = await import('./install/release')
    const tag = await fetchLatestKilnorRelease(this.around.fetch, AbortSignal.timeout(15_000)).catch(() => null)
    this.latest = tag ?? this.latest // nobody has asked, so nobody is told that it failed
    this.tellSoon()
  }

  /** Nothing of it runs afterwards, unless the user has started it. */
  async stopAll(): Promise<void> {
    await Promise.all([this.installs.cancel(), this.server.stop()])
  }

  async forget(): Promise<void> {
    await this.stopAll()
    this.installs.forget()
    this.installation.forget()
    this.tell()
  }
}
