import type { ToolCall } from '../../../shared/tools/tool'
import { toolFacts } from '../../../shared/tools/tool-facts'

/** Notices a model that makes the same call over and over. */
export class RepeatGuard {
  /** Calls refused so far. */
  refused = 0
  private readonly made = new Map<string, number>()

  /** `allowed`: how often the same call may be made. */
  constructor(private readonly allowed: number) {}

  /** Counts the call. False when it has been made too often. */
  allows({ name, arguments: text }: ToolCall): boolean {
    const key = `${name}\0${toolFacts(name)?.writes ? compact(text) : text.replace(/\s/g, '')}`
    const before = this.made.get(key) ?? 0
    this.made.set(key, before + 1)
    return before < this.allowed
  }

  /** Something has changed: the same call may bring something new. */
  forget(): void {
    this.made.clear()
  }
}

/** Without white space, but for that inside its texts. */
function compact(json: string): string {
  try {
    return JSON.stringify(JSON.parse(json))
  } catch {
    return json // such a call is refused anyway
  }
}
