/** What the thread of a calculation runs. */
import type { QuickJSRuntime } from 'quickjs-emscripten'
import { openScriptEngine } from '../../shell/script-engine'
import { workOn } from '../../shell/work-on'

export interface Calculation {
  /** The script engine, as WebAssembly. */
  engineFile: string
  code: string
  tables: Cell[][][]
}

/** Null: there is nothing in it. It counts as 0, and "" would make a text of a sum. */
export type Cell = number | string | null

export type Outcome = { value: string } | { error: string }

const limitMs = 10_000

/** Makes the tables known to the code, and answers how to read the value that it comes to. */
const prelude = `text => {
  globalThis.tables = JSON.parse(text)
  const said = []
  const shown = value => (typeof value === 'string' ? value : JSON.stringify(value, plain))
  const plain = (_, value) => {
    if (value instanceof Map) return Object.fromEntries(value)
    if (value instanceof Set) return [...value]
    if (typeof value !== 'number') return value
    return Number.isFinite(value) ? Number(value.toPrecision(15)) : String(value)
  }
  globalThis.console = { log: (...values) => void said.push(values.map(shown).join(' ')) }
  Date.prototype.toLocaleDateString = Date.prototype.toLocaleString = () => {
    throw new Error('There are no names of days or months here: use getDay() and getMonth()')
  }
  return value => [...said, ...(value === undefined ? [] : [shown(value)])].join('\\n')
}`

function outcomeOf(runtime: QuickJSRuntime, { code, tables }: Calculation): Outcome {
  const context = runtime.newContext()
  const deadline = Date.now() + limitMs
  runtime.setInterruptHandler(() => Date.now() > deadline)
  const read = context
    .callFunction(context.evalCode(prelude).unwrap(), context.undefined, context.newString(JSON.stringify(tables)))
    .unwrap()
  // A body with a `return` is no program.
  const compiles = !context.evalCode(code, 'code', { compileOnly: true }).error
  const run = context.evalCode(compiles ? code : `(() => {\n${code}\n})()`, 'code')
  const shown = run.error ? run : context.callFunction(read, context.undefined, run.value)
  if (!shown.error) return { value: context.getString(shown.value) }
  const { name = 'Error', message = 'it failed' } = Object(context.dump(shown.error))
  return { error: Date.now() > deadline ? `it ran for more than ${limitMs / 1000} s` : `${name}: ${message}` }
}

// The engine asks this thread for the time zone. The days of a table have none: a Sunday must not become a Saturday.
Date.prototype.getTimezoneOffset = () => 0

const works = {
  calculate: async (calculation: Calculation) => outcomeOf(await openScriptEngine(calculation.engineFile), calculation),
}

export type CalculationWorks = typeof works

workOn(works)
