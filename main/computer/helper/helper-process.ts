import type { ChildProcess } from 'node:child_process'
import { createInterface } from 'node:readline'
import type { HelperEventLine, HelperReplyLine } from '../../../desktop'
import { isRecord, jsonIn } from '../../../shared/basics/values'
import { within } from '../../../shared/pacing/within'
import { log, spawnGuarded } from '../../shell'

interface HelperProcessOptions {
  /** Answers the path of the program, which is a script. */
  install(): string
  args?: string[]
  onEvent?(line: HelperEventLine): void
  /** The child has ended without being asked to. */
  onLost?(): void
}

interface Wait {
  resolve(reply: HelperReplyLine): void
  reject(error: Error): void
}

const startsInAMinute = 4
const exitPatienceMs = 800

/** One instance of the helper program. It starts with the first request, and again with the first after its end. */
export class HelperProcess {
  private child: ChildProcess | null = null
  private next = 1
  private readonly waits = new Map<number, Wait>()
  private starts: number[] = []

  constructor(private readonly options: HelperProcessOptions) {}

  /** Resolves with the reply, also when that is a refusal. */
  async ask(command: string, args: readonly unknown[] = [], timeoutMs = 8000): Promise<HelperReplyLine> {
    const child = this.child ?? this.start()
    const id = this.next++
    const words = args.map(arg => (typeof arg === 'number' ? Math.round(arg) : arg))
    const reply = new Promise<HelperReplyLine>((resolve, reject) => {
      this.waits.set(id, { resolve, reject })
      child.stdin?.write(`${[id, command, ...words].join(' ')}\n`)
    })
    const late = () => {
      throw new Error('timeout')
    }
    return within(timeoutMs, reply, late).finally(() => this.waits.delete(id))
  }

  get running(): boolean {
    return this.child !== null
  }

  /** Asks the child to quit, and kills it when it doesn't. */
  async stop(): Promise<void> {
    const { child } = this
    if (!child) return
    this.child = null
    child.stdin?.end('0 exit\n')
    const timer = setTimeout(() => child.kill('SIGKILL'), exitPatienceMs)
    await new Promise(resolve => child.on('close', resolve))
    clearTimeout(timer)
  }

  kill(): void {
    this.child?.kill('SIGKILL')
    this.child = null
  }

  private start(): ChildProcess {
    const { install, args = [] } = this.options
    this.starts = this.starts.filter(start => Date.now() - start < 60_000)
    if (this.starts.length >= startsInAMinute) throw new Error('the helper keeps stopping')
    this.starts.push(Date.now())

    const child = spawnGuarded(process.execPath, [install(), ...args], { stdio: 'pipe' })
    this.child = child
    if (child.stdout) createInterface({ input: child.stdout }).on('line', line => this.hear(line.trim()))
    child.stderr?.on('data', chunk => log('hands stderr:', String(chunk).trim().slice(0, 300)))
    child.stdin?.on('error', () => {}) // its exit tells the rest
    child.on('error', error => {
      log('hands: failed to start', error.message)
      this.lose(child, 'helper failed')
    })
    child.on('exit', (code, signal) => {
      log('hands: exited', args.join(' '), code, signal)
      if (this.lose(child, 'helper exited')) this.options.onLost?.()
    })
    return child
  }

  private hear(text: string): void {
    if (!text) return
    const line = jsonIn(text)
    if (line === undefined) log('hands: unreadable line', text.slice(0, 200))
    if (!isRecord(line)) return
    if (line.ev) this.options.onEvent?.({ ev: String(line.ev) })
    else if (typeof line.id === 'number') {
      const reply = line.ok ? asTheirs(line) : line // a failure is told in our helper's own words
      this.waits.get(line.id)?.resolve({ ...reply, id: line.id, ok: !!line.ok })
    }
  }

  private lose(child: ChildProcess, message: string): boolean {
    if (child !== this.child) return false
    this.child = null
    for (const { reject } of this.waits.values()) reject(new Error(message))
    return true
  }
}

/** Titles and names are the words of others. On one line, and without our quotation marks, they can't pass for ours. */
function asTheirs<T>(told: T): T {
  const tame = (value: unknown) =>
    typeof value === 'string' ? value.replace(/[\p{Cc}\u2028\u2029]+/gu, ' ').replaceAll('"', "'") : value
  return JSON.parse(JSON.stringify(told), (_, value) => tame(value))
}
