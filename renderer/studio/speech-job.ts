import { type SpeechChunks, speechChunksOf } from '../../shared/speech/speech-chunks'
import type { SpeechJob } from '../../shared/studio/jobs'
import { decodeAudio, monoOf } from '../kit/sound'
import { soundStartOf } from '../media/containers/demux'
import type { RunningJob } from './running-job'

export async function runSpeechJob({ file }: SpeechJob, run: RunningJob): Promise<SpeechChunks> {
  const bytes = await run.read(file)
  if (!bytes) throw new Error('file not found')
  run.progress('listen', 0, 1)
  return findSpeechChunks(bytes)
}

async function findSpeechChunks(bytes: Uint8Array): Promise<SpeechChunks> {
  const [sound, begins] = [await decodeAudio(bytes), soundStartOf(bytes)]
  if (!sound && begins !== undefined) throw new Error('its sound is of a kind that cannot be decoded here')
  if (!sound) return { chunks: [], duration: 0, audio: false }
  return chunksOf(sound, begins ?? 0)
}

function chunksOf(sound: AudioBuffer, begins: number): SpeechChunks {
  const chunks = speechChunksOf(monoOf(sound)).map(chunk => {
    return { ...chunk, start: begins + chunk.start, end: begins + chunk.end }
  })
  return { chunks, duration: begins + sound.duration, audio: true }
}
