import { Postponed } from '../../../shared/pacing/postponed'
import type { ModelCall } from '../model-call'

const argumentsEvery = 180

/** The cards of calls that are still being written: their arguments are shown as they grow, but not letter by letter. */
export class ToolCards {
  private readonly names: Set<string>
  private readonly grown = new Map<string, string>()
  private readonly telling = new Postponed(() => this.flush(), argumentsEvery)

  constructor(
    private readonly call: Pick<ModelCall, 'tools' | 'noCalls' | 'emit'>,
    /** Tools of the service that have cards too. */
    more: readonly string[] = [],
  ) {
    const names = call.tools.flatMap(tool => (tool.type === 'function' ? tool.function.name : []))
    this.names = new Set(call.noCalls ? [] : [...names, ...more]) // one that is made all the same never runs
  }

  has(name: string): boolean {
    return this.names.has(name)
  }

  /** All arguments of a call so far. */
  grow(id: string, args: string): void {
    this.grown.set(id, args)
    this.telling.soon()
  }

  /** The turn shows the whole arguments when it runs the call. */
  close(): void {
    this.telling.cancel()
  }

  private flush(): void {
    for (const [id, args] of this.grown) this.call.emit({ type: 'tool_args', id, args })
    this.grown.clear()
  }
}
