/*
 * Computes the next state of an answer from the present one and a single event, leaving the old
 * record untouched. applyChatEvent picks a handler by event type; handlers add a part at the end,
 * extend the last one or replace one found by its id, and give back the same variant if that part
 * is missing. Events of a sub-agent go through applyChatEvent again, on the variant kept inside
 * the calling tool part. A part must therefore be started before events about it arrive. Endings
 * close open thinking, and errors and stops settle the tool calls too.
 */
import { randomId } from '../../../../shared/basics/random-id'
import {
  addUsage,
  isQueued,
  type MessagePart,
  type MessageVariant,
  type ReasoningPart,
  type TextPart,
  type ToolPart,
  toolMeta,
  type VariantUsage,
} from '../../../../shared/chat/conversation'
import type { GenJobEvent, GenPart, GenStartEvent } from '../../../../shared/chat/generation'
import type { AgentEvent, ResumedEvent, TurnEvent } from '../../../../shared/chat/turn-events'
import { withoutRedrawn } from '../../../../shared/model-texts/redrawn-lines'
import type { ToolMeta } from '../../../../shared/tools/tool'
import type { CommandMeta } from '../../../../shared/workspace'
import { without } from '../../records'
import { closeReasoning, settleToolsOnStop } from './settle-parts'

/**
 * With never as the event's type, every handler of the table fits this one signature, whatever
 * event it takes. The price is the cast where the handler is called.
 */
type Change = (variant: MessageVariant, event: never, now: number) => MessageVariant

/** A longer output is cut, so that a chatty command can't fill the memory. */
const outputLimit = 80_000
/**
 * Cutting well below the limit leaves room for 20,000 more characters before the next cut, so a
 * long output isn't cut again with each chunk.
 */
const outputKept = 60_000

/**
 * An answer after one more event of its turn. Everything that did not change stays the same record. Events about parts
 * that are not there change nothing, and so do events that a later version may add.
 */
export function applyChatEvent(
  variant: MessageVariant,
  event: TurnEvent | ResumedEvent,
  at = Date.now(),
): MessageVariant {
  const change: Change | undefined = changes[event.type]
  // Only a sign of life from the model ends the stalled state; a usage event, for one, leaves it.
  // The anchors matter, as 'context' would otherwise match 'text'.
  const isBack = variant.progress?.stage === 'stalled' && /^(?:text|reasoning|tool_start|tool_args)$/.test(event.type)
  return change ? change(isBack ? without(variant, 'progress') : variant, event as never, at) : variant
}

