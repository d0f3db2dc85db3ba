/*
 * Carries out the tool calls of one model step and puts their results into the turn's messages.
 * The message that makes the calls goes in first; then the calls run batch by batch, and the
 * results of a batch are appended in call order once all of it is done. Refusals, unknown tools
 * and errors thrown by a tool become results with `ok: false`, so the model reads about them and
 * can go on. Pictures gather in `turn.toShow` and follow after the last result. An abort ends the
 * round without appending the current batch.
 */
import type { AssistantMessage, ContentPart, ToolMessage } from '../../shared/chat'
import { translate } from '../../shared/texts/translate'
import type { StepResult, ToolCall, ToolResult } from '../../shared/tool'
import { log } from '../shell'
import { toolCard } from './call-cards'
import { isComputerTool } from './computer-tools'
import { approveMediaBatch, declineMedia } from './media-batch'
import { parseToolArguments } from './messages'
import type { ModelStep } from './model-step'
import { untilStopped } from './patience'
import { saveProgress } from './resume'
import type { RunningTurn } from './running-turn'
import type { Move } from './steps'
import { checkBudget } from './token-budget'
import { bringIn, mayUse } from './tool-offers'
import { featureOfStep } from './usage-feature'

/** Runs what the model asked for and gives it the results. */
export async function runToolCalls(turn: RunningTurn, { result }: ModelStep): Promise<Move> {
  const { toolCalls } = result
  turn.messages = [...turn.messages, callingMessage(turn, result)]
  // Saved before a call runs and again after each appended result, so that what is stored has the
  // calls and the results as far as they had come.
  saveProgress(turn, turn.step + 1)
  turn.claim = null
  bookCalls(turn, toolCalls)

  for (const batch of batchesOf(turn, toolCalls)) {
    const results = await runBatch(turn, batch)
    // This has to come before the results are appended: calls that were still waiting have given
    // the empty `stoppedResult`, which must not reach the model as an answer.
    if (turn.signal.aborted) return { type: 'aborted' }
    for (const [i, call] of batch.entries()) {
      const outcome = results[i]
      if (outcome) appendToolResult(turn, call, outcome)
    }
  }
  // Waits for the last result because chat services expect the tool messages right behind the
  // calls, with no user message between them.
  showPictures(turn)
  turn.hadOutput = true
  turn.sub?.keep(turn.messages)
  if (turn.sub?.end) return { type: 'done' }
  stopRepeating(turn)
  return checkBudget(turn)
}

/**
 * Empty arguments become '{}', since an empty string isn't valid JSON. The reasoning goes back
 * only in the openai style, and only if the service gave it in a field of its own.
 */
function callingMessage(turn: RunningTurn, result: StepResult): AssistantMessage {
  const { content, reasoning, reasoningField, toolCalls, blocks } = result
  return {
    role: 'assistant',
    content: content || null,
    tool_calls: toolCalls.map(({ id, name, arguments: text, toolset }) => ({
      id,
      type: 'function',
      function: { name, arguments: text || '{}' },
      ...(toolset && { _toolset: toolset }),
    })),
    ...(turn.style === 'openai' && reasoningField && reasoning && { reasoning_content: reasoning }),
    ...(blocks?.length && { _blocks: blocks }),
  }
}

/**
 * Booked before anything runs, so refused and failed calls count too, and a tool called twice is
 * booked twice. An agent's calls leave the account's feature alone.
 */
function bookCalls(turn: RunningTurn, calls: ToolCall[]): void {
  const names = calls.map(({ name }) => name)
  if (!turn.sub) turn.account.feature = featureOfStep(names, turn.account.feature)
  for (const name of names) turn.engine.program.usage.taskTool(turn.account.taskId, name)
}

/** Neighbours that may run at the same time come together, every other call alone. */
function batchesOf(turn: RunningTurn, calls: ToolCall[]): ToolCall[][] {
  // The names of all offers are pooled, so neighbours from different families can share a batch.
  // With a and b in the set, the calls a, b, c, a become [a, b], [c], [a]: the last a waits for c.
  const together = new Set([...turn.offers.values()].flatMap(offer => offer.together ?? []))
  const batches: ToolCall[][] = []
  for (const [i, call] of calls.entries()) {
    const before = calls[i - 1]
    if (before && together.has(before.name) && together.has(call.name)) batches.at(-1)?.push(call)
    else batches.push([call])
  }
  return batches
}

