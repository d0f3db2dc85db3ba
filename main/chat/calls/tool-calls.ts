/*
 * Carries out one round of tool calls. The assistant message with the calls goes into the dialogue
 * first; then the batches run one after another, the calls within a batch at the same time, and
 * their results are added in the order of the calls. Pictures from the tools follow in one user
 * message at the end. The stop signal is checked before each batch and after the last, as the user
 * may stop the turn during any wait. Flags on the turn are reset at the start and tell later code
 * how this round went.
 */
import { ownNote } from '../../../shared/model-texts/own-notes'
import type { AssistantMessage, ContentPart, ToolMessage } from '../../../shared/models/provider-messages'
import { translate } from '../../../shared/texts/translate'
import type { StepResult, ToolCall, ToolResult } from '../../../shared/tools/tool'
import { onlyLooks } from '../../../shared/tools/tool-facts'
import { closeJson, noThought, parseToolArguments } from '../../models'
import { unlessEnding } from '../state/patience'
import { saveProgress } from '../state/resume'
import { type RunningTurn, thinkerOf } from '../state/running-turn'
import type { ModelStep, TurnEnd } from '../state/turn-course'
import { approveMediaBatch, makesMedia, takeBackMedia } from './media-batch'
import { heldBack, isTold, runCall } from './run-call'
import { featureOfStep } from './usage-feature'

/** Runs what the model asked for and gives it the results. Null: the turn goes on. */
export async function runToolCalls(turn: RunningTurn, { result }: ModelStep): Promise<TurnEnd | null> {
  const { toolCalls } = result
  // Must come before any result, since the tool messages refer to the ids of these calls.
  turn.dialogue.add(callingMessage(turn, result))
  // After a crash the model must know what it has already paid for.
  saveProgress(turn, turn.step + 1, toolCalls.some(makesMedia))
  turn.hasSpoken = false
  turn.saidWithPlan = !turn.sub && toolCalls.every(({ name }) => name === 'update_plan') ? result.content.trim() : ''
  // `runCall` fills this set, and an offer found in it may answer with its `afterFailure` instead
  // of running. Without the reset, a failure of an earlier round would still count.
  turn.failedOffers.clear()
  turn.workFailed = false
  turn.wasDenied = false
  turn.saidMeanwhile = [...turn.engine.steering.waiting(turn.request.requestId)]
  bookCalls(turn, toolCalls)
  const batches = batchesOf(turn, toolCalls)
  // The user may have to answer for the first one while the others wait: their cards must not be empty.
  for (const call of toolCalls.slice(1)) {
    const { id, arguments: args, shown } = call
    // The other calls of the first batch start together with the first call, so they are not
    // marked as queued.
    if (shown) turn.emit({ type: 'tool_args', id, args, ...(!batches[0]?.includes(call) && { queued: true }) })
  }

  const looks: ContentPart[][] = []
  for (const batch of batches) {
    await unlessEnding(turn)
    if (turn.signal.aborted) break
    // One call that does more than look is enough to hold back its whole batch once the user's
    // newer message has overtaken it. A batch of mere looks runs all the same.
    const isHeld = batch.some(({ name }) => !onlyLooks(name) && turn.isOvertaken(name))
    const results = isHeld ? batch.map(call => holdBack(turn, call)) : await runBatch(turn, batch)
    for (const [i, call] of batch.entries()) {
      const outcome = results[i]
      if (!outcome || !isTold(turn, outcome)) continue
      appendToolResult(turn, call, outcome)
      if (outcome.look?.length) looks.push(outcome.look)
      // Compared by identity: `heldBack` is one shared object that `runCall` passes on uncopied. A
      // held call is no refusal by the user, so it must not count as one.
      if (outcome.denied && outcome !== heldBack) turn.wasDenied = true
      turn.workFailed ||= !outcome.ok && !outcome.denied && !onlyLooks(call.name)
    }
  }
  const isStopped = turn.signal.aborted
  // Waits until all batches are through, because chat services expect the tool messages right
  // after their calls, with no user message in between.
  if (looks.length > 0 && !isStopped) showPictures(turn, looks)
  turn.hadOutput = true
  // Comes before the returns, so that a sub-agent's dialogue is handed over even when the turn was
  // stopped.
  turn.sub?.keep(turn.dialogue.lasting)
  if (isStopped) return { type: 'aborted' }
  if (turn.sub?.end) return { type: 'done' }
  stopRepeating(turn)
  return null
}

