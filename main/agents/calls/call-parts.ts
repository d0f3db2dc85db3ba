import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'

/** How all agent tools read their arguments and give their answers. */

export type Args = Record<string, unknown>

/** The first of several names for the same argument that is given, as a trimmed text. */
export function textIn(args: Args, ...names: string[]): string {
  const given = names.map(name => args[name]).find(value => value != null && value !== '') ?? ''
  return (typeof given === 'string' ? given : JSON.stringify(given)).trim()
}

/** `name`: who or what the card is about. */
export function answered(name: string, text: string): ToolResult {
  return { ok: true, text, meta: { kind: 'agent', name } }
}

/** A text for the model, and a short one for the card. */
export type Refusal = [text: string, error: string]

export function refused(name: string, [text, error]: Refusal): ToolResult {
  return { ok: false, text, meta: { kind: 'agent', name, error } }
}

export function mistake(text: string): Refusal {
  return [text, translate('参数格式有误')]
}
