import { setTimeout as wait } from 'node:timers/promises'
import { clamp, listOf } from '../../../shared/basics/values'
import type { ApprovalMode } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { ComputerMeta } from '../../../shared/tools/tool-cards'
import { Refusal } from '../../../shared/tools/tool-failure'
import type { ToolCard } from '../../chat'
import type { Computer } from '../computer'
import type { ComputerSession } from '../session'

/** All that an action works with. */
export interface ComputerCall {
  computer: Computer
  session: ComputerSession
  action: string
  args: Record<string, unknown>
  signal: AbortSignal
  card: Pick<ToolCard, 'approve' | 'choose' | 'show'>
  /** How much the user wants to be asked. */
  mode: ApprovalMode
  /** The call came through the service's own computer tools. */
  native: boolean
  /** The card's data. An action adds what it learns, so that a failure shows it too. */
  meta: ComputerMeta
}

/** Answers the text for the model, or more of the result. */
export type Action = (call: ComputerCall) => Promise<string | Omit<ToolResult, 'meta'>>

export const badArguments = (message: string) => new Refusal(translate('参数格式有误'), message)
export const declined = (message: string) => new Refusal(translate('你没有同意'), message, true)

/** Lets the screen catch up. Ends early when the turn is stopped. */
export function settle({ signal }: ComputerCall, ms: number): Promise<void> {
  return wait(ms, undefined, { signal }).catch(() => {})
}

/** A number that the model gave, within its limits. Nought counts as not given. */
export function amount(value: unknown, usual: number, least: number, most: number): number {
  return clamp(Number(value) || usual, least, most)
}

/** The first numbers of a list; texts of numbers count. Null when there are fewer. */
export function numbersIn(value: unknown, count: number): number[] | null {
  const isGiven = (item: unknown) => typeof item === 'number' || (typeof item === 'string' && item.trim() !== '')
  const numbers = listOf(value).slice(0, count).filter(isGiven).map(Number)
  return numbers.length === count && numbers.every(Number.isFinite) ? numbers : null
}
