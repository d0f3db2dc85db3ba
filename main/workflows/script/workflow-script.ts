import { isRecord, listOf } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { type ObjectLiteral, readObjectLiteral } from './object-literal'
import { blankCommentsAndStrings, ScriptFault, skipSpaceAndComments } from './source-text'

/** What a script says of itself in its first statement. */
export interface WorkflowMeta {
  /** A saved workflow is run as "/name". */
  name: string
  description: string
  phases: WorkflowPhase[]
  whenToUse?: string
}

export interface WorkflowPhase {
  title: string
  detail?: string
}

/** Fit for a command, and for the name of a file. */
const namePattern = /^[\w\u0080-\uffff][\w.\u0080-\uffff-]{0,63}$/

interface MetaStatement extends Pick<ObjectLiteral, 'places'> {
  meta: WorkflowMeta
  start: number
  end: number
}

/** Throws a `ScriptFault`, as do the others here. */
export function parseWorkflowMeta(script: string): MetaStatement {
  const start = skipSpaceAndComments(script, 0) // a byte-order mark is white space too
  const opening = /^export\s+const\s+meta\s*=\s*/.exec(script.slice(start))?.[0]
  if (!opening) {
    throw new ScriptFault(
      'the script must start with `export const meta = { name, description }` (its first statement)',
    )
  }
  const { value, end, places } = readObjectLiteral(script, start + opening.length)
  const meta = metaOf(value)
  const next = skipSpaceAndComments(script, end)
  if (script[next] === ';') return { meta, places, start, end: next + 1 }
  if (next < script.length && !/[\r\n]/.test(script.slice(end, next))) {
    throw new ScriptFault('`export const meta = { … }` must end there (a ; or a new line after it)')
  }
  return { meta, places, start, end }
}

const refusedStatements: [RegExp, reason: string][] = [
  [
    /(?<![\w$.])(?:import|require)\s*\(|(?<![^;\n])[ \t]*import\s+[\w{*"']/,
    "a workflow can't load modules (import / require): it is plain JavaScript. Put work that needs a library in an agent's task.",
  ],
  [/(?<![^;\n])[ \t]*export\s/, 'only `export const meta` may be exported: the rest of the script is its body'],
]

/** The script as code for the sandbox, with every line at its number. Its syntax is for the sandbox to check. */
export function compileWorkflowScript(script: string): { meta: WorkflowMeta; code: string } {
  const { meta, start, end } = parseWorkflowMeta(script)
  const body = blankCommentsAndStrings(script.slice(end))
  for (const [statement, reason] of refusedStatements) {
    const at = body.search(statement)
    if (at < 0) continue
    const line = script.slice(0, end + at).split('\n').length
    throw new ScriptFault(`line ${line}: ${reason}`)
  }
  // With the semicolon, a body that begins with a bracket doesn't continue the literal.
  const statements = `${script.slice(0, start)}${script.slice(start + 'export'.length, end)};${script.slice(end)}`
  return { meta, code: `(async () => { ${statements}\n})().then(__done, __fail)` }
}

/** The same script under another name. */
export function renameWorkflowScript(script: string, name: string): string {
  if (!namePattern.test(name)) throw new ScriptFault(translate('名字里只能有文字、数字、- 和 _'))
  const place = parseWorkflowMeta(script).places.get('name')
  return place ? script.slice(0, place.start + 1) + name + script.slice(place.end - 1) : script
}

function metaOf({ name: written, description, phases, whenToUse }: Record<string, unknown>): WorkflowMeta {
  const name = typeof written === 'string' ? written.trim() : ''
  if (!name) throw new ScriptFault('meta needs a name')
  if (!namePattern.test(name)) {
    throw new ScriptFault(`meta.name "${name}" — use letters, digits, - and _ (it becomes /<name>)`)
  }
  return {
    name,
    description: typeof description === 'string' ? description.trim() : '',
    phases: listOf(phases).flatMap(phaseOf).slice(0, 40),
    ...(typeof whenToUse === 'string' && whenToUse && { whenToUse }),
  }
}

function phaseOf(entry: unknown): WorkflowPhase[] {
  const { title, detail } = isRecord(entry) ? entry : { title: entry, detail: null }
  return typeof title === 'string' ? [{ title, ...(typeof detail === 'string' && { detail }) }] : []
}