async function runBatch(turn: RunningTurn, calls: ToolCall[]): Promise<ToolResult[]> {
  const approved = await approveMediaBatch(turn, calls)
  // Promise.all keeps the order of the calls, whichever ends first, and runToolCalls relies on
  // that when it pairs results with calls by index.
  return Promise.all(calls.map(call => runCall(turn, call, approved)))
}

/** Up to its first wait it runs for all calls of a batch in their order: that is how repeats are counted. */
async function runCall(turn: RunningTurn, call: ToolCall, mediaApproved: boolean): Promise<ToolResult> {
  const { id, name, arguments: args } = call
  const isRepeat = !turn.repeats.allows(call)
  turn.calledTools.add(name)
  turn.emit({ type: 'tool_start', id, name, args })
  // Foreign calls are refused first, so their repeats don't add to `repeats.refused`. Refused
  // calls have had their tool_start as well, and get a tool_end like the others.
  const refusal = refuseForeign(turn, call) ?? (isRepeat ? refuseRepeat(turn, call) : null)
  const result = refusal ?? (mediaApproved ? null : declineMedia(call)) ?? (await execute(turn, call))
  if (!turn.signal.aborted) {
    const { ok, meta, denied } = result
    turn.emit({ type: 'tool_end', id, ok, meta, ...(denied && { denied }) })
  }
  return result
}

function refuseForeign(turn: RunningTurn, { name }: ToolCall): ToolResult | null {
  // Computer tools are allowed or barred together, under the one name 'computer'.
  if (mayUse(turn, isComputerTool(name) ? 'computer' : name)) return null
  return failure(
    `Error: ${name} is not one of your tools (a ${turn.sub?.def.name} sub-agent). Use the tools you have.`,
    translate('这类子智能体不能用这个工具'),
  )
}

function refuseRepeat(turn: RunningTurn, { name }: ToolCall): ToolResult | null {
  // Where the same call may rightly give something new, it runs although `repeats` objects, and
  // isn't counted as refused.
  if (offerFor(turn, name)?.repeatable) return null
  turn.repeats.refused++
  return failure(
    'Tavrin: this exact call (same tool, same arguments) has already been made twice and its result has not changed. Do not repeat it — use the results you already have, try a different approach, or answer the user.',
    translate('和之前的调用完全相同，已跳过'),
  )
}

/** Nobody reads it: the turn ends. */
const stoppedResult: ToolResult = { ok: false, text: '', meta: { kind: 'other' } }

async function execute(turn: RunningTurn, call: ToolCall): Promise<ToolResult> {
  const { id, name, arguments: text, toolset } = call
  const family = turn.engine.families.find(entry => entry.owns(name))
  const offer = family && turn.offers.get(family)
  if (!family) return failure(`Unknown tool: ${name}`, translate('未知工具 {0}', name))
  // The name belongs to a family that this turn doesn't offer. The family may word the refusal
  // itself; otherwise the plain one is used.
  if (!offer) return family.refuse?.(name) ?? unavailable(name)
  try {
    const running = offer.run({
      ...toolCard(turn, id),
      name,
      text,
      args: parseToolArguments(text),
      step: turn.step,
      ...(toolset && { toolset }),
    })
    const result = await untilStopped(turn.signal, running, stoppedResult)
    // The `await` keeps withNewTools inside the `try`: without it, a failure while tools are
    // brought in would escape the `catch` and reject the whole batch.
    return result.ok && result.tools ? await withNewTools(turn, result, result.tools) : result
  } catch (error) {
    // A tool that throws because it was stopped hasn't failed, so nothing is logged.
    if (turn.signal.aborted) return stoppedResult
    log('tool failed', name, error)
    const message = error instanceof Error ? error.message : ''
    return failure(`Error: ${message || 'tool failed'}`, message || translate('工具执行失败'))
  }
}

