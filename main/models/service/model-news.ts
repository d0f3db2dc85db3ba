/*
 * Wraps the promise of an answer and passes its result or error on unchanged, while the pages hear
 * of a model whose state has changed. Success counts as "not gone", a refusal of the kind `gone`
 * as "gone"; `tellNews` compares this with the entry in the settings.
 */
import { accountPresetId } from '../../../shared/account/account'
import { chatNews } from '../../../shared/channels/chat'
import { kilnorPresetId } from '../../../shared/models/kilnor'
import { isGone } from '../../../shared/models/model-end'
import { type Program, tellPages } from '../../shell'
import { HttpError } from '../errors/http-error'
import { refusalKind } from '../errors/refusal-kind'
import { findProvider } from './provider-lookup'

interface Asked {
  providerId?: string | undefined
  baseURL: string
  model: string
}

/** Tells the page when a service refuses a model as gone, and when one that seemed to have gone answers. */
export async function withNewsOfModel<Answer>(
  asked: Asked,
  program: Pick<Program, 'platform' | 'settings'>,
  answer: Promise<Answer>,
): Promise<Answer> {
  try {
    const given = await answer
    tellNews(asked, program, false)
    return given
  } catch (error) {
    // Other errors, such as a lost connection, say nothing about whether the model still exists.
    if (error instanceof HttpError && refusalKind(error) === 'gone') tellNews(asked, program, true)
    throw error
  }
}

/** Services that tell themselves which models they have. */
const catalogues = [accountPresetId, kilnorPresetId]

function tellNews(
  { providerId, baseURL, model }: Asked,
  { platform, settings }: Pick<Program, 'platform' | 'settings'>,
  gone: boolean,
): void {
  // Sends only changes: a model already marked gone that is refused again ends here, as does one
  // unmarked that answers. Without an entry in the settings there is nothing to compare with.
  const provider = findProvider(settings.current.providers, providerId, baseURL)
  const entry = provider?.models.find(({ id }) => id === model)
  if (!provider || !entry || catalogues.includes(provider.preset) || isGone(entry) === gone) return
  tellPages(platform.channels, chatNews.onModelNews, { providerId: provider.id, model, gone })
}
