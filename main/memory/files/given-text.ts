import { asText } from '../../../shared/basics/values'

/** The first of these fields that a model gave. Models like to hand over several lines as a list. */
export function givenText(fields: Record<string, unknown>, ...names: string[]): string | undefined {
  const value = names.map(name => fields[name]).find(one => one != null)
  if (value === undefined) return undefined
  return Array.isArray(value) ? value.map(asText).join('\n') : asText(value)
}