/** A loaded skill may need more tools than the turn has. */
async function withNewTools(turn: RunningTurn, result: ToolResult, needs: string[]): Promise<ToolResult> {
  // The arrival texts are joined to the result, so the model learns of the new tools in the answer
  // to its own call. With no arrivals the text stays as it was.
  const arrivals = await bringIn(turn, needs)
  return { ...result, text: [result.text, ...arrivals].join('\n\n') }
}

/**
 * Undefined for an unknown tool and for one not offered. refuseRepeat therefore refuses their
 * repeats too, before execute is reached.
 */
function offerFor(turn: RunningTurn, tool: string) {
  const family = turn.engine.families.find(entry => entry.owns(tool))
  return family && turn.offers.get(family)
}

function unavailable(name: string): ToolResult {
  return failure(`Error: ${name} is not available in this request.`, translate('未知工具 {0}', name))
}

/** A text for the model, and a short one for the card. */
function failure(text: string, error: string): ToolResult {
  return { ok: false, text, meta: { kind: 'other', error } }
}

function appendToolResult(turn: RunningTurn, call: ToolCall, result: ToolResult): void {
  const { text, images, ok, look, changed } = result
  const message: ToolMessage = {
    role: 'tool',
    tool_call_id: call.id,
    content: text,
    ...(images?.length && { _images: images }),
    ...(call.toolset && { _toolset: call.toolset, ...(!ok && { _error: true }) }),
  }
  turn.messages = [...turn.messages, message]
  // After a change the same call can have a different result, so earlier calls no longer count
  // against it.
  if (changed) turn.repeats.forget()
  if (look?.length) {
    if (call.name === 'make_slides') replaceSlidePictures(turn, look)
    turn.toShow.push(...look)
  }
  saveProgress(turn, turn.step + 1)
}

/** A deck is made over and over until it is right. Only its newest pictures are worth their tokens. */
function replaceSlidePictures(turn: RunningTurn, next: ContentPart[]): void {
  // Pictures are recognized by object identity, so the parts in the messages must stay the very
  // objects that came in `look`; copies would not be found.
  const old = new Set(turn.slidePictures)
  const note: ContentPart = {
    type: 'text',
    text: '[Tavrin: the pictures of an earlier version of the slides were here — left out; the newest are further on]',
  }
  const replace = (parts: ContentPart[]) =>
    parts.flatMap((part, i) => {
      if (!old.has(part)) return [part]
      const before = parts[i - 1]
      // A run of old pictures leaves one note: [text, p1, p2, p3] becomes [text, note], as p2 and
      // p3 each follow an old one.
      return before && old.has(before) ? [] : [note]
    })
  turn.messages = turn.messages.map(message =>
    message.role === 'user' && message._tavrin && typeof message.content !== 'string'
      ? { ...message, content: replace(message.content) }
      : message,
  )
  // Two decks made in one step need this, as the first one's pictures are still waiting here and
  // not yet in a message.
  turn.toShow = replace(turn.toShow)
  turn.slidePictures = next
}

function showPictures(turn: RunningTurn): void {
  if (turn.toShow.length === 0) return
  const text =
    '[Tavrin: what your tools just made or returned — the user sees it too. This is not a message from the user.]'
  // `_tavrin` marks the message as one that replaceSlidePictures may alter later; what the user
  // wrote has no such mark and stays untouched.
  turn.messages = [...turn.messages, { role: 'user', _tavrin: true, content: [{ type: 'text', text }, ...turn.toShow] }]
  turn.toShow = []
}

function stopRepeating(turn: RunningTurn): void {
  // Refusals add up over the turn's rounds: the second is enough with Ollama, the third otherwise.
  // Once `answerNow` is set, the notice isn't given again.
  if (turn.answerNow || turn.repeats.refused < (turn.isOllama ? 2 : 3)) return
  turn.answerNow = true
  turn.notice(translate('模型在反复执行同样的操作，Tavrin 已让它停下来，根据已有结果直接回答，避免继续消耗 token。'))
}
