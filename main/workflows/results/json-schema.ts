/*
 * Checks values against a subset of JSON Schema and words each fault so that a model can mend it.
 * One recursive check walks value and schema together and adds to a single list of faults, with
 * the path growing from "$". A separate walk looks at the schema alone and reports the first
 * contradiction between required keys and closed objects.
 */
import { isDeepStrictEqual } from 'node:util'
import { fieldsOf, isRecord, listOf } from '../../../shared/basics/values'

/** The part of JSON Schema in which scripts describe the results of their agents. Other keywords are ignored. */

export type Schema = Record<string, unknown>

/** A model mends a few at a time. */
const mostErrors = 8

/** What is wrong with a value, each fault with its path. Empty when it matches. */
export function validateJsonSchema(value: unknown, schema: unknown): string[] {
  const errors: string[] = []
  check(value, schema, '$', errors)
  return errors
}

/** Why no value could ever match. Found before an agent is paid for trying. */
export function checkSchemaSatisfiable(schema: unknown, path = 'schema'): string | undefined {
  // Reached only for the outermost schema, as the recursion below skips parts that aren't objects.
  if (!isRecord(schema)) return `${path} must be a JSON Schema object`
  const properties = propertiesOf(schema)
  // Only a closed object can rule out a required key, so for others there is nothing to search.
  const required = schema.additionalProperties === false ? listOf(schema.required) : []
  const excluded = required.find(key => !Object.hasOwn(properties, String(key)))
  // Compared with undefined, because an empty string is a possible key too.
  if (excluded !== undefined) {
    return `${path}: the required key "${excluded}" is ruled out by additionalProperties: false`
  }
  const parts = Object.entries(properties).map(([key, part]) => [`properties.${key}`, part])
  // Goes down through `properties` and `items` only; contradictions inside anyOf, oneOf or allOf
  // aren't looked for.
  return [...parts, ['items', schema.items]]
    .map(([name, part]) => (isRecord(part) ? checkSchemaSatisfiable(part, `${path}.${name}`) : undefined))
    .find(Boolean)
}

function check(value: unknown, schema: unknown, path: string, errors: string[]): void {
  // No further check begins once the list is full. A schema that isn't an object, such as absent
  // `items`, accepts everything.
  if (errors.length >= mostErrors || !isRecord(schema)) return
  const fault = (text: string) => void errors.push(`${path}: ${text}`)
  // typeof calls null and arrays "object", so both are told apart first.
  const type = value === null ? 'null' : Array.isArray(value) ? 'array' : typeof value
  const types = typeof schema.type === 'string' ? [schema.type] : listOf(schema.type)
  // 3 has the type "number" and passes as "integer" through Number.isInteger; 3.5 doesn't, and is
  // reported as "got number".
  if (types.length > 0 && !types.includes(type) && !(types.includes('integer') && Number.isInteger(value))) {
    fault(`expected ${types.join(' or ')}, got ${type}`)
    // With the wrong type the other keywords would only add noise, so one fault is enough.
    return
  }
  if (Array.isArray(schema.enum) && !schema.enum.some(member => isEqual(member, value))) {
    fault(`must be one of ${JSON.stringify(schema.enum).slice(0, 200)}`)
  }
  // An absent `const` is undefined, whereas null is a real value to compare with.
  if (schema.const !== undefined && !isEqual(schema.const, value)) fault(`must be ${JSON.stringify(schema.const)}`)
  // Strings and arrays are measured by length, numbers by themselves. Other types have no entry in
  // `bounds`, so their size is never used.
  const size = typeof value === 'string' || Array.isArray(value) ? value.length : value
  for (const [keyword, breaks, words, unit = ''] of bounds[type] ?? []) {
    const bound = schema[keyword]
    if (typeof bound === 'number' && breaks(Number(size), bound)) fault(`${words} ${bound}${unit}`)
  }
  if (typeof value === 'string' && !fitsPattern(value, schema.pattern)) fault(`doesn't match ${schema.pattern}`)
  if (Array.isArray(value)) for (const [i, item] of value.entries()) check(item, schema.items, `${path}[${i}]`, errors)
  if (isRecord(value)) checkMembers(value, schema, path, errors)

  // The parts of allOf share the list, so their own faults are reported.
  for (const part of listOf(schema.allOf)) check(value, part, path, errors)
  // Each alternative gets a fresh list: the faults of one that doesn't fit must not count against
  // the value.
  const matches = (part: unknown) => validateJsonSchema(value, part).length === 0
  if (Array.isArray(schema.anyOf) && !schema.anyOf.some(matches)) fault('matches none of anyOf')
  // For number and integer as alternatives, 1.5 matches one and passes, while 1 matches both and
  // fails.
  if (Array.isArray(schema.oneOf) && schema.oneOf.filter(matches).length !== 1) fault('must match exactly one of oneOf')
}

/**
 * `breaks` returns true when the bound is violated, not when it is kept.
 */
type Bound = [keyword: string, breaks: (size: number, bound: number) => boolean, words: string, unit?: string]

const below: Bound[1] = (size, bound) => size < bound
const above: Bound[1] = (size, bound) => size > bound

/**
 * Keyed by the type of the value, not of the schema: minLength says nothing about a null that the
 * schema also allows.
 */
const bounds: Partial<Record<string, Bound[]>> = {
  string: [
    ['minLength', below, 'shorter than'],
    ['maxLength', above, 'longer than'],
  ],
  number: [
    ['minimum', below, 'less than'],
    ['maximum', above, 'more than'],
    ['exclusiveMinimum', (size, bound) => size <= bound, 'not more than'],
    ['exclusiveMaximum', (size, bound) => size >= bound, 'not less than'],
  ],
  array: [
    ['minItems', below, 'fewer than', ' items'],
    ['maxItems', above, 'more than', ' items'],
  ],
}

/**
 * Looks at own keys only, so a member named like something on Object.prototype is treated as any
 * other.
 */
function checkMembers(value: Record<string, unknown>, schema: Schema, path: string, errors: string[]): void {
  const properties = propertiesOf(schema)
  // False forbids undeclared members, a schema checks them, and true or nothing lets them pass,
  // since `check` ignores what isn't an object.
  const others = schema.additionalProperties
  for (const key of listOf(schema.required)) {
    if (!Object.hasOwn(value, String(key))) errors.push(`${path}: missing "${key}"`)
  }
  for (const [key, member] of Object.entries(value)) {
    const isDeclared = Object.hasOwn(properties, key)
    if (!isDeclared && others === false) errors.push(`${path}: "${key}" isn't allowed`)
    else check(member, isDeclared ? properties[key] : others, `${path}.${key}`, errors)
  }
}

/** With Unicode classes where the pattern allows it. One that is no pattern at all fails nothing. */
function fitsPattern(text: string, pattern: unknown): boolean {
  if (typeof pattern !== 'string') return true
  for (const flags of ['u', '']) {
    try {
      return new RegExp(pattern, flags).test(text)
    } catch {
      // the laxer dialect may take it
    }
  }
  return true
}

/**
 * The first comparison is quick and also makes 0 equal to -0, which the deep one tells apart. The
 * deep one ignores the order of keys.
 */
const isEqual = (a: unknown, b: unknown) => a === b || isDeepStrictEqual(a, b)
const propertiesOf = ({ properties }: Schema) => fieldsOf(properties)
