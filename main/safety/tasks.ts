/*
 * Finds the task file that belongs to a program and turns its text into the shell lines that the
 * asked tasks run. Text that reads as JSON is looked up by task name; all other text goes through
 * `readRules`, which takes it as rules with targets, needs and indented lines.
 */
import { fieldsOf, jsonIn, valueText } from '../../shared/basics/values'
import type { Script } from './line'

/** The files that say what a program's tasks do. */
const taskFiles: [programs: RegExp, file: RegExp][] = [
  [/^(?:npm|pnpm|yarn|bun)$/, /^package\.json$/],
  [/^composer$/, /^composer\.json$/],
  [/^deno$/, /^deno\.jsonc?$/],
  [/^g?make$/, /^(?:gnu)?makefile$/i],
  [/^just$/, /^\.?justfile$/i],
]

export const taskFileOf = (program: string) => taskFiles.find(([programs]) => programs.test(program))?.[1]

/** What they do, as lines for the shell, with what has to be done before them. */
export function readTasks(text: string, tasks: readonly string[]): Pick<Script, 'text' | 'builds'> {
  const json = jsonIn(text)
  if (json === undefined) return readRules(text, tasks)
  // A name that stands in both keeps its entry from `tasks`.
  const known = { ...fieldsOf(fieldsOf(json).scripts), ...fieldsOf(fieldsOf(json).tasks) }
  const names = tasks.flatMap(task => [`pre${task}`, task, `post${task}`])
  return { text: names.flatMap(name => [known[name]].flat().map(valueText)).join('\n') }
}

function readRules(text: string, tasks: readonly string[]) {
  const values = new Map<string, string>()
  const rules = new Map<string, { needs: string[]; lines: string[] }>()
  const filledIn = (line: string) =>
    line
      // `$(SRC:.c=.o)` and `$(patsubst %.c,%.o,$(SRC))` stand for all files with that end.
      .replace(/\$\((?:\w+:[^=()]*=|patsubst [^,]*,)%?([^,()]*)(?:,(?:[^()]|\([^()]*\))*)?\)/g, '*$1')
      .replace(/\$[({](\w+)[)}]/g, (whole, name) => values.get(name) ?? whole)
  // Takes indented lines that come before the first target; it is never put into `rules`, so they
  // are dropped.
  let rule = { needs: [''], lines: [''] }
  for (const line of text.replace(/\\\n/g, ' ').split('\n')) {
    const [, name, value = ''] = /^(\w+)\s*[:?+]{0,2}=\s*(.*)/.exec(line) ?? []
    const [, targets, needs = ''] = /^([^\s#:=][^#:=]*):(?!=)([^#=]*)/.exec(line) ?? []
    if (name) values.set(name, value)
    else if (/^\s+\S/.test(line)) rule.lines.push(line.replace(/^\s*[@+-]*\s*/, ''))
    else if (targets) {
      rule = { needs: filledIn(needs).split(/\s+/), lines: [] }
      // Targets of one line share one object, so the lines pushed later reach all of them.
      for (const target of filledIn(targets).split(/\s+/)) rules.set(target, rule)
    }
  }
  const [first = ''] = [...rules.keys()].filter(name => !name.startsWith('.'))
  const done = new Set(tasks.length > 0 ? tasks : [first])
  // A set also visits what is added during the loop, so needs of needs are followed, and a circle
  // ends.
  for (const task of done) for (const need of rules.get(task)?.needs ?? []) done.add(need)
  const lines = [...done].flatMap(task => rules.get(task)?.lines ?? [])
  // Twice, for values that name other variables: with `A = $(B)` and `B = x`, `$(A)` becomes
  // `$(B)`, then `x`.
  const read = lines.map(line => filledIn(filledIn(line)).replaceAll('$$', '$'))
  return { text: read.join('\n'), builds: [...rules.keys()] }
}
