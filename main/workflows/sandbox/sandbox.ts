import type { QuickJSRuntime } from 'quickjs-emscripten'
import type { FromScript, ThreadData, ToScript } from './messages'
import { ScriptContext } from './script-context'

type Answer = (ok: boolean, payload: string) => void

/** In characters. What a script hands over leaves its own bounded memory for the program's. */
const longestMessage = 8_000_000
const mostHandedOver = 128_000_000
/** The prelude cuts phases and log lines, but with functions that a script can replace. */
const longestRemark = 30_000

/** So long a script may go on after its end, which shows whether it would ask for more. */
const afterwordMs = 100

/** The script of one run and those that it runs in turn, each in a context of its own. */
export class Sandbox {
  private readonly contexts: ScriptContext[] = []
  /** The requests that the run has not answered yet. */
  private readonly asked = new Map<number, Answer>()
  /** Ends of nested scripts. They are told once the engine has returned, which is not to be entered twice. */
  private readonly ends: (() => void)[] = []
  private lastId = 0
  private handedOver = 0
  private budget: number | null = null
  private spent = 0
  private ended = false
  /** Of the run, until it is told. */
  private result: string | null = null
  /** Something was asked for after the end. */
  private early = false

  constructor(
    private readonly runtime: QuickJSRuntime,
    private readonly start: ThreadData,
    private readonly post: (message: FromScript) => void,
  ) {}

  hear(message: ToScript): void {
    if (this.ended) return
    if (message.t === 'start') {
      this.budget = message.budget && Math.round(message.budget)
      this.runWorkflowScript(this.start.code, message.args, (ok, payload) => this.end(ok, payload))
    } else if (message.t === 'spent') {
      this.spent = message.n
      for (const context of this.contexts) context.setSpent(message.n)
    } else {
      const answer = this.asked.get(message.id)
      this.asked.delete(message.id)
      if (message.t === 'result') answer?.(message.ok, message.payload)
      else this.runWorkflowScript(message.script, message.args, (...end) => this.ends.push(() => answer?.(...end)))
    }
    this.runJobs()
  }

  private runWorkflowScript(code: string, args: string | null, onEnd: Answer): void {
    const isNested = this.contexts.length > 0
    let settled = false
    const settle: Answer = (ok, payload) => {
      if (!settled) onEnd(ok, payload)
      settled = true
    }
    const bridge = (kind: string, data: string) => {
      if (settled || this.ended) {
        this.early ||= kind === 'agent' || kind === 'workflow'
        return 'the workflow is ending'
      }
      const isRemark = kind === 'phase' || kind === 'log' || kind === 'fault'
      const excess = isRemark ? null : this.weigh(data)
      if (kind === 'done' || kind === 'fail') settle(kind === 'done' && !excess, excess ?? data)
      if (isRemark && data.length <= longestRemark) this.post({ t: kind, data })
      if (kind !== 'agent' && kind !== 'workflow') return 0
      if (kind === 'workflow' && isNested) {
        return "workflow() can only be used one level deep: a workflow run by another can't run one itself"
      }
      return excess ?? this.ask(kind, data, (id, ok, payload) => context.deliver(id, ok, payload))
    }
    const context: ScriptContext = new ScriptContext(this.runtime, bridge, this.budget, args)
    this.contexts.push(context)
    context.setSpent(this.spent)
    const failure = this.withinLimit(() => context.run(code))
    if (failure) settle(false, failure)
  }

  private ask(t: 'agent' | 'workflow', data: string, deliver: ScriptContext['deliver']): number {
    const id = ++this.lastId
    this.asked.set(id, (ok, payload) => deliver(id, ok, payload))
    this.post({ t, id, data })
    return id
  }

  /** Why it is too much, or null. */
  private weigh({ length }: string): string | null {
    if (length > longestMessage) return `${length} characters are too many for one task or result`
    this.handedOver += length
    return this.handedOver > mostHandedOver ? 'the script has handed over more text than one run may' : null
  }

  private withinLimit(run: () => string | null): string | null {
    const { openingLimitMs } = this.start
    const deadline = Date.now() + openingLimitMs
    let isLate = false
    this.runtime.setInterruptHandler(() => (isLate = Date.now() > deadline))
    const failure = run()
    this.runtime.removeInterruptHandler()
    return isLate ? `the script ran for more than ${openingLimitMs / 1000} s before its first await` : failure
  }

  /** Lets every script go on until it waits again. With no request open, nothing could ever wake them. */
  private runJobs(): void {
    while (!this.ended && (this.ends.length > 0 || this.runtime.hasPendingJob())) {
      this.ends.shift()?.()
      this.runtime.executePendingJobs(1).dispose()
    }
    if (this.asked.size === 0) this.end(false, 'the script ended without returning')
    if (this.result !== null) this.tellResult(this.result)
  }

  private end(ok: boolean, payload: string): void {
    if (this.ended) return
    this.ended = true
    if (ok) this.result = payload
    else this.post({ t: 'fail', payload })
  }

  private tellResult(payload: string): void {
    const deadline = Date.now() + afterwordMs
    this.runtime.setInterruptHandler(() => Date.now() > deadline)
    while (!this.early && Date.now() < deadline && this.runtime.hasPendingJob()) {
      this.runtime.executePendingJobs(1).dispose()
    }
    this.post({ t: 'done', payload, early: this.early })
    this.result = null
  }
}
