import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { shape } from '../../../../shared/basics/shape'
import { asText, isRecord, jsonIn } from '../../../../shared/basics/values'
import { translate } from '../../../../shared/texts/translate'
import { deleteFile, type Ending, killProcessTree, log, readJsonFile } from '../../../shell'
import type { KilnorEngine } from '../engine'
import { launchConfigName, venvPythonPath } from '../folders'
import { type KilnorInstallRecord, kilnorPort } from '../installation'
import { lastLine, RunLog, type StartedProgram, startPython } from '../programs'
import { endLeftServer, runsServer } from './left-server'

export interface KilnorHealth {
  loaded: boolean
  model: string
  /** Tokens; 0 where it doesn't tell. */
  context: number
  images: boolean
}

interface OurProcess extends StartedProgram {
  /** The end of the process is then no error. */
  stoppedByUs?: boolean
}

const noteShape = shape.record<{ pid: number; port: number }>({ pid: shape.number, port: shape.number })
const longestStart = 90_000

/** The engine's server, whoever has started it: we, an earlier run of ours, or the user. */
export class KilnorServer {
  /** Null while it doesn't answer. */
  health: KilnorHealth | null = null
  /** Why it is down. */
  error: string | undefined
  /** How often it was stopped: whoever waits for it then needs no other reason. */
  stops = 0
  readonly output = new ServerOutput()
  private ours: OurProcess | undefined
  /** Process id of a server that an earlier run has left. */
  private adopted: number | undefined
  private starting: Promise<boolean> | undefined
  private stopping: Promise<boolean> | undefined
  private polling: NodeJS.Timeout | undefined
  /** Tells the next run of our process, should that outlive us. */
  private readonly noteFile: string

  constructor(
    private readonly engine: Pick<KilnorEngine, 'around' | 'installation' | 'logPath' | 'tell' | 'tellSoon'>,
  ) {
    this.noteFile = join(engine.around.dataDir, 'kilnor-server.json')
  }

  get isStarting(): boolean {
    return this.starting !== undefined
  }

  get hasProcess(): boolean {
    return this.ours !== undefined
  }

  get isUsersOwn(): boolean {
    return this.health !== null && !this.ours && !this.adopted && !this.starting
  }

  private get port(): number {
    return kilnorPort(this.engine.installation.record)
  }

  /** Answers for any status. Running out of time fails with a `TimeoutError`. */
  async request(method: 'GET' | 'POST', path: string, timeoutMs: number): Promise<{ status: number; body: unknown }> {
    const response = await this.engine.around.fetch(`http://127.0.0.1:${this.port}${path}`, {
      method,
      headers: { Accept: 'application/json', ...(method === 'POST' && { 'Content-Type': 'application/json' }) },
      ...(method === 'POST' && { body: '{}' }),
      timeoutMs,
    })
    const text = await response.text()
    return { status: response.status, body: jsonIn(text) ?? text }
  }

  /** Whether it answers. One that does is watched from then on. */
  async checkHealth(): Promise<boolean> {
    const answer = await this.request('GET', '/health', 2500).catch(() => null)
    const health = answer?.status === 200 ? healthIn(answer.body) : null
    if (JSON.stringify(health) !== JSON.stringify(this.health)) this.engine.tellSoon()
    this.health = health
    if (health) this.polling ??= setInterval(() => void this.poll(), 4000).unref()
    return health !== null
  }

  private async poll(): Promise<void> {
    if ((await this.checkHealth()) || this.ours || this.starting) return
    clearInterval(this.polling)
    this.polling = undefined
  }

  /** At the program's start. */
  async findRunning(): Promise<void> {
    if (!this.engine.installation.installed) return
    const note = noteShape(readJsonFile(this.noteFile))
    const left = (await this.checkHealth()) && note?.port === this.port && (await runsServer(note.pid))
    if (this.ours) return // started meanwhile, and the note is its own
    if (left) this.adopted = note.pid
    else this.dropNote()
    this.engine.tellSoon()
  }

  /** Answers whether it answers. Callers share one start. */
  start(): Promise<boolean> {
    this.starting ??= this.bringUp().finally(() => {
      this.starting = undefined
      this.engine.tell()
    })
    return this.starting
  }

