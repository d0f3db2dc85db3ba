/*
 * Runs offline recognition from a page's request down to a real child process, with a practice
 * program in the recogniser's place. The text of each recording tells that program what to hear or
 * how to fail, and the tests then look at the answers, the booked usage and the arguments of each
 * run.
 */
import { existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { SpeechModel } from '../../../shared/speech/offline-models'
import { folderWith, modelFiles, startSpeech } from '../speech.fixture'
import { runRecognizer } from './run-recognizer'

async function start() {
  const voice = { providerId: 'local', model: '', language: 'en' } as const
  const speech = await startSpeech({ models: modelFiles('sense-voice'), settings: { voice } })
  // The search for models goes on after setup has returned, so a test that asked at once might
  // find none.
  await expect.poll(speech.installed).toEqual(['sense-voice'])
  const hearAll = (texts: string[], signal?: AbortSignal) =>
    speech.transcriber.transcribeSubtitles(
      texts.map(text => ({ wav: Buffer.from(text), seconds: 2 })),
      signal,
    )
  return { ...speech, hearAll, hear: (text: string) => speech.ask.transcribe(Buffer.from(text), 1.26) }
}

/**
 * Linux keeps a folder in /proc for each process, under its pid.
 */
const lives = (pid = 0) => existsSync(`/proc/${pid}`)

test('a recording is understood, booked, and does not stay on the disk', async () => {
  const { hear, used, runs, modelsDir } = await start()
  expect(await hear(' say "hi" ')).toMatchObject({ text: 'say "hi"', model: 'SenseVoice Small', provider: '本机离线' })
  // The 1.26 seconds that were given are booked as 1.3.
  expect(used).toMatchObject([{ input: 0, audioSec: 1.3, providerId: 'local', kind: 'transcribe' }])
  const { args = [] } = runs()[0] ?? {}
  expect(args).toContain(`--sense-voice-model=${modelsDir}/sense-voice/model.onnx`)
  expect(args).toContain('--sense-voice-language=en')
  // The last argument is the recording's path, whose folder is removed once the run is over.
  expect(existsSync(args.at(-1) ?? '')).toBe(false)
  // A raw tab and a lone backslash make this line invalid JSON, so the text has to come from the
  // pattern in textOf.
  expect(await hear('#print {"text": "a \\"b\\"\tc", "tokens": ["\\"]}')).toMatchObject({ text: 'a "b"\tc' })
})

test('each way to fail is told in its own words', async () => {
  const { ask, hear, used, engineDir } = await start()
  await expect(hear('#fail /src/csrc/wave.cc:Read:9 no RIFF header')).rejects.toThrow(/^离线识别失败：no RIFF header$/)
  // Only routine lines were printed before the kill, which leaves no diagnosis, and the message
  // names the signal instead.
  await expect(hear('#die')).rejects.toThrow('离线识别失败（退出码 SIGKILL）')
  expect(await ask.hearVideo(Buffer.from('#die'), 1)).toEqual({ text: null, why: 'failed' })
  // The file is still found, but the interpreter in its first line does not exist, so the start
  // itself fails.
  folderWith({ 'sherpa-onnx-offline': '#!/no/such/shell' }, engineDir)
  await expect(hear('a')).rejects.toThrow('离线识别程序启动不了：')
  rmSync(join(engineDir, 'sherpa-onnx-offline'))
  await expect(hear('a')).rejects.toThrow('离线识别程序不见了')
  expect(await ask.hearVideo(Buffer.from('a'), 1)).toEqual({ text: null, why: 'model' })
  await ask.sttRemove('sense-voice')
  await expect(hear('a')).rejects.toThrow('还没有下载离线识别模型')
  // None of the failed attempts is booked.
  expect(used).toEqual([])
})

test('many recordings go in runs of 200, and no text is given to another recording', async () => {
  const { hearAll, runs, used } = await start()
  const texts = Array.from({ length: 450 }, (_, i) => `line ${i}`)
  expect(await hearAll(texts)).toEqual({ texts, via: 'SenseVoice Small' })
  expect(runs().map(({ args }) => args.filter(arg => arg.endsWith('.wav')).length)).toEqual([200, 200, 50])
  expect(used).toMatchObject([{ audioSec: 900 }])

  // The first recording yields no JSON, yet the run ends well: two texts for three files, so the
  // gap is filled at the front.
  expect((await hearAll(['#print cut off', 'b', 'c'])).texts).toEqual(['', 'b', 'c'])
  // Here too one text is missing, but the run died, and the two that came are given up rather than
  // matched to the wrong recordings.
  await expect(hearAll(['a', 'b', '#die'])).rejects.toThrow('离线识别失败')
})

test('a recogniser that hangs is ended by a stop, or when its time is over', async () => {
  const { ask, hearAll, runs, engineDir } = await start()
  const stop = new AbortController()
  const stopped = expect(hearAll(['#hang'], stop.signal)).rejects.toThrow('aborted')
  // Waits until the program has noted its start; an earlier stop would be caught before any
  // process exists.
  await expect.poll(runs).toHaveLength(1)
  stop.abort()
  await stopped
  expect(lives(runs()[0]?.pid)).toBe(false)

  const model = (await ask.sttState()).models[0] as SpeechModel
  // Called directly, because OfflineRecognizer allows a run at least 60 seconds.
  const paths = [join(folderWith({ 'a.wav': '#hang' }), 'a.wav')]
  const program = { path: join(engineDir, 'sherpa-onnx-offline'), script: true }
  await expect(runRecognizer(program, { model, paths, language: 'auto', timeoutMs: 200 })).rejects.toThrow(
    '离线识别超时了',
  )
})
