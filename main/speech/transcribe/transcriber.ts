/*
 * Turns recordings into text, offline or through a service as the settings say, and books the use.
 * Dictation follows the user's choice, subtitles prefer an offline model, and the sound of a video
 * is heard offline or not at all. Online work goes piece by piece through `hearEach`, which
 * remembers finished pieces until the whole is done, so that a repeated call resumes after a
 * failure. Subtitles also wait and retry when a service is busy. Settings are read anew at each
 * call.
 */
import { setTimeout } from 'node:timers/promises'
import { urlHost } from '../../../shared/basics/addresses'
import type { HeardSpeech, Transcript, VoiceTestResult } from '../../../shared/channels/speech'
import type { NewUsageRecord } from '../../../shared/chat/usage'
import { estimateAudioTokens, estimateTokens } from '../../../shared/models/token-estimate'
import type { LanguageSetting } from '../../../shared/settings/settings'
import type { SpeechModel } from '../../../shared/speech/offline-models'
import { cutRecording, joinedTexts } from '../../../shared/speech/speech-chunks'
import {
  knownSpeechService,
  offlineProviderId,
  pickSpeechService,
  type SpeechServiceChoice,
} from '../../../shared/speech/speech-service'
import { translate } from '../../../shared/texts/translate'
import { errorMessage, HttpError, refusalKind } from '../../models'
import { log, type Program, shortDigest } from '../../shell'
import type { OfflineRecognizer, Recognized } from '../recognizer/offline-recognizer'
import { OfflineSpeechError } from '../recognizer/run-recognizer'

export interface Recording {
  wav: Uint8Array
  seconds: number
}

export interface TranscriptResult extends Transcript {
  ms: number
}

export interface SubtitleTranscripts {
  /** One for each recording; empty where nothing was understood. */
  texts: string[]
  /** Who heard the recordings. */
  via: string
}

type OnlineChoice = Extract<SpeechServiceChoice, { local: false }>

/** Until a minute has passed, and with it the limit of most services. */
const mostTries = 7
/**
 * A service that asks for a longer pause than this is not waited for; its refusal goes to the user
 * at once.
 */
const longestWaitMs = 120_000

/** Turns recordings into text, by whom the settings choose, and books what that used. */
export class Transcriber {
  /** What a service has heard of sounds that it did not get to the end of: the next try must not pay for it again. */
  private readonly heardBefore = new Map<string, string>()

  constructor(
    private readonly program: Pick<Program, 'platform' | 'settings' | 'usage'>,
    private readonly offline: OfflineRecognizer,
  ) {}

  prepare(): void {
    // Nobody waits for the warming, and for an online choice there is nothing to warm.
    if (this.choice?.local) void this.offline.warmSpeechModel(this.choice.model)
  }

  /** Rejects with a text for the user. What was meant for the offline recogniser never goes to a service instead. */
  async transcribeSpeech(
    { wav, seconds }: Recording,
    { language = this.language, signal }: { language?: LanguageSetting; signal?: AbortSignal } = {},
  ): Promise<TranscriptResult> {
    // Taken once, since the getter asks the settings each time and the steps below must agree on
    // one choice.
    const { choice } = this
    if (!choice) throw new Error(translate('还没有设置语音识别服务：到「设置 → 通用 → 语音输入」选一个'))
    if (choice.local) {
      const { texts, model, ms } = await this.booked(
        this.offline.recognizeFile(choice.model, wav, language, seconds),
        seconds,
      )
      return { text: texts[0] ?? '', model: model.name, provider: translate('本机离线'), ms }
    }
    const { provider, model } = choice
    // Without a known limit `longest` is infinite, and the recording goes out whole.
    const { longest = Number.POSITIVE_INFINITY } = knownSpeechService(provider.baseURL)
    const since = Date.now()
    const pieces = seconds > longest ? cutRecording(wav, longest) : [{ wav, seconds }]
    const texts = await this.hearEach(choice, language, pieces, piece =>
      this.hearOnline(choice, piece, { language, signal }),
    )
    return { text: joinedTexts(texts), model, provider: provider.name, ms: Date.now() - since }
  }

  /** Where an earlier try broke off, it goes on. */
  private async hearEach(
    { provider, model }: OnlineChoice,
    language: LanguageSetting,
    pieces: Recording[],
    hear: (piece: Recording) => Promise<string>,
    onHeard?: (count: number) => void,
  ): Promise<string[]> {
    const texts: string[] = []
    // The key covers provider, model, language and sound, so a text is reused just for the same
    // question to the same service. After a change of model, the pieces are asked for again.
    const keys = pieces.map(({ wav }) => `${provider.id} ${model} ${language} ${shortDigest(wav, 40)}`)
    for (const [i, piece] of pieces.entries()) {
      const key = keys[i] ?? ''
      // With `??`, a remembered empty text counts as heard; a silent piece is not sent a second
      // time.
      const text = this.heardBefore.get(key) ?? (await hear(piece))
      // Stored after the answer is in, so a failing piece leaves the earlier ones remembered. For
      // subtitles this runs inside another `hearEach` that may use the same key: the inner one
      // deletes it when done, and the outer one then stores it again.
      this.heardBefore.set(key, text)
      texts.push(text)
      onHeard?.(texts.length)
    }
    // Reached only when all pieces succeeded. From then on the same recording counts as new and is
    // sent again.
    for (const key of keys) this.heardBefore.delete(key)
    return texts
  }

