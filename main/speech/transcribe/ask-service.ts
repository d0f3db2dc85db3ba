/*
 * Sends one recording to the chosen model service and turns a failure into advice for the user.
 * The address and the model's name decide between the audio endpoint and chat; an unrecognised
 * model on a local server may be tried at both. Status and body of the final error then pick the
 * message. The error itself stays attached as `cause`, which the retries for subtitles read.
 */
import type { Net } from '../../../desktop'
import { isLocalServer } from '../../../shared/models/endpoints'
import { asrModelPattern, knownSpeechService } from '../../../shared/speech/speech-service'
import { translate } from '../../../shared/texts/translate'
import { clipForLog, describeRequestError, HttpError, type OneAnswer, technicalReason } from '../../models'
import { log } from '../../shell'
import { type ServiceRequest, transcribeViaAudioApi, transcribeViaChat } from './routes'

const modelMissingPattern = /model[^"]*not found|does not exist|model_not_found|no such model/i
const modelUnloadablePattern = /unknown model architecture|error loading model|failed to load model/i

/** Has a model service transcribe a recording. Rejects with a text that tells the user what to do. */
export async function askService(net: Pick<Net, 'fetch'>, request: ServiceRequest): Promise<OneAnswer> {
  try {
    return await tryRoutes(net, request)
  } catch (error) {
    // A cancelled request rejects with a plain 'aborted', with neither log entry nor cause, so no
    // caller takes it for a refusal.
    if (request.signal?.aborted) throw new Error('aborted')
    log('voice: transcription failed', labelOf(request), clipForLog(technicalReason(error), 300))
    throw new Error(explain(error, request), { cause: error })
  }
}

async function tryRoutes(net: Pick<Net, 'fetch'>, request: ServiceRequest): Promise<OneAnswer> {
  const { baseURL } = request.provider
  if (knownSpeechService(baseURL).byChat) return transcribeViaChat(net, request)
  // From here on the name counts: a recognised speech model goes to the audio endpoint with no
  // second try through chat.
  if (asrModelPattern.test(request.model)) return transcribeViaAudioApi(net, request)
  if (!isLocalServer(baseURL)) return transcribeViaChat(net, request)
  // On the user's own server, a model's name says nothing of what it is.
  try {
    return await transcribeViaAudioApi(net, request)
  } catch (error) {
    const noSuchRoute = error instanceof HttpError && [400, 404, 405, 501].includes(error.status)
    // A 404 can also mean that the route exists but the model doesn't. "model 'ears:v2' not found"
    // is rethrown, so that `explain` can name the model.
    if (!noSuchRoute || modelMissingPattern.test(error.body)) throw error
    log('voice: no audio endpoint, asking through chat', labelOf(request), error.status)
    return transcribeViaChat(net, request)
  }
}

function explain(error: unknown, request: ServiceRequest): string {
  const reason = describeRequestError(error)
  if (!(error instanceof HttpError)) return reason
  // The body is read before the status: a 500 with "Failed to load model" gets this advice, where
  // the status alone would give just the plain reason.
  if (modelUnloadablePattern.test(error.body)) {
    return translate(
      '「{0}」加载不了：它不是这个服务能运行的模型（日志里是 unknown model architecture）。上传到 Ollama 的 Whisper 一类语音模型大多是这样。语音输入请换一个语音识别服务，例如 gpt-transcribe、SenseVoice，或者能听音频的模型。',
      labelOf(request),
    )
  }
  if (modelMissingPattern.test(error.body)) return explainMissingModel(request)
  if (error.status !== 404 && error.status !== 405) return reason
  return translate(
    '「{0}」不支持语音转文字（{1}）。换一个语音识别模型试试，例如 gpt-transcribe、SenseVoice。',
    labelOf(request),
    reason,
  )
}

/** Mostly the tag after the colon is wrong. */
function explainMissingModel({ provider, model }: ServiceRequest): string {
  const baseOf = (id: string) => id.split(':')[0]?.toLowerCase()
  // Asked for 'ears:v2' with 'Ears:latest' listed, both come down to 'ears', and the listed one is
  // suggested.
  const alike = provider.models.map(({ id }) => id).filter(id => id !== model && baseOf(id) === baseOf(model))
  const text =
    alike.length > 0
      ? '「{0}」里没有「{1}」这个模型，你下载的是不是「{2}」？到「设置 → 通用 → 语音输入」把模型名改成一样的。'
      : '「{0}」里没有「{1}」这个模型。检查一下「设置 → 通用 → 语音输入」里的模型名，要和下载或开通的完全一致。'
  return translate(text, provider.name, model, alike.join(translate('、')))
}

function labelOf({ provider, model }: ServiceRequest): string {
  return `${provider.name} · ${model}`
}