/**
 * The user has stopped the model before it could run these calls. What stands in them, such as a whole page, needn't be
 * written again.
 */
export function keepCallsNotRun(turn: RunningTurn, { result, cards }: ModelStep): void {
  // A step that was cut off may have no calls in its result yet. Then the cards hold what had
  // arrived.
  const written = result.toolCalls.length > 0 ? result.toolCalls : [...cards.values()]
  if (turn.sub || written.length === 0) return
  // `callingMessage` writes '{}' for arguments that don't parse, so without closing them first the
  // half-written page would be lost.
  const toolCalls = written.map(call => ({ ...call, arguments: closeJson(call.arguments) }))
  turn.dialogue.add(callingMessage(turn, { ...result, toolCalls }))
  for (const { id } of toolCalls) turn.dialogue.add({ role: 'tool', tool_call_id: id, content: stoppedBefore })
}

const stoppedBefore = 'Not run: the user stopped you as you were writing this. It stands here as far as you had come.'

function callingMessage(turn: RunningTurn, result: StepResult): AssistantMessage {
  const { content, reasoning, reasoningField, toolCalls, blocks, signed } = result
  // Once an assistant message has carried `reasoning_content`, later ones get the field as well,
  // filled with `noThought` if the step brought no reasoning field.
  const thoughtBefore = turn.messages.some(message => message.role === 'assistant' && message.reasoning_content)
  return {
    role: 'assistant',
    _by: thinkerOf(turn),
    content: content || null,
    tool_calls: toolCalls.map(({ id, name, arguments: text, toolset }) => ({
      id,
      type: 'function',
      // Some services refuse every later request that holds a call whose arguments are no JSON.
      function: { name, arguments: (parseToolArguments(text) && text) || '{}' },
      ...(toolset && { _toolset: toolset }),
    })),
    ...(reasoningField ? { [reasoningField]: reasoning } : thoughtBefore && { reasoning_content: noThought }),
    ...(blocks?.length && { _blocks: blocks }),
    ...(signed && { _signed: signed }),
  }
}

function bookCalls(turn: RunningTurn, calls: ToolCall[]): void {
  const names = calls.map(({ name }) => name)
  // The tools of a sub-agent are counted for the task too, but they don't change the feature it is
  // booked under.
  if (!turn.sub) turn.account.feature = featureOfStep(names, turn.account.feature)
  for (const name of names) turn.engine.program.usage.taskTool(turn.account.taskId, name)
}

/** Neighbours that may run at the same time come together, every other call alone. */
function batchesOf(turn: RunningTurn, calls: ToolCall[]): ToolCall[][] {
  // Joined over all offers, so neighbours from different families can share a batch. With a and b
  // in the set and x not, the calls a, b, x, a become [a, b], [x], [a]: the order is kept, and the
  // last a doesn't move forward.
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
  // A copy, as `takeBackMedia` needs the count from before the calls ran. If 4 pictures were
  // approved and the turn's count rose by 3, it corrects the order by -1. After a no, nothing was
  // noted and nothing is corrected.
  const before = { ...turn.ordered }
  const approved = await approveMediaBatch(turn, calls)
  // `Promise.all` keeps the order of the calls whichever ends first; the caller matches results to
  // calls by index.
  const results = await Promise.all(calls.map(call => runCall(turn, call, approved)))
  if (approved) takeBackMedia(turn, calls, before)
  return results
}