  private async hearOnline(
    { provider, model }: OnlineChoice,
    { wav, seconds }: Recording,
    how: { language: LanguageSetting; signal: AbortSignal | undefined },
  ): Promise<string> {
    const since = Date.now()
    const { askService } = await import('./ask-service')
    const { text, usage } = await askService(this.program.platform.net, { provider, model, wav, ...how })
    const ms = Date.now() - since
    // Some services report no usage. The tokens are then estimated from the seconds and the text,
    // and marked as such.
    const used = usage ?? { input: estimateAudioTokens(model, seconds), output: estimateTokens(text), estimated: true }
    // Booked for each piece as soon as it is answered, so what was heard before a later failure is
    // still counted, and counted once.
    this.book(
      { ...used, model, provider: provider.name || urlHost(provider.baseURL), providerId: provider.id, ms },
      seconds,
    )
    return text
  }

  /** Offline wherever that can be, whatever the choice for dictation: a service would get a request for each piece. */
  async transcribeSubtitles(
    pieces: Recording[],
    signal?: AbortSignal,
    onHeard?: (count: number) => void,
  ): Promise<SubtitleTranscripts> {
    const model = this.offlineModel()
    if (model) {
      // The batch is booked as one record over the total length, unlike the online way with a
      // record for each request.
      const seconds = pieces.reduce((sum, piece) => sum + piece.seconds, 0)
      const wavs = pieces.map(({ wav }) => wav)
      const { texts } = await this.booked(
        this.offline.recognizeBatch(model.id, wavs, this.language, seconds, { signal, onHeard }),
        seconds,
      )
      return { texts, via: model.name }
    }
    const { choice } = this
    // A local choice ends here too: it means that no offline model is usable, and there is no
    // service to fall back on.
    if (!choice || choice.local) {
      throw new OfflineSpeechError(
        translate('还没有语音识别：到「设置 → 通用 → 语音输入」下载一个离线识别模型（免费，不联网）'),
      )
    }
    const hear = (piece: Recording) => this.hearPatiently(piece, signal)
    const texts = await this.hearEach(choice, this.language, pieces, hear, onHeard)
    return { texts, via: `${choice.provider.name} · ${choice.model}` }
  }

  /** A long recording is more than many services take in a minute. */
  private async hearPatiently(piece: Recording, signal: AbortSignal | undefined): Promise<string> {
    for (let tries = 1; ; tries++) {
      try {
        // Goes through `transcribeSpeech` so that a piece above the service's limit is still cut.
        return (await this.transcribeSpeech(piece, { signal })).text
      } catch (error) {
        // `askService` wraps the refusal in an error with a text for the user, so its status has
        // to be read from `cause`. A cancelled request has none and is thrown on at once.
        const refusal = error instanceof Error ? error.cause : undefined
        const isBusy = refusal instanceof HttpError && (refusalKind(refusal) === 'busy' || refusal.status === 503)
        if (!isBusy || tries === mostTries || refusal.retryAfter > longestWaitMs) throw error
        // The wait doubles from one second: 1, 2, 4, 8, 16 and 32 seconds make 63 over the six
        // pauses between seven tries. A longer `retryAfter` wins. Cancelling ends the wait by
        // rejecting.
        await setTimeout(Math.max(refusal.retryAfter, 500 * 2 ** tries), undefined, { signal })
      }
    }
  }

  /** The sound of an attached video, which nobody has asked to send anywhere: it stays on this computer. */
  async hearVideo({ wav, seconds }: Recording): Promise<HeardSpeech> {
    const model = this.offlineModel()
    if (!model) return { text: null, why: 'model' }
    // A failure becomes a result instead of a rejection; `booked` has already logged its reason.
    return this.booked(this.offline.recognizeFile(model.id, wav, this.language, seconds), seconds).then(
      ({ texts }) => ({ text: texts[0] ?? '' }),
      () => ({ text: null, why: 'failed' }),
    )
  }

  /** A real request, booked like any other. */
  async test(recording: Recording): Promise<VoiceTestResult> {
    const { choice } = this
    if (!choice) return { ok: false, error: translate('还没有设置语音识别服务') }
    if (choice.local && !this.offline.has(choice.model)) return { ok: false, error: translate('这个离线模型还没下载') }
    try {
      const { text, ms, model } = await this.transcribeSpeech(recording, { language: 'zh' })
      // An empty text counts as failure here, though `transcribeSpeech` returns it as a normal
      // result.
      return text
        ? { ok: true, text, ms, model }
        : { ok: false, error: translate('能连上，但什么也没听出来'), ms, model }
    } catch (error) {
      return { ok: false, error: errorMessage(error) }
    }
  }

  private get choice() {
    return pickSpeechService(this.program.settings.current)
  }

  private get language(): LanguageSetting {
    return this.program.settings.current.voice.language
  }

  private offlineModel(): SpeechModel | null {
    // Hands over the user's own offline model if that is the choice, and otherwise leaves the pick
    // to the recogniser.
    return this.offline.usableModel(this.choice?.local ? this.choice.model : undefined)
  }

  private async booked(recognizing: Promise<Recognized>, seconds: number): Promise<Recognized> {
    // A failed recognition is logged and passed on, and nothing is booked for it.
    const recognized = await recognizing.catch(error => {
      log('voice: offline recognition failed', errorMessage(error))
      throw error
    })
    const { model, ms } = recognized
    // Offline work uses no tokens, so just its time and the length of the sound are recorded.
    this.book(
      { input: 0, output: 0, model: model.name, provider: translate('本机'), providerId: offlineProviderId, ms },
      seconds,
    )
    return recognized
  }

  private book(used: Omit<NewUsageRecord, 'kind'>, seconds: number): void {
    // Trouble with the records must not cost the user a finished transcript, so it is logged and
    // goes no further.
    try {
      // Seconds are kept to one decimal: 2.34 becomes 2.3.
      this.program.usage.record({ ...used, kind: 'transcribe', audioSec: Math.round(seconds * 10) / 10 })
    } catch (error) {
      log('usage record failed', error)
    }
  }
}