  private async bringUp(): Promise<boolean> {
    await this.stopping
    const { installed } = this.engine.installation
    if (!installed) return false
    if (await this.checkHealth()) return true
    if (!existsSync(venvPythonPath(installed.dir))) {
      this.error = translate('Kilnor 的 Python 环境不见了：在设置里重新安装一次（模型文件不会重新下载）')
      return false
    }
    this.error = undefined
    this.engine.tell()
    const printed = this.output.fromNow()
    // A server of ours that is only slow to answer is waited for: a second one would find its port taken.
    const ours = this.ours ?? this.launch(installed)
    for (const until = Date.now() + longestStart; Date.now() < until; await Promise.race([pause(500), ours.ended])) {
      if (this.ours !== ours || ours.stoppedByUs) return false
      if (!(await this.checkHealth())) continue
      log('kilnor: its server answers')
      return true
    }
    this.error = translate('Kilnor 一分半钟还没响应：{0}', lastWords(printed()))
    await this.stop()
    return false
  }

  private launch(installed: KilnorInstallRecord): OurProcess {
    const { dir, model } = installed
    const { port } = this
    const idle = Math.max(0, Math.round(this.engine.around.settings().kilnor?.idleMin ?? 30)) || 0
    const args = [
      join(dir, 'serve', 'server.py'),
      ...['--engine', 'kilnor', '--config', join(dir, launchConfigName(installed)), '--port', String(port)],
      ...['--lazy', '--fit-max-tokens'],
      ...(idle > 0 ? ['--idle-unload', String(idle * 60)] : []),
    ]
    log('kilnor: starting its server', { dir, model, port, idle })
    const file = new RunLog(this.engine.logPath('server'))
    const printed = this.output.fromNow()
    const ours: OurProcess = startPython(venvPythonPath(dir), args, {
      cwd: dir,
      onOutput: text => {
        file.write(text)
        this.output.add(text)
      },
    })
    this.ours = ours
    this.adopted = undefined
    this.writeNote({ pid: ours.child.pid, port })
    void ours.ended.then(ending => {
      file.close()
      this.noteEnd(ours, ending, printed())
    })
    return ours
  }

  private noteEnd(ours: OurProcess, { code, signal, failure }: Ending, printed: string): void {
    log('kilnor: its server ended', { code, signal, failure })
    if (ours.stoppedByUs) return
    void killProcessTree(ours.child) // the model runs in a program of its own, which would keep the graphics card
    if (failure) this.error = translate('Kilnor 没能启动：{0}', failure)
    else if (code !== 0) {
      this.error = translate('Kilnor 停了（退出码 {0}）：{1}', code ?? signal ?? '', lastWords(printed))
    }
    this.forgetProcess()
  }

  /** False when no server of ours runs: the user's own is left alone. */
  stop(): Promise<boolean> {
    this.stopping ??= this.bringDown().finally(() => {
      this.stopping = undefined
    })
    return this.stopping
  }

  private async bringDown(): Promise<boolean> {
    const { ours, adopted } = this
    if (ours || adopted) this.stops++
    if (ours) {
      log('kilnor: stopping its server')
      ours.stoppedByUs = true
      await killProcessTree(ours.child)
    } else if (adopted) {
      log('kilnor: stopping its server', `(left from before, ${adopted})`)
      await endLeftServer(adopted)
    } else return false
    this.forgetProcess()
    return true
  }

  private forgetProcess(): void {
    this.ours = undefined
    this.adopted = undefined
    this.health = null
    this.dropNote()
    this.engine.tell()
  }

  private writeNote(note: object): void {
    try {
      writeFileSync(this.noteFile, JSON.stringify(note))
    } catch {
      // The next run would take the server for the user's own, and leave it running.
    }
  }

  private dropNote(): void {
    try {
      deleteFile(this.noteFile)
    } catch {
      // The next run checks what it says before believing it.
    }
  }
}

/** Null for some other program that has the port. */
function healthIn(body: unknown): KilnorHealth | null {
  if (!isRecord(body) || !(body.service === 'kilnor' || 'loaded' in body)) return null
  const { loaded, model, max_context, images } = body
  return { loaded: Boolean(loaded), model: asText(model), context: Number(max_context) || 0, images: Boolean(images) }
}

function lastWords(printed: string): string {
  return lastLine(printed) || translate('详情在日志里')
}

const keptOutput = 65_536

/** The end of all that the server has printed in this run of ours. */
class ServerOutput {
  private tail = ''
  private length = 0

  add(text: string): void {
    this.tail = (this.tail + text).slice(-keptOutput)
    this.length += text.length
  }

  /** Answers a function that tells what has come since. */
  fromNow(): () => string {
    const start = this.length
    return () => (this.length === start ? '' : this.tail.slice(start - this.length))
  }
}