/** What each event does. Those that are missing here concern the page, not the answer. */
const changes: {
  /**
   * Each handler gets its event narrowed to the type it is listed under, and the question mark
   * allows types without a handler.
   */
  [Type in (TurnEvent | ResumedEvent)['type']]?: (
    variant: MessageVariant,
    event: Extract<TurnEvent | ResumedEvent, { type: Type }>,
    now: number,
  ) => MessageVariant
} = {
  text: (variant, { delta }, now) => {
    const last = variant.parts.at(-1)
    if (last?.type === 'text') return withLast(variant, { ...last, text: last.text + delta })
    return append(variant, { type: 'text', text: delta }, now)
  },
  reasoning: (variant, { delta }, now) => {
    const last = variant.parts.at(-1)
    // Thinking that has ended is not continued: later thinking gets a part and a start time of its
    // own.
    if (last?.type === 'reasoning' && !last.endedAt) return withLast(variant, { ...last, text: last.text + delta })
    return append(variant, { type: 'reasoning', text: delta, startedAt: now }, now)
  },
  // Turns the last characters of text, as many as the event says, into thinking after the fact.
  // Thinking that stands between or after them is merged into the same part.
  retro_reasoning: (variant, { length }) => {
    // What came before any other part was said in an earlier step.
    const from = variant.parts.findLastIndex(part => part.type !== 'text' && part.type !== 'reasoning') + 1
    // Only text and thinking can follow that index, so the filter drops nothing; it narrows the
    // type for lastSaid.
    const since = variant.parts.slice(from).filter(part => part.type === 'text' || part.type === 'reasoning')
    const { earlier, said } = lastSaid(since, length)
    if (said.length === 0) return variant
    // Text parts carry no start time. Without any thinking among the merged parts, the creation of
    // the answer is the nearest time known.
    const startedAt = said.find((part): part is ReasoningPart => part.type === 'reasoning')?.startedAt
    // It has no end yet, so more thinking still joins it, and the next part appended closes it.
    const thought: ReasoningPart = {
      type: 'reasoning',
      text: said.map(part => part.text).join(''),
      startedAt: startedAt ?? variant.createdAt,
    }
    return { ...variant, parts: [...variant.parts.slice(0, from), ...earlier, thought] }
  },
  retract: (variant, { text }) => {
    const last = variant.parts.at(-1)
    if (last?.type !== 'text' || !text) return variant
    const left = last.text.slice(0, Math.max(0, last.text.length - text.length)).trimEnd()
    return left ? withLast(variant, { ...last, text: left }) : { ...variant, parts: variant.parts.slice(0, -1) }
  },
  progress: (variant, { type: _, ...progress }) => ({ ...variant, progress }),
  // Messages pile up, while cut and unmet keep their earlier value unless the notice brings a new
  // one.
  notice: (variant, { message, cut, unmet }) => ({
    ...variant,
    notices: [...(variant.notices ?? []), message],
    ...(cut && { cut }),
    ...(unmet && { unmet }),
  }),
  capped: (variant, { steps }) => ({ ...variant, capped: steps }),
  effort_rejected: variant => without(variant, 'effort'),
  usage: (variant, { usage }) => ({ ...variant, usage: addUsage(variant.usage, usage) }),
  // The latest context replaces the one before, unlike usage, which adds up.
  context: (variant, { context }) => ({ ...variant, context }),

  tool_start: (variant, { id, name, args }, now) => {
    if (toolAt(variant, id)) {
      // A second start keeps the name, place and start time of the first. Only a queued call
      // begins to run; one that has ended keeps its status.
      return withTool(variant, id, part => ({ ...part, args, ...(isQueued(part) && { status: 'running' }) }))
    }
    return append(variant, { type: 'tool', id, name, args, status: 'running', startedAt: now }, now)
  },
  tool_args: (variant, { id, args, queued }) =>
    withTool(variant, id, part => ({ ...part, args, ...(queued && { status: 'waiting' }) })),
  tool_output: (variant, { id, text }) =>
    withTool(variant, id, part => {
      // Old and new output go through together, since a redrawn line may be spread over several
      // chunks.
      const output = withoutRedrawn((part.output ?? '') + text)
      return { ...part, output: output.length > outputLimit ? output.slice(-outputKept) : output }
    }),
  // Card data that arrives after the end must not overwrite the final meta. tool_update has no
  // such check, because a command in the background goes on after its call has ended.
  tool_meta: (variant, { id, meta }) =>
    withTool(variant, id, part => (part.status === 'running' ? { ...part, meta } : part)),
  tool_update: (variant, { id, meta }) => withTool(variant, id, part => ({ ...part, meta: withUndone(part, meta) })),
  tool_wait: (variant, { id, approval }) => withTool(variant, id, part => ({ ...part, status: 'waiting', approval })),
  tool_resume: (variant, { id }) =>
    withTool(variant, id, part =>
      part.status === 'done' ? part : { ...without(part, 'approval'), status: 'running' },
    ),
  // A refused call keeps its approval, so that the card can still show what was asked. Denied goes
  // before ok.
  tool_end: (variant, { id, ok, denied, meta }, now) =>
    withTool(variant, id, part => ({
      ...(denied ? without(part, 'output') : without(part, 'output', 'approval')),
      status: denied ? 'denied' : ok ? 'done' : 'error',
      meta,
      endedAt: now,
    })),

  steer: (variant, { id, text, from }, now) => {
    // The same message told twice appears once.
    if (variant.parts.some(part => part.type === 'steer' && part.id === id)) return variant
    return append(variant, { type: 'steer', id, text, at: now, ...(from && { from }) }, now)
  },
  agent_note: (variant, { notes }, now) =>
    append(variant, { type: 'note', id: randomId(8), items: notes, at: now }, now),
  agent: applyAgentEvent,
  // Takes up a finished answer again: the marks of its end go, its parts stay, and the new message
  // follows them under the new run id.
  resumed: (variant, { rid, text, from }, now) =>
    append(
      { ...without(variant, 'finishedAt', 'error', 'errorKind', 'progress'), rid, status: 'streaming' },
      { type: 'steer', id: randomId(8), text, at: now, from, resume: true },
      now,
    ),

  gen_start: (variant, event, now) => {
    // A repeated start would otherwise set finished jobs back to running.
    if (genAt(variant, event.id)) return variant
    return append(without(variant, 'progress'), newGenPart(event, now), now)
  },
  gen_job: applyGenJob,

  error: (variant, { message, kind, detail, taskId }, now) => ({
    ...settled(variant, now),
    status: 'error',
    error: message,
    errorKind: kind,
    errorDetail: detail,
    ...(taskId && { errorTaskId: taskId }),
  }),
  aborted: (variant, _, now) => ({ ...settled(variant, now), status: 'stopped' }),
  // Tool calls are not settled here, as they are on an error or stop: a call in the background may
  // still be running.
  done: (variant, _, now) => ({
    ...without(variant, 'progress'),
    parts: closeReasoning(variant.parts, now),
    status: 'done',
    finishedAt: now,
  }),
}

