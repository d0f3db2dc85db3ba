import { siteOf } from '../../../shared/basics/addresses'
import type { FirstAnswer } from '../../../shared/channels/chat'
import { apiFormatOf } from '../../../shared/models/api-format'
import { findPreset } from '../../../shared/models/provider-presets'
import type { ProviderEntry } from '../../../shared/models/providers'
import { within } from '../../../shared/pacing/within'
import { translate } from '../../../shared/texts/translate'
import type { Program } from '../../shell'
import { classifyChatError } from '../errors/classify-error'
import { HttpError, isStrayPage } from '../errors/http-error'
import { describeRequestError, errorMessage } from '../errors/provider-errors'
import { refusalKind } from '../errors/refusal-kind'
import { asking } from './model-probe'
import { chatTrial, toolTrial } from './probe-trials'

const longestMs = 60_000
const longestAnswerMs = 30_000

/** Says neither what its models can do nor which of them call tools, and has many that don't. */
const unknownTools = /(^|\.)siliconflow\.(cn|com)$/

/** Asks the models one after the other until one answers. Never fails. */
export async function findFirstAnswer(
  provider: ProviderEntry,
  models: string[],
  program: Pick<Program, 'platform' | 'usage'>,
): Promise<FirstAnswer> {
  const until = Date.now() + longestMs
  const { question, judge } = unknownTools.test(siteOf(provider.baseURL)) ? toolTrial : chatTrial
  const lastKnown = models.findLastIndex(id => findPreset(provider)?.models.includes(id))
  let speaks: string | undefined
  let failure: { model: string; error: unknown } | undefined
  for (const [i, model] of models.entries()) {
    const left = until - Date.now()
    if (left <= 0) break
    try {
      const answer = asking(provider, model, program)(apiFormatOf(provider), question)
      const verdict = judge(await within(Math.min(left, longestAnswerMs), answer, giveUp))
      if (verdict === 'ok') return { model }
      if (question.tools) speaks ??= model
    } catch (error) {
      if (isUnreached(error)) return { error: describeRequestError(error), unreached: true }
      const isEmpty = i >= lastKnown && error instanceof HttpError && refusalKind(error) === 'money'
      if (isEmpty || !failure) failure = { model, error }
      if (isEmpty) break
    }
  }
  if (speaks) return { model: speaks }
  return { error: failure ? reasonOf(failure) : translate('没有正常回答'), unreached: false }
}

/** Where the model itself has to be seen to, such as by activating it, the user is told how. */
function reasonOf({ model, error }: { model: string; error: unknown }): string {
  const { kind, message } = classifyChatError(error, { model })
  return kind === 'closed' ? message : describeRequestError(error)
}

function giveUp(): never {
  throw new DOMException('The model takes too long', 'TimeoutError')
}

/** No other model of this service would fare better. */
function isUnreached(error: unknown): boolean {
  if (error instanceof HttpError) return error.status === 401 || isStrayPage(error)
  return !/TimeoutError|timed?.?out/i.test(errorMessage(error))
}
