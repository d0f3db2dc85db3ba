/*
 * Turns a model's description and the language setting into options for the recogniser's command
 * line. The thread count is worked out once, as the module loads; the model's kind then decides
 * which options follow the common ones.
 */
import { availableParallelism } from 'node:os'
import { join } from 'node:path'
import type { LanguageSetting } from '../../../shared/settings'
import type { SpeechModel } from '../../../shared/speech/offline-models'
import { clamp } from '../../../shared/values'

/** More than four gain little, and the window wants some too. */
const recognizerThreads = clamp(Math.floor(availableParallelism() / 2), 1, 4)

export function recognizerArgs({ kind, dir, files }: SpeechModel, language: LanguageSetting): string[] {
  const path = (name = '') => join(dir, name)
  // Any setting but zh and en names no language, and sense-voice is then told auto.
  const spoken = language === 'zh' || language === 'en' ? language : ''
  const common = [`--tokens=${path(files.tokens)}`, `--num-threads=${recognizerThreads}`]
  if (kind === 'paraformer') return [...common, `--paraformer=${path(files.model)}`]
  if (kind === 'sense-voice') {
    return [
      ...common,
      `--sense-voice-model=${path(files.model)}`,
      '--sense-voice-use-itn=1',
      `--sense-voice-language=${spoken || 'auto'}`,
    ]
  }
  // Whatever is neither paraformer nor sense-voice is taken for Whisper, with its two model files.
  return [
    ...common,
    `--whisper-encoder=${path(files.encoder)}`,
    `--whisper-decoder=${path(files.decoder)}`,
    `--whisper-language=${spoken}`,
    '--whisper-task=transcribe',
  ]
}
