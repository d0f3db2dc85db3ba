/*
 * Pins down the validator by its exact messages, since these are what a model gets to read. A
 * table pairs each schema with one value that passes and one that fails, and two further tests
 * cover the cap on faults and the search for schemas that nothing can match.
 */
import { expect, test } from 'vitest'
import { checkSchemaSatisfiable, validateJsonSchema } from './json-schema'

const score = { type: 'object', properties: { score: { type: 'integer', minimum: 0 } }, required: ['score'] }

// The rows with "toString" and "constructor" guard against inherited names: {} has a toString
// through its prototype, yet the key must count as missing. In the allOf row "(" is no pattern and
// fails nothing, while "^a\-" is refused with the u flag and works only without it.
test.each<[schema: object, good: unknown, bad: unknown, errors: string[]]>([
  [{ type: ['string', 'null'], minLength: 2 }, null, 3, ['$: expected string or null, got number']],
  [
    { properties: { items: { items: score, maxItems: 2 } } },
    { items: [{ score: 0 }] },
    { items: [{ score: 3.5 }, {}, { score: -1 }] },
    [
      '$.items: more than 2 items',
      '$.items[0].score: expected integer, got number',
      '$.items[1]: missing "score"',
      '$.items[2].score: less than 0',
    ],
  ],
  [{ required: ['toString'] }, { toString: 1 }, {}, ['$: missing "toString"']],
  [{ additionalProperties: false }, {}, { constructor: 1 }, ['$: "constructor" isn\'t allowed']],
  [{ additionalProperties: { maxLength: 1 } }, { a: 'x' }, { a: 'xx' }, ['$.a: longer than 1']],
  [{ enum: [{ a: 1, b: 2 }] }, { b: 2, a: 1 }, { a: 1 }, ['$: must be one of [{"a":1,"b":2}]']],
  [{ const: null }, null, 0, ['$: must be null']],
  [{ pattern: '^\\p{L}+$' }, '湖é', 'a1', ["$: doesn't match ^\\p{L}+$"]],
  [{ allOf: [{ pattern: '(' }, { pattern: '^a\\-' }] }, 'a-', 'b', ["$: doesn't match ^a\\-"]],
  [{ anyOf: [{ exclusiveMaximum: 1 }, { exclusiveMinimum: 2 }] }, 3, 2, ['$: matches none of anyOf']],
  [{ oneOf: [{ type: 'number' }, { type: 'integer' }] }, 1.5, 1, ['$: must match exactly one of oneOf']],
])('%j', (schema, good, bad, errors) => {
  expect([validateJsonSchema(good, schema), validateJsonSchema(bad, schema)]).toEqual([[], errors])
})

test('a model is told of eight faults at a time', () => {
  // Twenty wrong items would give twenty faults if the check didn't stop.
  expect(validateJsonSchema(Array(20).fill(1), { items: { type: 'string' } })).toHaveLength(8)
})

test('a schema that nothing can match is found at any depth', () => {
  // Requires "other" but declares only "score" and allows no further keys, so every object breaks
  // one rule or the other.
  const closed = { ...score, required: ['other'], additionalProperties: false }
  expect([score, [], { properties: { list: { items: closed } } }].map(one => checkSchemaSatisfiable(one))).toEqual([
    undefined,
    'schema must be a JSON Schema object',
    'schema.properties.list.items: the required key "other" is ruled out by additionalProperties: false',
  ])
})
