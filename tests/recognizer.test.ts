/*
 * Runs the built recogniser on a tiny speech model written into a temporary folder, and checks
 * both the texts it returns and the reasons it gives when a model cannot be loaded. The tests
 * share one model description, and each changes just the fields it is about.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { findRecognizer } from '../main/speech/recognizer/find-recognizer'
import { runRecognizer } from '../main/speech/recognizer/run-recognizer'
import { encodeWav } from '../shared/media/wav'
import type { LanguageSetting } from '../shared/settings/settings'
import type { SpeechModel } from '../shared/speech/offline-models'
import { writeSpeechModel } from './services/speech-model'

// The built recogniser, with the real engine in it.

const dist = join(import.meta.dirname, '../dist')
/**
 * Letters beyond ASCII, a space and an equals sign in the path show whether it reaches the engine
 * unharmed.
 */
const dir = mkdtempSync(join(tmpdir(), '模型 a=b '))
writeSpeechModel(dir)
afterAll(() => rmSync(dir, { recursive: true }))

const files = { model: 'model.int8.onnx', tokens: 'tokens.txt' }
const greeter: SpeechModel = {
  id: 'greeter',
  name: 'Greeter',
  kind: 'sense-voice',
  dir,
  files,
  size: 0,
  source: 'import',
}
const short = join(dist, 'voice-test.wav')

/**
 * `change` is laid over the model one level deep, so a new `files` replaces the old one whole;
 * that is why the cases below spread `files` themselves.
 */
const hear = (paths: string[], language: LanguageSetting, change: Partial<SpeechModel> = {}) =>
  runRecognizer(findRecognizer(dist, dir), { model: { ...greeter, ...change }, paths, language, timeoutMs: 50_000 })

test('language and punctuation reach the engine, and a long recording is heard to its end', async () => {
  const long = join(dir, 'long.wav')
  // 960,000 samples of a fading tone: full strength at the first, half at sample 16,000, about a
  // sixty-first at the end.
  writeFileSync(long, encodeWav(Float32Array.from({ length: 60 * 16_000 }, (_, i) => Math.sin(i) / (1 + i / 16_000))))
  // Texts come back in the order of the paths.
  expect(await hear([short, long], 'en')).toEqual(['Hello world.', 'Hello world. Hello world. Hello world.'])
  expect(await hear([short], 'zh')).toEqual(['你好.'])
  expect(await hear([short], 'auto')).toEqual(['你好世界.'])
})

// The first two name a missing file, which the message must repeat. The last points to a file that
// exists but cannot be parsed as a model.
test.each<[string, Partial<SpeechModel>, RegExp]>([
  ['a Paraformer that is gone', { kind: 'paraformer', files: { ...files, model: 'gone.onnx' } }, /gone\.onnx/],
  [
    'half a Whisper',
    { kind: 'whisper', files: { ...files, encoder: files.model, decoder: 'gone.onnx' } },
    /decoder.*gone\.onnx/,
  ],
  ['a file that is no model', { files: { ...files, model: 'tokens.txt' } }, /protobuf/i],
])('what the engine says of %s reaches the user', async (_, change, reason) => {
  await expect(hear([short], 'auto', change)).rejects.toThrow(reason)
})
