/*
 * Records the microphone once and turns the result into a WAV for speech recognition. `start`
 * opens the stream and feeds it to two consumers: an analyser for the level on display, and a
 * media recorder that collects encoded chunks. `stop` waits for the last chunk, decodes them all
 * and encodes the samples anew, while `cancel` drops everything. Both release the microphone
 * through `close`, and a cancelled recorder can't be started again.
 */
import { encodeWav } from '../../../shared/media/wav'

export class VoiceError extends Error {
  constructor(
    readonly kind: 'denied' | 'nodevice' | 'failed',
    message = '',
  ) {
    super(message)
  }
}

const errorKinds: Record<string, VoiceError['kind']> = {
  NotAllowedError: 'denied',
  SecurityError: 'denied',
  NotFoundError: 'nodevice',
  OverconstrainedError: 'nodevice',
}

const audio = { echoCancellation: true, noiseSuppression: true, autoGainControl: true, channelCount: 1 }
/**
 * In order of preference. When none is supported, the type stays undefined and the browser
 * chooses.
 */
const formats = ['audio/webm;codecs=opus', 'audio/webm', 'audio/ogg;codecs=opus']

export interface Recording {
  wav: Uint8Array
  seconds: number
}

/** One recording, from opening the microphone to letting it go. */
export class VoiceRecorder {
  private stream?: MediaStream
  private context?: AudioContext
  private analyser?: AnalyserNode
  private recorder?: MediaRecorder
  private stopped?: Promise<unknown>
  private startedAt?: number
  private cancelled = false
  private readonly chunks: Blob[] = []
  /**
   * Its length is also the analyser's `fftSize`, which has to be a power of two.
   */
  private readonly wave = new Uint8Array(1024)

  /** `onLost`: the microphone has gone in the middle. What it heard until then is still there. */
  async start(onLost: () => void): Promise<void> {
    try {
      this.stream = await navigator.mediaDevices.getUserMedia({ audio })
      // A cancel during the permission prompt had no stream to close yet, so the one that has just
      // arrived is closed here.
      if (this.cancelled) return this.close() // while it was opening
      this.listen(this.stream)
      // Stopping a track from code fires no `ended`, so `close` doesn't set off `onLost`.
      for (const track of this.stream.getTracks()) track.addEventListener('ended', onLost)
    } catch (error) {
      this.close()
      const { name, message } = error as Error
      throw new VoiceError(errorKinds[name] ?? 'failed', message)
    }
  }

  /** True until `stop` or `cancel`. */
  get recording(): boolean {
    return this.recorder !== undefined
  }

  /** How loud it is now, from 0 to 1. */
  level(): number {
    if (!this.analyser) return 0
    this.analyser.getByteTimeDomainData(this.wave)
    // A byte of 128 is silence. The root mean square is scaled by 3.2: a steady deviation of 32
    // gives 0.25 × 3.2 = 0.8, and from 40 on it is capped at 1.
    const sum = this.wave.reduce((all, byte) => all + ((byte - 128) / 128) ** 2, 0)
    return Math.min(1, Math.sqrt(sum / this.wave.length) * 3.2)
  }

  seconds(): number {
    return this.startedAt === undefined ? 0 : (Date.now() - this.startedAt) / 1000
  }

  async stop(): Promise<Recording> {
    if (!this.recorder) throw new VoiceError('failed', 'not recording')
    // Read first, so that the waiting and decoding below don't count as speech.
    const seconds = this.seconds()
    this.recorder.stop()
    // Cleared before the wait, so `recording` is false at once and a second `stop` is refused.
    this.recorder = undefined
    await this.stopped
    this.close()
    const { openSound, speechForm } = await import('../../media/sound/sound-source')
    const sound = await openSound(new Uint8Array(await new Blob(this.chunks).arrayBuffer()), speechForm)
    const [samples] = (await sound?.between(0, sound.duration)) ?? []
    if (!samples?.length) throw new VoiceError('failed', 'no sound was recorded')
    return { wav: encodeWav(samples, speechForm.rate), seconds }
  }

  cancel(): void {
    this.cancelled = true
    this.recorder?.stop()
    this.close()
  }

  private listen(stream: MediaStream): void {
    this.context = new AudioContext()
    this.analyser = new AnalyserNode(this.context, { fftSize: this.wave.length, smoothingTimeConstant: 0.6 })
    this.context.createMediaStreamSource(stream).connect(this.analyser)
    const recorder = new MediaRecorder(stream, { mimeType: formats.find(type => MediaRecorder.isTypeSupported(type)) })
    recorder.addEventListener('dataavailable', ({ data }) => this.chunks.push(data))
    // Made before recording begins, so it also catches a stop that comes from the browser when the
    // microphone is lost.
    this.stopped = new Promise(done => recorder.addEventListener('stop', done))
    recorder.start(250)
    this.recorder = recorder
    this.startedAt = Date.now()
  }

  private close(): void {
    for (const track of this.stream?.getTracks() ?? []) track.stop()
    void this.context?.close()
    this.stream = this.context = this.analyser = this.recorder = undefined
  }
}
