import { WakeUp } from '../../../shared/studio/wake-up'

interface Encoder<Input> extends EventTarget {
  readonly encodeQueueSize: number
  readonly state: CodecState
  encode(input: Input, options?: VideoEncoderEncodeOptions): void
  flush(): Promise<void>
  close(): void
}

interface Outputs {
  output(
    chunk: EncodedVideoChunk | EncodedAudioChunk,
    facts?: EncodedVideoChunkMetadata | EncodedAudioChunkMetadata,
  ): void
  error(error: Error): void
}

export interface EncodedChunk {
  data: Uint8Array
  /** Microseconds. */
  ts: number
  duration: number | null
  key: boolean
}

/** One of the browser's encoders at work, for pictures or for sound, with all that it has given so far. */
export class Encoding<Input extends { close(): void }> {
  readonly chunks: EncodedChunk[] = []
  /** What a decoder is set up with. */
  description: Uint8Array | undefined
  private readonly encoder: Encoder<Input>
  private readonly news = new WakeUp()
  private failure: Error | undefined

  /** No more than `mostWaiting` inputs wait for it, however long the video. */
  constructor(
    start: (outputs: Outputs) => Encoder<Input>,
    private readonly mostWaiting: number,
  ) {
    this.encoder = start({
      output: (chunk, facts) => {
        const data = new Uint8Array(chunk.byteLength)
        chunk.copyTo(data)
        this.chunks.push({ data, ts: chunk.timestamp, duration: chunk.duration, key: chunk.type === 'key' })
        const description = facts?.decoderConfig?.description
        if (description) this.description = copyOf(description)
      },
      error: error => {
        this.failure = error
        this.news.wake()
      },
    })
    this.encoder.addEventListener('dequeue', this.news.wake)
  }

  /** Closes the input, and waits while the encoder is behind. */
  async add(input: Input, options?: VideoEncoderEncodeOptions): Promise<void> {
    try {
      if (this.failure) throw this.failure
      this.encoder.encode(input, options)
    } finally {
      input.close()
    }
    await this.news.until(() => this.failure || this.encoder.encodeQueueSize <= this.mostWaiting)
  }

  async finish(): Promise<void> {
    if (this.failure) throw this.failure
    await this.encoder.flush()
  }

  close(): void {
    if (this.encoder.state !== 'closed') this.encoder.close()
  }
}

function copyOf(source: AllowSharedBufferSource): Uint8Array {
  const bytes = ArrayBuffer.isView(source)
    ? new Uint8Array(source.buffer, source.byteOffset, source.byteLength)
    : new Uint8Array(source)
  return bytes.slice()
}
