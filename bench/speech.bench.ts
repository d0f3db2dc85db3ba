/*
 * Measures two things about speech. Dictation runs in the whole program with a practice
 * microphone, from the click that ends a recording to the text in the field. Finding speech runs
 * in this process: spoken sentences are laid into ten minutes of noise at known places, and what
 * speechChunksOf finds is compared with those places and its speed with ffmpeg's. Both keep their
 * files under one temporary root, which is removed even when one of them fails.
 */
import { execFile } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { Page } from 'playwright-core'
import type { UsageStats } from '../shared/chat/usage'
import { encodeWav } from '../shared/media/wav'
import { speechChunksOf, speechRate } from '../shared/speech/speech-chunks'
import { startProgram } from '../tests/program/program'
import { practiceMicrophone } from '../tests/services/speech'
import { writeSpeechModel } from '../tests/services/speech-model'
import { median, ms, race, row, times } from './measure'

const run = promisify(execFile)

export async function main(): Promise<void> {
  const root = mkdtempSync(join(tmpdir(), 'speech-bench-'))
  try {
    await dictation(root)
    await findingSpeech(root)
  } finally {
    rmSync(root, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function dictation(root: string): Promise<void> {
  // Written before the start, into the root that the program then gets.
  writeSpeechModel(join(root, 'orva-data/stt/models/sense-voice'))
  const voice = { providerId: 'local', model: '', language: 'auto' } as const
  const settings = { onboarded: true, introSeen: true, voice }
  const program = await startProgram({ root, settings, browserArgs: practiceMicrophone })
  try {
    const whole: number[] = []
    for (let round = 0; round < 9; round++) whole.push(await dictate(program.page))
    // The recogniser's own time on each of these recordings, from its start to its end, stands in the usage book.
    const { recent } = (await program.page.evaluate(() => window.zivel.invoke('usage:get'))) as UsageStats
    // Subtracts the recogniser's time from the whole time round by round and takes the median of
    // the differences, which is not the same as the difference of two medians.
    const more = median(whole.map((time, i) => time - (recent[i]?.ms ?? Number.NaN)))
    row(
      'dictation of 5.6 s: done to text at the caret',
      ms(median(whole)),
      `${ms(more)} more than the recogniser alone`,
      '150 ms more',
    )
  } finally {
    await program.stop()
  }
}

async function dictate(page: Page): Promise<number> {
  await page.locator('.mic-btn').click()
  await page.locator('.voice-strip.recording').waitFor()
  await page.waitForTimeout(5600)
  // The clock starts and stops in the page, around a click made there, so no round trip of
  // Playwright's is in the time. The listener is in place before the click and hears one input
  // event only.
  return page.evaluate(
    () =>
      new Promise<number>(arrived => {
        const since = performance.now()
        document.addEventListener('input', () => arrived(performance.now() - since), { once: true })
        document.querySelector<HTMLElement>('.mic-btn')?.click()
      }),
  )
}

const sentences = [
  ['en', 'Good morning and welcome back'],
  ['en', 'Today we look at how a bridge carries its own weight'],
  ['de', 'Das ist leichter als man denkt'],
  ['fr', 'Regardez bien ce petit morceau de bois'],
  ['cmn-latn-pinyin', '今天天气很好我们出去走走'],
  ['en', 'Yes'],
] as const

/** Ten minutes of spoken sentences, loud and soft, at known places in noise. */
async function findingSpeech(root: string): Promise<void> {
  const pieces = await Promise.all(sentences.map(([voice, text], i) => spoken(voice, text, join(root, `${i}.wav`))))
  // A fixed seed gives the same noise, gaps and loudness in every run, so results can be compared.
  // The product stays below 2^53 and is therefore exact.
  let seed = 1
  const random = () => (seed = (seed * 16_807) % 2_147_483_647) / 2_147_483_647
  // Noise between -0.005 and 0.005, half of what spoken takes for audible.
  const samples = Float32Array.from({ length: 600 * speechRate }, () => (random() - 0.5) * 0.01)
  const truth: { start: number; end: number }[] = []
  // Starts after one second and leaves 1 to 3 seconds after each sentence. The last ten seconds
  // are kept free, so that a sentence begun just before them still fits.
  for (let at = speechRate; at < samples.length - 10 * speechRate; at += Math.round((1 + 2 * random()) * speechRate)) {
    // The sentences take turns, each at 0.3 to 1 times its loudness.
    const [piece = [], gain] = [pieces[truth.length % pieces.length], 0.3 + 0.7 * random()]
    for (const [i, sample] of piece.entries()) samples[at + i] = (samples[at + i] ?? 0) + sample * gain
    // Kept in seconds, as samples divided by the rate: a start at sample 2 × speechRate is noted
    // as 2.
    truth.push({ start: at / speechRate, end: (at + piece.length) / speechRate })
    at += piece.length
  }
  const file = join(root, 'ten-minutes.wav')
  writeFileSync(file, encodeWav(samples))

  const chunks = speechChunksOf(samples)
  const pairs = truth.flatMap(real => {
    // The first chunk that overlaps the sentence at all counts as having found it. A sentence
    // without one is left out of pairs and shows in the row as not found.
    const chunk = chunks.find(({ start, end }) => start < real.end && end > real.start)
    // Both are positive when the chunk reaches beyond the voice: voice from 3.00 s and a chunk
    // from 2.88 s make early 0.12 s, printed as 120 ms.
    return chunk ? { early: real.start - chunk.start, late: chunk.end - real.end } : []
  })
  const [early, late] = [pairs.map(pair => pair.early * 1000), pairs.map(pair => pair.late * 1000)]
  const spread = (all: number[]) => `from ${ms(Math.min(...all))} to ${ms(Math.max(...all))}`
  row(
    'speech in ten minutes: sentences found',
    `${pairs.length} of ${truth.length}`,
    `${chunks.length - pairs.length} pieces too many`,
  )
  row('  begins before the voice', ms(median(early)), spread(early), 'padded by 120 ms')
  row('  ends after it', ms(median(late)), spread(late), 'padded by 360 ms')
  const { ours, theirs } = await race(5, {
    ours: () => speechChunksOf(samples),
    // Only ffmpeg reads the file; speechChunksOf gets the samples from memory.
    theirs: () => run('ffmpeg', ['-v', 'error', '-i', file, '-af', 'silencedetect=n=-40dB:d=0.6', '-f', 'null', '-']),
  })
  row('  found and cut in', ms(ours), `${times(ours, theirs)} ffmpeg's silencedetect`)
}

/** Without the silence around it. */
async function spoken(voice: string, text: string, file: string): Promise<Float32Array> {
  await run('espeak-ng', ['-v', voice, '-w', file, text])
  // Resamples to speechRate and writes bare 32-bit floats without a header, which can be read
  // straight into an array.
  await run('ffmpeg', ['-v', 'error', '-i', file, '-ar', String(speechRate), '-f', 'f32le', `${file}.raw`])
  // A Buffer can be a view into a larger ArrayBuffer. Copying it first gives a buffer that starts
  // at 0 and holds the file's bytes and no others.
  const samples = new Float32Array(new Uint8Array(readFileSync(`${file}.raw`)).buffer)
  const audible = (sample: number) => Math.abs(sample) > 0.01
  // Cuts from the first sample above 0.01 to the last. Were there none, both indexes would be -1
  // and the piece empty.
  return samples.subarray(samples.findIndex(audible), samples.findLastIndex(audible))
}
