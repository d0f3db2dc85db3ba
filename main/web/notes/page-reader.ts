/*
 * Settles which model served by Ollama takes notes of pages for a turn, and hands out an object
 * bound to that model. A read sends the page, the focus and the user's question to
 * `readPageWithLocalModel`, books the tokens once notes are back, and returns them. Failures reach
 * the caller as a short reason, except that a cancelled read keeps its own error.
 */
import { urlHost } from '../../../shared/basics/addresses'
import { ollamaOrigin } from '../../../shared/models/endpoints'
import { activeHelperModel } from '../../../shared/models/local-models'
import { estimateTokens } from '../../../shared/models/token-estimate'
import { translate } from '../../../shared/texts/translate'
import type { WebPage } from '../../../shared/workspace'
import type { Turn } from '../../chat'
import { describeRequestError, type LocalModels } from '../../models'
import { log, type Program } from '../../shell'
import { noteTimeoutMs, type PageNotes, readPageWithLocalModel } from './read-page-with-local-model'

/** A model on this computer that reads long pages for the turn's online model. */
export interface PageReader {
  model: string
  read(page: WebPage, focus: string, signal: AbortSignal): Promise<PageNotes>
  /** Loads it, so that it is ready when the pages come. */
  warm(): void
}

/** Null when the user has set none for this turn. */
export function pageReaderFor(turn: Turn, local: LocalModels, { usage }: Pick<Program, 'usage'>): PageReader | null {
  const helper = localHelperFor(turn)
  if (!helper) return null
  const { model, origin, provider } = helper
  const { convId } = turn.request
  const { taskId } = turn.account

  function record({ usage: counted, ms, text, read }: PageNotes, page: WebPage): void {
    // Goes into the books only when the model's answer came without token counts. `read` is the
    // length of a prefix, so this slice is exactly the text that the model was given.
    const input = estimateTokens(page.text.slice(0, read)) + 400
    usage.record({
      ...(counted ?? { input, output: estimateTokens(text), estimated: true }),
      model,
      provider: provider.name || new URL(origin).host,
      providerId: provider.id,
      kind: 'digest',
      ...(convId && { convId }),
      ms,
      taskId,
    })
    usage.taskHelperPage(taskId)
  }

  return {
    model,
    warm: () => local.warm(origin, model),
    async read(page, focus, signal) {
      const { words: question, settings } = turn
      const task = { origin, model, focus, signal, question, keepAlive: settings.local.keepAlive }
      const notes = await readPageWithLocalModel(local, page, task).catch(error => {
        // The caller's own cancelling is passed on as it is, neither logged nor reworded as a
        // failure of the model.
        if (signal.aborted) throw error
        log(`helper: reading ${urlHost(page.url)} with ${model} failed:`, error)
        throw new Error(reasonOf(error))
      })
      // Comes after the catch, so a read that failed or was cancelled books no usage and does not
      // count as a helper page.
      record(notes, page)
      return notes
    },
  }
}

/** Models that run here anyway read their own pages. */
function localHelperFor({ request, settings }: Turn) {
  const { baseURL, preset = '', power } = request
  const helper = activeHelperModel(settings, { baseURL, preset }, power?.mode ?? 'save')
  // A helper without an Ollama origin counts as none, since both loading and reading need that
  // address.
  const origin = helper && ollamaOrigin(helper.provider.baseURL, helper.provider.preset)
  return origin ? { provider: helper.provider, model: helper.model.id, origin } : null
}

/**
 * A timeout names its limit in seconds: 150,000 ms shows as 150.
 */
function reasonOf(error: unknown): string {
  const isLate = error instanceof Error && error.name === 'TimeoutError'
  return isLate ? translate('读得太久（超过 {0} 秒）', noteTimeoutMs / 1000) : describeRequestError(error)
}
