import type { QuickJSContext, QuickJSHandle, QuickJSRuntime } from 'quickjs-emscripten'
import prelude from './prelude.js?raw'

/** Takes what a script says or asks. Answers the id of a request, or the reason for refusing it. */
export type Bridge = (kind: string, data: string) => number | string

/** One script's world: the language's own objects and the prelude's. Only texts and numbers go in and out. */
export class ScriptContext {
  private readonly context: QuickJSContext
  /** What the prelude lets us call. */
  private readonly inlets: QuickJSHandle

  constructor(runtime: QuickJSRuntime, bridge: Bridge, budget: number | null, args: string | null) {
    const context = runtime.newContext()
    this.context = context
    const call = context.newFunction('call', (kind, data) =>
      this.handleOf(bridge(context.getString(kind), context.getString(data))),
    )
    const setUp = context.evalCode(prelude, 'prelude', { type: 'global' }).unwrap()
    const given = [call, this.handleOf(budget ?? 0), this.handleOf(args ?? 'null')]
    this.inlets = context.callFunction(setUp, context.undefined, given).unwrap()
  }

  /** Runs code up to its first `await`. Answers why it could not. */
  run(code: string): string | null {
    return syntaxErrorIn(this.context, code) ?? failureOf(this.context, code, {})
  }

  deliver(id: number, ok: boolean, payload: string): void {
    this.tell('deliver', id, Number(ok), payload)
  }

  setSpent(tokens: number): void {
    this.tell('setSpent', tokens)
  }

  private tell(inlet: string, ...values: (number | string)[]): void {
    const handles = values.map(value => this.handleOf(value))
    this.context.callMethod(this.inlets, inlet, handles).unwrap().dispose()
    for (const handle of handles) handle.dispose()
  }

  private handleOf(value: number | string): QuickJSHandle {
    return typeof value === 'number' ? this.context.newNumber(value) : this.context.newString(value)
  }
}

export function syntaxErrorIn(context: QuickJSContext, code: string): string | null {
  const failure = failureOf(context, code, { compileOnly: true })
  return failure && `Syntax error in the workflow script: ${failure}`
}

function failureOf(context: QuickJSContext, code: string, options: { compileOnly?: boolean }): string | null {
  const { error } = context.evalCode(code, 'workflow.js', { type: 'global', ...options })
  if (!error) return null
  const { message = 'it threw before it began', lineNumber } = Object(context.dump(error))
  return lineNumber ? `${message} (line ${lineNumber})` : String(message)
}
