import { lookUp } from '../../../shared/basics/look-up'
import { fieldsOf, jsonIn, messageOf } from '../../../shared/basics/values'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { translate } from '../../../shared/texts/translate'
import type { ApprovalRequest, FunctionTool, ToolCall, ToolDeclaration, ToolResult } from '../../../shared/tools/tool'
import { isComputerTool, onlyLooks, toolFacts } from '../../../shared/tools/tool-facts'
import { failedCall } from '../../../shared/tools/tool-failure'
import { parseToolArguments } from '../../models'
import { fillMissingToolResults, log } from '../../shell'
import { toolCard } from '../state/call-cards'
import { foldOldToolResults } from '../state/folding'
import { untilStopped } from '../state/patience'
import type { RunningTurn } from '../state/running-turn'
import { howToLeavePlanMode } from '../state/turn-texts'
import type { ToolFamily, ToolOffer, ToolRun } from '../tool-family'
import { withBrought, withFolderMedia } from './folder-media'
import { declineMedia } from './media-batch'
import { bringIn, mayUse, offersTool } from './tool-offers'

/**
 * Has a call answered by its family, unless something speaks against it. Up to its first wait it runs for all calls of a
 * batch in their order: that is how repeats are counted.
 */
export async function runCall(turn: RunningTurn, call: ToolCall, mediaApproved: boolean): Promise<ToolResult> {
  const { id, name, arguments: args } = call
  const isRepeat = !turn.repeats.allows(call, () => messagesNext(turn))
  turn.calledTools.add(name)
  turn.measureLimits()
  turn.emit({ type: 'tool_start', id, name, args })
  // Another look may find something new. What the web answers always differs by a word, which is no news.
  const mayBringNews = onlyLooks(name) && toolFacts(name)?.feature !== 'search'
  const refusal = refuseForeign(turn, call) ?? (isRepeat && !mayBringNews ? refuseRepeat(turn, call) : null)
  let answer = refusal ?? (mediaApproved ? null : declineMedia(call)) ?? (await execute(turn, call))
  if (mayBringNews && !turn.repeats.bringsNews(call, answer) && isRepeat) answer = refuseRepeat(turn, call) ?? answer
  const isRefused = answer.denied && answer !== heldBack
  const result = isRefused ? { ...answer, text: `${answer.text}\n${afterDenial(turn)}` } : answer
  const { offer } = ownerOf(turn, name)
  if (offer && !result.ok) turn.failedOffers.add(offer)
  if (isTold(turn, result)) {
    const { ok, meta, denied } = result
    turn.emit({ type: 'tool_end', id, ok, meta, ...(denied && { denied }) })
  }
  return result
}

/** The messages beside the results of the calls that run now: older results may have to make room for them. */
function messagesNext({ messages, limits }: RunningTurn): ProviderMessage[] {
  return foldOldToolResults(
    fillMissingToolResults(messages, () => ''),
    limits.foldAt,
  )
}

/** After a stop, what has failed was only cut off. What was done all the same has its card, and the model hears of it. */
export function isTold({ signal }: RunningTurn, { ok }: ToolResult): boolean {
  return ok || !signal.aborted
}

/** Tools only tell that the user said no. */
function afterDenial(turn: RunningTurn): string {
  if (turn.sub) {
    return "You are a sub-agent and can't ask the user: do what you can without it, and say in your report what wasn't allowed."
  }
  return turn.isOvertaken()
    ? "The user's message below tells what they want instead."
    : "Don't try it again or in another way: tell the user what you meant to do, and ask how to go on."
}

/** What becomes of a call that the user's newest message may speak against. */
export const heldBack: ToolResult = {
  ok: false,
  denied: true,
  text: 'Tavrin: not run, as the user has said something since you asked for it. Read that first (it follows), then call this again if it is still right.',
  meta: { kind: 'held' },
}

function refuseForeign(turn: RunningTurn, { name }: ToolCall): ToolResult | null {
  if (mayUse(turn, isComputerTool(name) ? 'computer' : name)) return null
  const advice = turn.sub?.planning ? howToLeavePlanMode : 'use the tools you have.'
  return failedCall(
    `Error: ${name} is not one of your tools (a ${turn.sub?.def.name} sub-agent): ${advice}`,
    translate('这类子智能体不能用这个工具'),
  )
}

function refuseRepeat(turn: RunningTurn, { name }: ToolCall): ToolResult | null {
  if (ownerOf(turn, name).offer?.repeatable) return null
  turn.repeats.refused++
  return failedCall(
    'Tavrin: this exact call (same tool, same arguments) has already been made twice, and nothing has changed since. Do not repeat it — use the results you already have, try a different approach, or answer the user.',
    translate('和之前的调用完全相同，已跳过'),
  )
}