/** A sub-agent's turn fills a variant of its own inside the call that started it. Its usage counts at every level. */
function applyAgentEvent(variant: MessageVariant, { id, rid, model, event }: AgentEvent, now: number): MessageVariant {
  // Without its call the event is dropped whole, its usage included, so the totals never hold
  // usage from a sub-agent that has no place here.
  if (!toolAt(variant, id)) return variant
  const changed = withTool(variant, id, part => ({
    ...part,
    sub: applyChatEvent(part.sub ?? subAgentVariant(rid, model ?? variant.model, variant, now), event, now),
  }))
  // The recursion has counted the usage inside the sub-agent already; this adds it for the caller.
  // A usage of 5 two levels down adds 5 to both sub-agents and to the main answer.
  const usage = usageOfEvent(event)
  return usage ? { ...changed, usage: addUsage(changed.usage, usage) } : changed
}

function subAgentVariant(runId: string, model: string, parent: MessageVariant, now: number): MessageVariant {
  const { providerName } = parent
  // Both ids begin as the run id. A later resumption replaces only rid, so id stays the same for
  // the variant's whole life.
  return { id: runId, rid: runId, model, providerName, parts: [], status: 'streaming', createdAt: now }
}

/** The event itself, out of however many sub-agents it comes from. */
export function innermostEvent(event: TurnEvent | ResumedEvent): Exclude<TurnEvent | ResumedEvent, AgentEvent> {
  return event.type === 'agent' ? innermostEvent(event.event) : event
}

function usageOfEvent(event: TurnEvent | ResumedEvent): Partial<VariantUsage> | undefined {
  const inner = innermostEvent(event)
  return inner.type === 'usage' ? inner.usage : undefined
}

function newGenPart(event: GenStartEvent, now: number): GenPart {
  const { id, kind, callId, providerId, model, prompt, params, refs, inputs, count, ids, bg } = event
  // References are kept only if at least one of the three lists is there. The jobs below get a
  // record each, at least one even for a count of 0, because applyGenJob tells slots apart by
  // identity.
  const named = refs && (refs.images || refs.videos || refs.audios)
  return {
    type: 'gen',
    id,
    ...(kind === 'image' && { kind }),
    ...(callId && { callId }),
    ...(providerId && { providerId }),
    model,
    prompt,
    params,
    ...(named && { refs }),
    ...(inputs && { inputs }),
    jobs: Array.from({ length: Math.max(1, count) }, () => ({ status: 'running' })),
    ...(ids && { ids }),
    startedAt: now,
    ...(bg && { bg }),
  }
}

function applyGenJob(variant: MessageVariant, { id, index, job }: GenJobEvent): MessageVariant {
  const old = genAt(variant, id)?.jobs[index]
  // Progress that arrives after a job has ended is ignored, or a finished picture would seem to
  // run again. An index without a slot changes nothing either.
  const late = job.status === 'running' && old?.status !== 'running'
  if (!old || late) return variant
  return withPart(variant, genAt(variant, id), part => ({
    ...part,
    jobs: part.jobs.map(slot => (slot === old ? { ...slot, ...job } : slot)),
  }))
}

function settled(variant: MessageVariant, now: number): MessageVariant {
  // The status is left to the caller, which sets it to error or stopped after spreading this.
  return {
    ...without(variant, 'progress'),
    parts: settleToolsOnStop(closeReasoning(variant.parts, now), now),
    finishedAt: now,
  }
}

