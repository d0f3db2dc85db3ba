/*
 * Learns from a finished piece of conversation: it asks a model for edits, applies them to the
 * store and records how that went. Candidates are asked in turn, and a request that fails or an
 * answer that can't be read passes the job on to the next. The first readable answer ends the
 * search, even if it proposes nothing or can't be written. Permission is asked again after each
 * wait, so that a no given meanwhile still counts.
 */
import type { FailedModel, LearnJob, LearnReport, LearnResult } from '../../../shared/memory'
import { translate } from '../../../shared/texts/translate'
import { describeRequestError, errorMessage } from '../../models'
import { log } from '../../shell'
import { MemoryFullError } from '../files/memory-error'
import type { MemoryStore } from '../files/memory-store'
import { memoryLearnMessages } from './learn-prompt'
import { forLog, type MemoryModels } from './memory-models'
import { applyMemoryOps, parseMemoryOps } from './memory-ops'

class UnreadableAnswer extends Error {}

export interface LearnTerms {
  /** Keep sensitive details without being asked to. */
  sensitive: boolean
  /** Asked before each model is, and right before anything is written: the user may say no at any time. */
  mayRemember(): boolean
}

/** Asks one model after the other what should change in memory, until one has an answer. Throws when none could be asked. */
export async function learnMemory(
  store: MemoryStore,
  models: MemoryModels,
  job: LearnJob,
  { sensitive, mayRemember }: LearnTerms,
): Promise<LearnResult> {
  // Without words from the user there is no source of facts, so no model is asked and no report is
  // stored.
  if (!job.messages.some(({ role, text }) => role === 'user' && text.trim())) return { changes: [], skipped: 'nothing' }
  const failed: FailedModel[] = []
  let lastError: unknown
  for (const call of candidatesOf(job)) {
    const { model } = call
    // A no leaves `asking` false without sending a request, and the check after the await ends the
    // run. `Promise.resolve` gives that plain false a `catch` too.
    const asking = mayRemember() && askForOps(store, models, { ...job, model: call }, sensitive)
    const ops = await Promise.resolve(asking).catch(error => {
      log(`memory learn: ${model} failed:`, forLog(errorMessage(error), 1000))
      failed.push({ model, error: describeRequestError(error) })
      lastError = error
    })
    if (!mayRemember()) return { changes: [], skipped: 'refused' }
    // An empty list is truthy: "nothing to change" is an answer, and no fallback is asked.
    if (ops) return takeAnswer(store, job, { model, ops, failed })
  }
  // The last failure becomes the headline and the earlier ones the list. If A and then B fail, the
  // report names B with its error, and `failed` holds A.
  report(store, job, { ok: false, model: job.model.model, ...failed.at(-1), failed: failed.slice(0, -1) })
  // The last candidate decides: an unreadable answer is a result, any other error goes to the
  // caller.
  if (lastError instanceof UnreadableAnswer) return { changes: [], skipped: 'unreadable', failed }
  throw lastError
}

function candidatesOf({ model, fallbacks }: LearnJob) {
  // Keeps the first of each address and model pair, so a fallback that equals the main model isn't
  // asked twice. The same model name at another address stays.
  return [model, ...fallbacks].filter(
    (one, at, all) => all.findIndex(other => other.baseURL === one.baseURL && other.model === one.model) === at,
  )
}

async function askForOps(store: MemoryStore, models: MemoryModels, job: LearnJob, sensitive: boolean) {
  const local = models.isLocal(job.model)
  const answer = await models.ask({
    ...job.model,
    messages: memoryLearnMessages(store, job, { local, sensitive }),
    convId: job.convId,
    maxTokens: 2000,
    temperature: 0.2,
    timeoutMs: local ? 240_000 : 120_000,
  })
  const ops = parseMemoryOps(answer)
  if (ops) return ops
  log(`memory learn: unreadable answer from ${job.model.model} (${answer.length} characters)`)
  throw new UnreadableAnswer(translate('回答的格式看不懂'))
}

function takeAnswer(
  store: MemoryStore,
  job: LearnJob,
  { model, ops, failed }: { model: string; ops: unknown[]; failed: FailedModel[] },
): LearnResult {
  const { convId, convTitle, saidAt } = job
  let applied: ReturnType<typeof applyMemoryOps>
  try {
    applied = applyMemoryOps(store, ops, { by: 'auto', convId, convTitle, saidAt })
  } catch (error) {
    log('memory learn: not written —', error)
    report(store, job, { ok: false, model, failed, error: errorMessage(error) })
    // Full memory is an outcome to show, with the answering model listed among the failed. Other
    // errors are thrown on, after the report is stored.
    if (!(error instanceof MemoryFullError)) throw error
    return { changes: [], skipped: 'full', failed: [...failed, { model, error: errorMessage(error) }] }
  }
  const { changes, refused } = applied
  const after = failed.length > 0 ? ` (after ${failed.map(one => one.model).join(', ')} failed)` : ''
  log(`memory learn: ${model} ${ops.length} op(s) proposed, ${changes.length} applied${after}`)
  const total = (lines: 'added' | 'removed') => changes.flatMap(change => change[lines]).length
  report(store, job, { ok: true, model, added: total('added'), removed: total('removed'), failed })
  return { changes, model, ...(refused.length > 0 && { refused }), ...(failed.length > 0 && { failed }) }
}

function report(store: MemoryStore, { convId, convTitle }: LearnJob, { failed, ...outcome }: Omit<LearnReport, 'at'>) {
  store.setLastLearn({ at: Date.now(), convId, convTitle, ...outcome, ...(failed?.length ? { failed } : {}) })
}
