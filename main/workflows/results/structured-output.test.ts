/*
 * Makes sure that whatever form a script asks for, the tool's parameters are described as a plain
 * object, and that arguments of that form are accepted.
 */
import { expect, test } from 'vitest'
import type { SubRun, ToolRun } from '../../chat'
import { offerStructuredOutput } from './structured-output'

const fields = { properties: { a: { type: 'string' } } }

test.each([
  [fields, { a: 'x' }],
  [{ type: 'array' }, { value: [] }],
  [{ type: 'array', items: { $ref: '#/$defs/item' }, $defs: { item: fields } }, { value: [] }],
  [{ ...fields, type: 'object', anyOf: [{ required: ['a'] }, { required: ['b'] }] }, { value: { b: 1 } }],
])('a service takes %j as the arguments of a tool', async (schema, args) => {
  const answer = { schema, tries: 0, nudges: 0 }
  // References such as "#/$defs/item" are resolved from the top, so the definitions must reappear
  // there when the schema is wrapped in "value".
  const referred = '$defs' in schema && { $defs: schema.$defs }
  const { tools, run } = offerStructuredOutput({} as SubRun, answer, schema)
  // The keys of the arguments tell whether wrapping is expected: { value: [] } demands a "value"
  // property, { a: 'x' } the schema's own.
  const properties = Object.fromEntries(Object.keys(args).map(key => [key, expect.anything()]))
  expect(tools).toMatchObject([{ function: { parameters: { type: 'object', properties, ...referred } } }])
  expect(await run({ args } as unknown as ToolRun)).toMatchObject({ ok: true })
})