/**
 * Stands in for `runCall`, so it has to send both the start and the end of the call itself.
 */
function holdBack(turn: RunningTurn, { id, name, arguments: args }: ToolCall): ToolResult {
  turn.emit({ type: 'tool_start', id, name, args })
  turn.emit({ type: 'tool_end', id, ok: false, meta: heldBack.meta, denied: true })
  return heldBack
}

function appendToolResult(turn: RunningTurn, call: ToolCall, result: ToolResult): void {
  const { text, images, ok, changed } = result
  const message: ToolMessage = {
    role: 'tool',
    tool_call_id: call.id,
    content: text,
    ...(images?.length && { _images: images }),
    ...(call.toolset && { _toolset: call.toolset, ...(!ok && { _error: true }) }),
  }
  turn.dialogue.add(message)
  if (changed) turn.noteChange()
  saveProgress(turn, turn.step + 1, changed) // it would be changed once more
}

function stopRepeating(turn: RunningTurn): void {
  // `refused` grows in run-call with each repeat that is turned away. The second is enough on
  // Ollama, the third elsewhere. `answerNow` also keeps the notice from being given again while it
  // is set.
  if (turn.answerNow || turn.repeats.refused < (turn.isOllama ? 2 : 3)) return
  turn.answerNow = true
  turn.notice(translate('模型在反复执行同样的操作，Tavrin 已让它停下来，根据已有结果直接回答，避免继续消耗 token。'), {
    unmet: true,
  })
}

/** Lets the model see what its tools have made in this round. */
function showPictures({ dialogue }: RunningTurn, looks: ContentPart[][]): void {
  // Looks are in the order of the calls, so the last one with a deck is the newest. Older decks
  // leave the dialogue only when there is a new one to take their place.
  const newestDeck = looks.findLast(look => look.some(part => part._deck))
  if (newestDeck) {
    dialogue.rewrite(messages =>
      messages.map(message =>
        message.role === 'user' && message._tavrin && typeof message.content !== 'string'
          ? { ...message, content: withoutDeck(message.content) }
          : message,
      ),
    )
  }
  const text =
    '[Tavrin: for you to look at: what your tools just made or returned. This is not a message from the user.]'
  // The newest look is known by identity and stays whole. An older deck from the same round is cut
  // down to the note, like those of earlier rounds.
  const shown = withoutRepeats(looks.flatMap(look => (look === newestDeck ? look : withoutDeck(look))))
  const content = [{ type: 'text' as const, text }, ...shown].map(part =>
    part.type === 'text' ? { ...part, text: ownNote(part.text) } : part,
  )
  dialogue.add({ role: 'user', _tavrin: true, content })
}

/** Several calls may show the same page: a picture with its name above it. */
function withoutRepeats(parts: ContentPart[]): ContentPart[] {
  const pages = parts.map((part, i) => {
    const above = parts[i - 1]
    return part.type === 'image_url' && above?.type === 'text' ? above.text + part.image_url.url : null
  })
  // A picture that came before goes together with the name above it, hence the look at i + 1. For
  // [name, pic, name, pic] the page at 3 repeats the one at 1, so 2 and 3 are dropped. The same
  // name above another picture stays.
  const isRepeated = (i: number) => !!pages[i] && pages.indexOf(pages[i]) < i
  return parts.filter((_, i) => !isRepeated(i) && !isRepeated(i + 1))
}

function withoutDeck(parts: ContentPart[]): ContentPart[] {
  const text = ownNote(
    '[Tavrin: the pictures of an earlier version of the slides were here — left out; the newest are further on]',
  )
  // A run of deck parts leaves a single note, put where the first of them stood: [a, deck, deck,
  // b] becomes [a, note, b].
  return parts.flatMap((part, i) => (!part._deck ? [part] : parts[i - 1]?._deck ? [] : [{ type: 'text', text }]))
}
