/*
 * Turns one file of a job into chunks of speech: it reads the bytes, opens their sound and passes
 * the samples of its first channel on for splitting.
 */
import { type SpeechChunks, speechChunksOf } from '../../shared/speech/speech-chunks'
import type { SpeechJob } from '../../shared/studio/jobs'
import { openSound, speechForm } from '../media/sound/sound-source'
import type { RunningJob } from './running-job'

export async function runSpeechJob({ file }: SpeechJob, run: RunningJob): Promise<SpeechChunks> {
  const bytes = await run.read(file)
  if (!bytes) throw new Error('file not found')
  run.progress('listen', 0, 1)
  const sound = await openSound(bytes, speechForm)
  // A file without sound is a valid, empty result; only a missing file fails.
  if (!sound) return { chunks: [], duration: 0, audio: false }
  const [samples = new Float32Array()] = await sound.between(0, sound.duration)
  return { chunks: speechChunksOf(samples), duration: sound.duration, audio: true }
}
