/** A tool may want some of its arguments as headers too, so that a gateway can route by them. */

import { fieldsOf } from '../../../shared/basics/values'
import type { Fields } from './json-rpc'

export interface HeaderRule {
  header: string
  /** To the argument. */
  path: string[]
}

const headerToken = /^[\w!#$%&'*+.^`|~-]+$/
const plainTypes: unknown[] = ['string', 'integer', 'boolean']

/** Null when the schema asks for what can't be a header, or for one twice. */
export function headerParamRules(schema: Fields): HeaderRule[] | null {
  const rules = new Map<string, HeaderRule>()
  for (const { header, type, path } of markedProperties(schema, [])) {
    if (typeof header !== 'string' || !headerToken.test(header) || !plainTypes.includes(type)) return null
    if (rules.has(header.toLowerCase())) return null
    rules.set(header.toLowerCase(), { header, path })
  }
  return [...rules.values()]
}

function markedProperties(schema: Fields, above: string[]): { header: unknown; type: unknown; path: string[] }[] {
  return Object.entries(fieldsOf(schema.properties)).flatMap(([name, value]) => {
    const property = fieldsOf(value)
    const { type, 'x-mcp-header': header } = property
    const path = [...above, name]
    return [
      ...(header === undefined ? [] : [{ header, type, path }]),
      ...(type === 'object' ? markedProperties(property, path) : []),
    ]
  })
}

export function paramHeaders(rules: readonly HeaderRule[], args: Fields): Record<string, string> {
  const headers: Record<string, string> = {}
  for (const { header, path } of rules) {
    const value = path.reduce<unknown>((inner, name) => fieldsOf(inner)[name], args)
    if (value != null) headers[`mcp-param-${header.toLowerCase()}`] = headerValue(String(value))
  }
  return headers
}

/** What a header can't carry as it is goes wrapped, and so does what only looks wrapped. */
export function headerValue(text: string): string {
  const isPlain = /^[ -~]*$/.test(text) && text === text.trim() && !/^=\?base64\?.*\?=$/.test(text)
  return isPlain ? text : `=?base64?${Buffer.from(text).toString('base64')}?=`
}