/** Nobody reads it: the turn ends. */
const stoppedResult: ToolResult = { ok: false, text: '', meta: { kind: 'other' } }

async function execute(turn: RunningTurn, call: ToolCall): Promise<ToolResult> {
  const { id, name, arguments: text, toolset } = call
  // The model may know a tool from earlier in the conversation that no word of the user has brought along this time.
  if (offersTool(turn, 'more_tools') && !ownerOf(turn, name).offer) {
    await bringIn(turn, ownerOf(turn, name).family?.neededFor ?? [])
  }
  const { family, offer } = ownerOf(turn, name)
  if (!family) return failedCall(`Unknown tool: ${name}`, translate('未知工具 {0}', name))
  if (!offer) return family.refuse?.(name) ?? unavailable(name)
  const args = parseToolArguments(text)
  if (!args) return brokenArguments(call)
  try {
    const card = toolCard(turn, id)
    let isHeld = false
    // It may have worked for a while before it asks. To let it read something does no harm, and what is half done can't wait.
    const holds = ({ risk, midway }: ApprovalRequest) =>
      (isHeld ||= turn.isOvertaken(name) && risk !== 'read' && !midway)
    const run: ToolRun = {
      ...card,
      approve: async request => !holds(request) && card.approve(request),
      choose: async request => (holds(request) ? { decision: 'deny', extra: {} } : card.choose(request)),
      name,
      text,
      args: unpacked(args, name, offer),
      step: turn.step,
      ...(toolset && { toolset }),
    }
    if (offer.afterFailure && turn.failedOffers.has(offer)) return offer.afterFailure(run)
    const work = workOn(turn, offer, run)
    const result = await (changesFiles(name) ? work : untilStopped(turn.signal, work, stoppedResult))
    if (isHeld && result.denied) return heldBack
    return result.ok && result.tools ? await withNewTools(turn, result, result.tools) : result
  } catch (error) {
    if (turn.signal.aborted) return stoppedResult
    log('tool failed', name, error)
    const message = error instanceof Error ? error.message : ''
    return failedCall(`Error: ${message || 'tool failed'}`, message || translate('工具执行失败'))
  }
}

/** Such calls end by themselves when the turn is stopped, and a change that has begun by then is a whole one. */
function changesFiles(name: string): boolean {
  return toolFacts(name)?.feature === 'files' && !onlyLooks(name)
}

function brokenArguments({ name, arguments: text }: ToolCall): ToolResult {
  let fault = ''
  try {
    JSON.parse(text)
  } catch (error) {
    fault = messageOf(error)
  }
  return failedCall(
    `Error: the arguments were not valid JSON: ${fault}. If they were cut off because they were too long, do it in several calls. Call ${name} again.`,
    translate('参数格式有误'),
  )
}

/** Some models write a list, a record or a truth value as a text that holds it. */
function unpacked(args: ToolRun['args'], name: string, { tools }: ToolOffer): ToolRun['args'] {
  const isCalled = (tool: ToolDeclaration): tool is FunctionTool =>
    tool.type === 'function' && tool.function.name === name
  const { properties } = tools.find(isCalled)?.function.parameters ?? {}
  if (!properties) return args
  const entries = Object.entries(args).map(([field, value]) => {
    const { type } = fieldsOf(lookUp(properties, field))
    if (typeof value !== 'string') return [field, value]
    if (type === 'boolean' && /^(true|false)$/i.test(value)) return [field, /true/i.test(value)]
    const held = type === 'array' || type === 'object' ? jsonIn(value) : null
    return [field, typeof held === 'object' ? (held ?? value) : value]
  })
  return Object.fromEntries(entries)
}

/** It may come to its end after the turn, when no card shows any more what it has made. */
async function workOn(turn: RunningTurn, offer: ToolOffer, run: ToolRun): Promise<ToolResult> {
  const { args, brought } = offer.namesMedia ? await withFolderMedia(turn, run.args) : { args: run.args, brought: [] }
  const result = withBrought(await offer.run({ ...run, args }), brought)
  turn.noteFiles(result.meta)
  return result
}

/** A loaded skill may need more tools than the turn has. */
async function withNewTools(turn: RunningTurn, result: ToolResult, needs: string[]): Promise<ToolResult> {
  const arrivals = await bringIn(turn, needs)
  return { ...result, text: [result.text, ...arrivals].join('\n\n') }
}

function ownerOf({ engine, offers }: RunningTurn, tool: string): { family?: ToolFamily; offer?: ToolOffer } {
  const family = engine.families.find(entry => entry.owns(tool))
  const offer = family && offers.get(family)
  return { ...(family && { family }), ...(offer && { offer }) }
}

function unavailable(name: string): ToolResult {
  return failedCall(`Error: ${name} is not available in this request.`, translate('未知工具 {0}', name))
}
