/**
 * The recogniser that comes with Tavrin, a program of its own: the engine ends its whole process when it dislikes a
 * model. It takes the options of the engine's command line and WAV files, and prints a line of JSON for each file.
 */
import { writeSync } from 'node:fs'
import { parseArgs } from 'node:util'
import type { OfflineModelConfig } from 'sherpa-onnx-node'
import { cutAtPauses, joinedTexts, speechRate } from '../../../shared/speech/speech-chunks'

/** In seconds. Whisper drops what comes after 30, and the others need memory by the square of the length. */
const longestPiece = 28

function modelConfigOf(options: Record<string, unknown>): OfflineModelConfig {
  const option = (name: string) => String(options[name] ?? '')
  return {
    tokens: option('tokens'),
    numThreads: Number(option('num-threads')) || 1,
    senseVoice: {
      model: option('sense-voice-model'),
      language: option('sense-voice-language'),
      useInverseTextNormalization: Number(option('sense-voice-use-itn')),
    },
    paraformer: { model: option('paraformer') },
    whisper: {
      encoder: option('whisper-encoder'),
      decoder: option('whisper-decoder'),
      language: option('whisper-language'),
      task: option('whisper-task'),
    },
  }
}

async function main(): Promise<void> {
  const { values, positionals } = parseArgs({ strict: false })
  const { default: engine } = await import('sherpa-onnx-node')
  const featConfig = { sampleRate: speechRate, featureDim: 80 }
  const recognizer = new engine.OfflineRecognizer({ featConfig, modelConfig: modelConfigOf(values) })
  for (const path of positionals) {
    const { samples, sampleRate } = engine.readWave(path)
    const texts = cutAtPauses(samples, longestPiece).map(piece => {
      const stream = recognizer.createStream()
      stream.acceptWaveform({ samples: piece, sampleRate })
      recognizer.decode(stream)
      return recognizer.getResult(stream).text.trim()
    })
    console.log(JSON.stringify({ text: joinedTexts(texts) }))
    await new Promise(setImmediate) // only then is the memory of its streams given back
  }
}

await main().catch((error: Error) => {
  writeSync(2, `${error.message.split('\n')[0]}\n`)
  process.exitCode = 1
})
