/*
 * Shortens memory files by having a model rewrite them, one file after the other and chunk by
 * chunk. Each answer has to parse and pass a check on its size and number of facts before it
 * counts. A file is written once all its chunks have passed, and only if its version is still the
 * one that was read. Failures and rejections are collected in the one result that is passed along,
 * so the loop can go on to the next file.
 */
import { asText, isRecord, jsonIn } from '../../../shared/basics/values'
import {
  fewestFactsToTidy,
  type MemoryFile,
  type ModelCallFields,
  type TidyRequest,
  type TidyResult,
} from '../../../shared/memory'
import { describeRequestError, errorMessage } from '../../models'
import { log } from '../../shell'
import { countFactLines } from '../files/fact-lines'
import type { MemoryText } from '../files/memory-file'
import type { MemoryStore } from '../files/memory-store'
import { forLog, jsonBetween, type MemoryModels, questionFor, withoutFences } from './memory-models'
import { memoryTidyPrompt, otherFilesExcerpt, splitTidyChunks, tidyQuestion } from './tidy-prompt'

/**
 * Sizes are in characters, except `maxTokens`. A local model gets smaller chunks and more time for
 * each.
 */
const sizes = {
  local: { chunk: 2400, others: { each: 300, all: 900 }, maxTokens: 2500, timeoutMs: 300_000 },
  online: { chunk: 8000, others: { each: 900, all: 4000 }, maxTokens: 4000, timeoutMs: 180_000 },
}

/** Has a model say what files say in fewer lines. What happens to one file doesn't stop the others. */
export async function tidyMemoryFiles(
  store: MemoryStore,
  models: MemoryModels,
  { paths, model }: TidyRequest,
): Promise<TidyResult> {
  const result: TidyResult = { changes: [], checked: 0, rejected: 0 }
  // An empty list of paths means the same as none: the store names the files that are due.
  for (const path of paths?.length ? paths : store.needsTidy()) {
    const file = store.get(path)
    if (!file || file.lines < fewestFactsToTidy) continue
    result.checked++
    // Three outcomes: a text to write, null for an answer that can't be used, and undefined when
    // the request failed. The last sets `error` and isn't counted as rejected.
    const rewrite = await rewriteFile(file, store, models, model).catch(error => {
      log(`memory tidy failed for ${file.path}`, forLog(errorMessage(error), 1000))
      result.error = describeRequestError(error)
    })
    if (rewrite === null) result.rejected++
    if (rewrite) writeRewrite(file, rewrite, store, result)
    else store.markTidied(file.path) // or the same would be asked again and again
  }
  return result
}

/** Null when a part of it can't be used. */
async function rewriteFile(
  file: MemoryFile,
  store: MemoryStore,
  models: MemoryModels,
  model: ModelCallFields,
): Promise<MemoryText | null> {
  // What remains in `limits` is `maxTokens` and `timeoutMs`, spread into the request after the
  // model's fields so that they win.
  const { chunk: size, others, ...limits } = models.isLocal(model) ? sizes.local : sizes.online
  const otherFiles = store.list().filter(({ path }) => path !== file.path)
  const excerpt = otherFilesExcerpt(otherFiles, others)
  const rewrites: MemoryText[] = []
  for (const chunk of splitTidyChunks(file.body, size)) {
    const messages = questionFor(memoryTidyPrompt, tidyQuestion(file, chunk, excerpt))
    const answer = await models.ask({ ...model, ...limits, messages, temperature: 0.1, whole: true })
    const rewrite = parseTidyAnswer(answer)
    if (!rewrite || !isAcceptableTidy(chunk, rewrite.body)) {
      log(`memory tidy: answer not used for ${file.path} (${answer.length} characters)`)
      // One unusable chunk gives up the whole file: the joined rewrites replace the full body, so
      // a missing one would take its facts with it.
      return null
    }
    rewrites.push(rewrite)
  }
  // Chunks are joined in their old order. The first description that isn't blank stands for the
  // file, since each chunk's answer brings its own.
  return {
    body: rewrites.map(({ body }) => body.trim()).join('\n'),
    description: rewrites.find(({ description }) => description.trim())?.description ?? '',
  }
}

function writeRewrite(
  { path, version }: MemoryFile,
  rewrite: MemoryText,
  store: MemoryStore,
  result: TidyResult,
): void {
  // The model took its time. Its text would lose what was added meanwhile, and bring back what was forgotten.
  if (store.get(path)?.version !== version) {
    log(`memory tidy: not written — ${path} has changed`)
    result.rejected++
    return
  }
  try {
    const change = store.tidyWrite(path, rewrite.body, { by: 'auto', saidAt: 0 }, rewrite.description)
    if (change) result.changes.push(change)
  } catch (error) {
    // Kept in the result instead of thrown, so the remaining files still get their turn.
    result.error = errorMessage(error)
    log('memory tidy: not written —', result.error)
  }
}

/** Small models answer with the lines alone. */
function parseTidyAnswer(answer: string): MemoryText | null {
  const text = withoutFences(answer)
  // The second try finds an object with words around it, such as "Here it is: {…}".
  const json = jsonIn(text) ?? jsonBetween(text, '{}')
  if (isRecord(json) && typeof json.body === 'string') return { body: json.body, description: asText(json.description) }
  // Needs at least one list line. A brace suggests broken JSON, which would otherwise be saved as
  // if it were facts.
  return /^ *[-*] /m.test(text) && !text.includes('{') ? { body: text, description: '' } : null
}

/** A rewrite that grew has made things up, and one that shrank too much has lost some. */
function isAcceptableTidy(chunk: string, rewrite: string): boolean {
  const [before, after] = [countFactLines(chunk), countFactLines(rewrite)]
  // Of 20 facts at least 5 must remain. Below 6 a single one will do, as a few lines may all say
  // the same.
  const fewest = before >= 6 ? Math.ceil(before / 4) : 1
  const echoesQuestion = /<\/?(file|other_memory_files)\b/i.test(rewrite)
  // The fixed 80 gives short chunks space for headings: 1000 characters may become 1130, but 100
  // may become 185. Repeated tags of the question would end up in the file as text.
  return after >= fewest && after <= before && rewrite.trim().length <= chunk.length * 1.05 + 80 && !echoesQuestion
}