/** A new part ends the thinking before it. */
function append(variant: MessageVariant, part: MessagePart, now: number): MessageVariant {
  // Messages and notes come from outside the model, so they don't show that it has begun to write
  // again.
  const isModels = part.type !== 'steer' && part.type !== 'note'
  const before = isModels ? withoutRewritten(variant.parts) : variant.parts
  return { ...variant, parts: [...closeReasoning(before, now), part] }
}

/** The model has begun to write again what it was writing when it was cut off. */
function withoutRewritten(parts: MessagePart[]): MessagePart[] {
  // The marker says how many parts from the start survive. With A, B and a marker that keeps 1,
  // the next part C gives A, marker, C: B is being rewritten. Dropping keeps from the marker makes
  // this happen once only.
  const at = parts.findLastIndex(part => part.type === 'resume' && part.keeps !== undefined)
  const resume = parts[at]
  if (resume?.type !== 'resume') return parts
  return [...parts.slice(0, resume.keeps), without(resume, 'keeps'), ...parts.slice(at + 1)]
}

/** Parts off so many of the last characters of text. What stands before them is the end of an answer that went on. */
function lastSaid(parts: (TextPart | ReasoningPart)[], length: number) {
  // How many characters of text stand before the wanted tail; thinking counts for nothing. It is
  // zero or less if the length covers all the text, and then every part goes to said.
  let before = parts.reduce((sum, part) => sum + (part.type === 'text' ? part.text.length : 0), -length)
  const earlier: typeof parts = []
  const said: typeof parts = []
  for (const part of parts) {
    if (before <= 0) said.push(part)
    else if (part.type === 'reasoning') earlier.push(part)
    else {
      earlier.push({ ...part, text: part.text.slice(0, before) })
      // One part can hold the border and is split there: 9 characters with 7 before the tail give
      // 7 and 2. If the border falls on its end, no empty part is made.
      if (part.text.length > before) said.push({ ...part, text: part.text.slice(before) })
      before -= part.text.length
    }
  }
  return { earlier, said }
}

/**
 * Expects at least one part; its callers have looked at the last one already.
 */
function withLast(variant: MessageVariant, part: MessagePart): MessageVariant {
  return { ...variant, parts: [...variant.parts.slice(0, -1), part] }
}

/**
 * Searches this level only. Calls of a sub-agent are found when its own variant is handled.
 */
function toolAt(variant: MessageVariant, id: string): ToolPart | undefined {
  return variant.parts.find((part): part is ToolPart => part.type === 'tool' && part.id === id)
}

function genAt(variant: MessageVariant, id: string): GenPart | undefined {
  return variant.parts.find((part): part is GenPart => part.type === 'gen' && part.id === id)
}

/**
 * The main process doesn't know what the user has taken back while a command goes on. That stays so until the command has
 * changed more.
 */
function withUndone(part: ToolPart, meta: ToolMeta): ToolMeta {
  const { changes = [], undone } = toolMeta<CommandMeta>(part, 'cmd') ?? {}
  // The marks of single undone changes are taken off before comparing, as the list from the main
  // process lacks them.
  const made = changes.map(({ undoneAt: _, ...change }) => change)
  const now = { changes: made, ...meta }
  const isMarked = undone || changes.some(({ undoneAt }) => undoneAt)
  // If the list is the same, the stored changes go back in with their marks. An update without
  // changes counts as the same, since the stored ones fill in for it.
  return isMarked && JSON.stringify(now.changes) === JSON.stringify(made) ? { ...meta, changes, undone } : meta
}

function withTool(variant: MessageVariant, id: string, change: (part: ToolPart) => ToolPart): MessageVariant {
  return withPart(variant, toolAt(variant, id), change)
}

function withPart<Part extends MessagePart>(
  variant: MessageVariant,
  part: Part | undefined,
  change: (part: Part) => Part,
): MessageVariant {
  if (!part) return variant
  const changed = change(part)
  // A change that returns the part itself keeps the whole variant the same record; otherwise only
  // the one part is swapped and its neighbours keep their identity.
  return changed === part ? variant : { ...variant, parts: variant.parts.map(one => (one === part ? changed : one)) }
}
