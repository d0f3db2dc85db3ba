/*
 * Checks reading, compiling and renaming of workflow scripts through their exported functions.
 * Scripts are mostly put together by `withMeta`, and where the outcome matters the compiled code
 * is really run, with `new Function` supplying `__done` and `__fail`. JavaScript itself thus
 * serves as the measure of what the hand-written reader should accept.
 */
import { expect, test } from 'vitest'
import { compileWorkflowScript, parseWorkflowMeta, renameWorkflowScript } from './workflow-script'

const withMeta = (literal: string, body = '') => `export const meta = ${literal}\n${body}`

test('the meta is read as JavaScript would read it', () => {
  // The odd entries each probe a rule: the name gets trimmed, `whenToUse` under `__proto__` must
  // not reach the meta, the commented-out name is skipped, and the phases `3` and `{}` drop out
  // for want of a text title.
  const literal = `{
    // what it is called
    'name': " 调研-1.0 ", __proto__: { whenToUse: 'never' }, 3: [-0x1f, .5, 1e3, true, null,],
    description: 'a\\x41\\u0042\\u{1F600}\\t\\'\\q\\
z' /* , name: 'other' */,
    phases: ['One', { title: \`Two\nlines\`, detail: 'more' }, 3, {}],
  }`
  // The engine evaluates the same literal, so the escapes are compared with its own reading and
  // not with a copy typed by hand.
  const { description } = new Function(`return ${literal}`)()
  expect(parseWorkflowMeta(`\ufeff/* first */ ${withMeta(literal)}`).meta).toEqual({
    name: '调研-1.0',
    description,
    phases: [{ title: 'One' }, { title: 'Two\nlines', detail: 'more' }],
  })
})

test.each([
  ['return 1', 'must start with'],
  [withMeta('makeMeta()'), 'must be an object literal'],
  [withMeta('{ name: "a" + "b" }'), 'no expressions'],
  [withMeta('{ name: other }'), 'no names, calls or functions'],
  [withMeta('{ name }'), '"name" needs a value'],
  [withMeta('{ name: `$\u007bx}` }'), 'read as written'],
  [withMeta('{ ...rest }'), 'no ... in meta'],
  [withMeta('{ [key]: 1 }'), 'no computed keys'],
  [withMeta('{ name() {} }'), 'no methods'],
  [withMeta('{ name: "a\n" }'), 'past the end of its line'],
  [withMeta('{ name: "\\u{110000}" }'), 'a bad \\u escape'],
  [withMeta('{ name: "a", phases: ['), 'a value was expected'],
  [withMeta(`{ name: "a", b: ${'['.repeat(100_000)} }`), 'nested too deeply'],
  [withMeta(`{ name: "a", b: "${'x'.repeat(70_000)}" }`), 'too long'],
  [withMeta('{ description: "a" }'), 'needs a name'],
  [withMeta('{ name: "../a" }'), 'use letters, digits'],
  [withMeta('{ name: "a" } || run()'), 'must end there'],
  [withMeta('{ name: "a" }', 'const fs = require ("fs")'), "line 2: a workflow can't load modules"],
  [withMeta('{ name: "a" }', 'log(`\n$\u007bawait import("fs")}`)'), "line 3: a workflow can't load modules"],
  [withMeta('{ name: "a" }', 'log(1)\n  import fs from "fs"'), "line 3: a workflow can't load modules"],
  [withMeta('{ name: "a" }', '/* a\n */ export function run() {}'), 'line 3: only `export const meta`'],
])('refused: %#', (script, reason) => {
  expect(() => compileWorkflowScript(script)).toThrow(reason)
})

test('what only looks like a module may stand in texts and comments, and a body may begin with a bracket', async () => {
  // The leading `[1]` would index into the meta literal if compiling didn't put a semicolon
  // between them. The quote inside `/"/` must not open a string.
  const body =
    '[1].map(n => n) // require("a")\nconst quote = /"/\n/* import(b) */ return `\nexport it` + "\\"import(c)"'
  const { code } = compileWorkflowScript(withMeta('{ name: "a" }', body))
  // A body that throws rejects the promise through `__fail`, and so fails the test.
  const result = new Promise((done, fail) => new Function('__done', '__fail', code)(done, fail))
  expect(await result).toBe('\nexport it"import(c)')
})

test.each([
  // Each is JavaScript that says the word in a text only.
  'return `Read $\u007b["a"].map(f => `$\u007bf}:\n import ($\u007b{ f }.f}) }`).join("")}\nexport all`',
  'return "```json\\n[1]```".replace(/```\\w*|[/`"]/g, "") + " require("',
  'let i = 4; const half = i++ / 2; return `$\u007bhalf / 2} require(` // `',
  'const quoted = text => /^[`\'"]/.test(text); return `import("a") $\u007bquoted("`")}`',
])('a script may speak of modules: %s', async body => {
  const { code } = compileWorkflowScript(withMeta('{ name: "a" }', body))
  const result = await new Promise((done, fail) => new Function('__done', '__fail', code)(done, fail))
  expect(result).toMatch(/import|require/)
})

test('long nonsense takes no longer than a long script', () => {
  // Each fragment opens something and rarely closes it, which is where a backtracking pattern
  // would become slow. Compiling doesn't judge syntax, so none of them throws.
  for (const nonsense of ['/[', '`$\u007b', '"\\', '/*', "'", '{}/', '`\\', 'a/']) {
    expect(() => compileWorkflowScript(withMeta('{ name: "a" }', nonsense.repeat(100_000)))).not.toThrow()
  }
})

test('renaming changes the name and nothing that looks like it', () => {
  // Three places look like the name, but only the value of the top-level key may change.
  const script = (name: string) => withMeta(`{ description: "name: 'x'", phases: [{ name: 'y' }], name: '${name}' }`)
  expect(renameWorkflowScript(script('old'), 'new')).toBe(script('new'))
  expect(() => renameWorkflowScript(script('old'), "a'b")).toThrow('只能有文字')
})
