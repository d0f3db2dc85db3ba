/** What we use of the engine. It describes its types in comments only (its types.js). */
declare module 'sherpa-onnx-node' {
  // The samples of a whole file as readWave gives them, or one piece cut from them.
  export interface Waveform {
    samples: Float32Array
    sampleRate: number
  }

  export interface OfflineModelConfig {
    tokens?: string
    numThreads?: number
    senseVoice?: { model?: string; language?: string; useInverseTextNormalization?: number }
    paraformer?: { model?: string }
    whisper?: { encoder?: string; decoder?: string; language?: string; task?: string }
  }

  // Holds one piece of sound: it is accepted first, then decoded, and only then does getResult
  // have its text.
  interface OfflineStream {
    acceptWaveform(wave: Waveform): void
  }

  class OfflineRecognizer {
    constructor(config: { featConfig: { sampleRate: number; featureDim: number }; modelConfig: OfflineModelConfig })
    createStream(): OfflineStream
    decode(stream: OfflineStream): void
    getResult(stream: OfflineStream): { text: string }
  }

  // The module is loaded by a dynamic import, which is why the class is reached through this
  // default export.
  const engine: { OfflineRecognizer: typeof OfflineRecognizer; readWave(path: string): Waveform }
  export default engine
}
