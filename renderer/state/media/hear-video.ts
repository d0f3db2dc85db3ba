/*
 * Puts the start of a video's sound into a transcript, cheap checks first: length, sound track,
 * samples and loudness come before the costly call over IPC. Failing to open, read or recognise
 * the sound becomes a value in the result, not a rejection.
 */
import type { HeardSpeech } from '../../../shared/channels/speech'
import type { VideoFacts } from '../../../shared/media/media-item'
import { encodeWav } from '../../../shared/media/wav'
import { openSound, speechForm } from '../../media/sound/sound-source'
import { ipcClient } from '../ipc'

type Heard = Pick<VideoFacts, 'audio' | 'transcript' | 'heardSec' | 'unheard'>

const heardSec = 300

/** Turns what is said in a video into words, offline and only from its start. */
export async function hearVideo(bytes: Uint8Array, duration: number): Promise<Heard> {
  if (duration > 1800) return { unheard: 'long' }
  const sound = await openSound(bytes, speechForm).catch(() => null)
  // Undefined means that there is no sound track; null, from the catch above, means that opening
  // failed, and ends as 'failed' below.
  if (sound === undefined) return { audio: false }
  const [samples] = (await sound?.between(0, Math.min(heardSec, sound.duration)).catch(() => [])) ?? []
  if (!sound || !samples) return { audio: true, unheard: 'failed' }
  if (levelOf(samples) < 0.004) return { audio: true, transcript: '' }
  const wav = encodeWav(samples, speechForm.rate)
  const heard = await ipcClient
    .hearVideo(wav, samples.length / speechForm.rate)
    .catch((): HeardSpeech => ({ text: null, why: 'failed' }))
  if (heard.text === null) return { audio: true, unheard: heard.why }
  // With a second of slack, 300.5 seconds of sound count as heard in full, while 302 get heardSec:
  // 300.
  return { audio: true, transcript: heard.text.trim(), ...(sound.duration > heardSec + 1 && { heardSec }) }
}

/** Root mean square. A sample in four is enough. */
function levelOf(samples: Float32Array): number {
  let sum = 0
  for (let i = 0; i < samples.length; i += 4) sum += (samples[i] ?? 0) ** 2
  return Math.sqrt(sum / Math.max(1, Math.ceil(samples.length / 4)))
}
