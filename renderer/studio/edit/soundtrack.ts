/*
 * Builds the sound of an edit from its clips and its music. soundtrackOf cuts out the part of its
 * file that each heard clip plays, lays the music under it as a bed, and leaves the mixing to
 * mixAudio. A clip whose sound fails to load is noted in footage.unheard and stays silent, while
 * music that can't be read ends the job.
 */
import { clamp } from '../../../shared/basics/values'
import type { EditMusic } from '../../../shared/studio/edit-spec'
import { openSound, type SoundSource } from '../../media/sound/sound-source'
import type { PlacedClip, Timeline } from '../picture/timeline'
import type { RunningJob } from '../running-job'
import { type ClipSound, loopSeam, type MusicBed, mixAudio } from '../sound/mix-audio'
import { type Stereo, sampleRate, silence } from '../sound/stereo'
import type { Footage } from './footage'

/** The clips' own sound with the music under it. Nothing for a silent video. */
export async function soundtrackOf(
  { placed, total }: Timeline,
  music: EditMusic | undefined,
  footage: Footage,
  run: RunningJob,
): Promise<Stereo | undefined> {
  // Holds promises, failed ones too, so clips from one file, and music from the same file, share a
  // single attempt to open it.
  const sources = new Map<string, Promise<SoundSource | undefined>>()
  const sourceOf = (key: string) => {
    const source = sources.get(key) ?? openSound(footage.source(key).bytes, { rate: sampleRate, channels: 2 })
    sources.set(key, source)
    return source
  }
  const sounds: ClipSound[] = []
  for (const clip of placed.filter(isHeard)) {
    run.checkCancel()
    const { src } = clip.clip
    // Only an error puts the file in unheard. When openSound answers undefined, the clip is just
    // left out.
    const sound = await sourceOf(src)
      .then(source => source && clipSound(clip, source))
      .catch(() => void footage.unheard.add(src))
    if (sound) sounds.push(sound)
  }
  run.checkCancel()
  const tune = music && (await sourceOf(music.src).catch(() => undefined))
  if (music && !tune) throw new Error(`no sound could be read from ${footage.source(music.src).name}`)
  const bed = tune && (await musicBed(music, tune, total, sounds.length > 0))
  run.checkCancel()
  return mixAudio(sounds, bed, total)
}

function isHeard({ visual, clip: { mute, volume = 1 } }: PlacedClip): boolean {
  return visual.kind === 'video' && !mute && volume > 0
}

async function stretchOf(source: SoundSource, from: number, to: number): Promise<Stereo> {
  // Without two channels the answer is empty sound, not an error.
  const [left, right] = await source.between(from, to)
  return left && right ? [left, right] : silence(0)
}

async function clipSound(placed: PlacedClip, source: SoundSource): Promise<ClipSound> {
  const { clip, speed, from, at, dur, tin, tout } = placed
  const { volume = 1, fade_in = 0, fade_out = 0 } = clip
  // A clip that lasts 4 s at speed 2 takes 8 s of its file, so the speed goes along to the mix.
  return {
    pcm: await stretchOf(source, from, from + dur * speed),
    speed,
    volume: clamp(volume, 0, 2),
    at,
    dur,
    fadeIn: clamp(fade_in, 0, dur),
    fadeOut: clamp(fade_out, 0, dur),
    xIn: tin?.d ?? 0,
    xOut: tout?.d ?? 0,
  }
}

async function musicBed(music: EditMusic, source: SoundSource, total: number, underSound: boolean): Promise<MusicBed> {
  const at = clamp(music.start ?? 0, 0, total)
  const end = clamp(music.end ?? total, at, total)
  const offset = Math.max(0, music.offset ?? 0)
  // Clamping makes a late start equal to the end: in a video of 10 s, a start of 12 becomes 10,
  // and so does the end.
  if (at >= end || offset >= source.duration) {
    const why = at >= end ? 'begins after the end of the video' : 'is over before its offset'
    const lengths = `the video is ${total.toFixed(1)} s long, the music ${source.duration.toFixed(1)} s`
    throw new Error(`${music.src}: the music ${why} (${lengths}; start is on the video)`)
  }
  // Reads no more than the bed needs: music from 5 s to 20 s with an offset of 30 takes 30 s to 45
  // s of its file plus loopSeam, or less where the file ends sooner.
  return {
    pcm: await stretchOf(source, offset, Math.min(source.duration, offset + end - at + loopSeam)),
    at,
    end,
    volume: clamp(music.volume ?? (underSound ? 0.5 : 1), 0, 2),
    fadeIn: Math.max(0, music.fade_in ?? 0.4),
    fadeOut: Math.max(0, music.fade_out ?? Math.min(2, (end - at) / 4)),
    loop: music.loop ?? true,
    duck: music.duck ?? underSound,
  }
}
