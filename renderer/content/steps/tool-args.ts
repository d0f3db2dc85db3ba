import { fieldsOf, isRecord, jsonIn } from '../../../shared/basics/values'

/** The arguments of a call; none when there are none yet, or no valid ones. */
export function parseToolArgs(args: string): Record<string, unknown> {
  return fieldsOf(jsonIn(args))
}

/** For arguments that are still being written: the path or command shows as soon as its first letters are there. */
export function parseToolArgsLoose(args: string): Record<string, unknown> {
  const complete = jsonIn(args || '{}')
  if (isRecord(complete)) return complete
  const member = /"(path|from|command)"\s*:\s*"((?:\\[\s\S]|[^"\\])*)/.exec(args)
  return member?.[1] ? { [member[1]]: member[2]?.replaceAll('\\\\', '\\') ?? '' } : {}
}

/** An argument that ought to be a text; models do not always keep to that. */
export function textArg(args: Record<string, unknown>, name: string): string {
  const value = args[name]
  return typeof value === 'string' ? value : ''
}
