/*
 * Turns one finished request into a usage record and hands it to the `book` that the caller
 * passes. Counts from the service go first; without them, `estimateUsage` works them out from the
 * messages and the answer's text.
 */
import { urlHost } from '../../../shared/basics/addresses'
import type { NewUsageRecord, RequestUsage } from '../../../shared/chat/usage'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { estimateMessageTokens, estimateTokens } from '../../../shared/models/token-estimate'
import { log, measureMedia, type Program } from '../../shell'

interface Asked extends Pick<NewUsageRecord, 'kind' | 'feature' | 'model' | 'providerId' | 'convId'> {
  baseURL: string
  /**
   * When absent or empty, the host of `baseURL` is recorded instead.
   */
  providerName?: string
  messages: ProviderMessage[]
}

/** Counts a request outside of any turn in the usage book. */
export function bookAnswer(
  { messages, model, baseURL, providerId, providerName, kind, feature, convId }: Asked,
  { text, usage }: { text: string; usage?: RequestUsage | null },
  book: Pick<Program['usage'], 'record'>,
  ms: number,
): void {
  // The estimate runs in here too: an error in counting or recording ends in the log, and the
  // caller carries on with its answer.
  try {
    book.record({
      ...(usage ?? estimateUsage(messages, model, text)),
      model,
      provider: providerName || urlHost(baseURL),
      ...(providerId && { providerId }),
      kind,
      ...(feature && { feature }),
      ...(convId && { convId }),
      ms,
    })
  } catch (error) {
    log('usage record failed', error)
  }
}

/**
 * `estimated` travels into the record with the counts, which tells them from a service's own.
 */
function estimateUsage(messages: ProviderMessage[], model: string, text: string): RequestUsage {
  const input = estimateMessageTokens(messages, [], model, measureMedia)
  return { input, output: estimateTokens(text), estimated: true }
}
