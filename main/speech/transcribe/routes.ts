/** The two ways in which a model service takes a recording. Both throw `HttpError` for what it refuses. */
import type { Net } from '../../../desktop'
import { asText, ellipsize, fieldsOf, isRecord, jsonIn, oneLine } from '../../../shared/basics/values'
import type { ProviderEntry } from '../../../shared/models/providers'
import type { LanguageSetting } from '../../../shared/settings/settings'
import { asrModelPattern } from '../../../shared/speech/speech-service'
import { translate } from '../../../shared/texts/translate'
import { newsOfBalance } from '../../account'
import {
  answerIn,
  assertAnswered,
  authHeaders,
  buildMultipart,
  HttpError,
  isHtmlPage,
  joinApiUrl,
  normalizeUsage,
  type OneAnswer,
  postCompletion,
  refusalOf,
  stripThinkBlocks,
} from '../../models'
import { dataUrlOf } from '../../shell'

export interface ServiceRequest {
  provider: ProviderEntry
  model: string
  wav: Uint8Array
  language: LanguageSetting
  signal?: AbortSignal
}

const timeoutMs = 180_000

const transcriptionPrompt =
  'Transcribe this recording exactly as spoken, in the language it is spoken in. Output only the transcript — no quotes, labels or comments. If nothing intelligible is said, output nothing.'
/**
 * A setting without an entry, such as 'auto', adds nothing to the prompt.
 */
const languageHints: Partial<Record<LanguageSetting, string>> = {
  zh: ' The speech is in Chinese.',
  en: ' The speech is in English.',
}

/** OpenAI's newer models, which refuse the field of the older ones. */
const takesLanguages = /gpt-transcribe/i

export async function transcribeViaAudioApi(net: Pick<Net, 'fetch'>, request: ServiceRequest): Promise<OneAnswer> {
  const { provider, model, wav, language, signal } = request
  const languageField = takesLanguages.test(model) ? 'languages[]' : 'language'
  // With 'auto' this is `false`, which spreads to nothing, so no language field is sent at all.
  const spoken = language !== 'auto' && { [languageField]: language }
  const { body, type } = buildMultipart({ model, response_format: 'json', ...spoken }, [
    { name: 'file', filename: 'speech.wav', mime: 'audio/wav', bytes: wav },
  ])
  // The content type has to be the one built along with this body, since a multipart header names
  // the boundary between the fields.
  const headers = { 'Content-Type': type, ...authHeaders(provider) }
  const response = await net.fetch(joinApiUrl(provider.baseURL, '/audio/transcriptions'), {
    method: 'POST',
    headers,
    body,
    timeoutMs,
    signal,
  })
  if (!response.ok) throw await refusalOf(response, provider.baseURL)
  // Read as text first, because a body can be read just once and may turn out to be JSON, bare
  // text or a web page.
  const text = await response.text()
  // An `error` field in it becomes an `HttpError` of status 400, which lets `tryRoutes` go on to
  // chat for an unrecognised model on a local server.
  const answer = jsonIn(text)
  // Some refuse inside an answer that is a success.
  if (fieldsOf(answer).error) throw new HttpError(400, text)
  // Must come before bare text is accepted below, or a login page sent with status 200 would pass
  // for a transcript.
  if (isHtmlPage(text)) {
    throw new Error(translate('接口返回的内容无法解析：{0}', ellipsize(oneLine(text), 200)))
  }
  // The JSON string "hello" loses its quotes here, while a body of bare words is taken as it came,
  // trimmed.
  if (!isRecord(answer)) return { text: (typeof answer === 'string' ? answer : text).trim(), usage: null }
  // Null and missing fields are passed over, so {"text":null,"result":" hello "} gives 'hello'. An
  // empty `text` is an answer and stays empty.
  return { text: asText(answer.text ?? answer.transcript ?? answer.result).trim(), usage: normalizeUsage(answer.usage) }
}

export async function transcribeViaChat(net: Pick<Net, 'fetch'>, request: ServiceRequest): Promise<OneAnswer> {
  const { provider, model, wav, language, signal } = request
  // Decides three things below: whether the prompt goes along, whether the sound is a data URL or
  // bare base64 with a format, and how the language is told.
  const isListener = asrModelPattern.test(model)
  const question = { type: 'text', text: transcriptionPrompt + (languageHints[language] ?? '') }
  const recording = isListener
    ? { data: dataUrlOf('audio/wav', wav) }
    : { data: Buffer.from(wav).toString('base64'), format: 'wav' }
  const body = {
    model,
    messages: [
      // A model that only listens takes no words beside the recording.
      { role: 'user', content: [...(isListener ? [] : [question]), { type: 'input_audio', input_audio: recording }] },
    ],
    ...(isListener
      ? language !== 'auto' && { asr_options: { language } }
      : { stream: true, stream_options: { include_usage: true } }), // some that can hear answer in streams only
  }
  const { baseURL } = provider
  const hearNews = newsOfBalance(baseURL)
  const response = await postCompletion(provider, body, { fetch: net.fetch, timeoutMs, signal })
  // Streaming brings no partial results here: the whole body is awaited and then parsed in one go.
  const answer = answerIn(await response.text(), { baseURL, model }, hearNews)
  assertAnswered(answer) // of half a transcript, nobody would miss the rest
  // Thinking is cut out of the joined text, as its tags may be split between two pieces of a
  // stream.
  return { text: stripThinkBlocks(answer.text).trim(), usage: answer.usage }
}
