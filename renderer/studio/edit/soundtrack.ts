import type { EditMusic } from '../../../shared/studio/edit-spec'
import { clamp } from '../../../shared/values'
import type { PlacedClip, Timeline } from '../picture/timeline'
import type { RunningJob } from '../running-job'
import { type ClipSound, type MusicBed, mixAudio } from '../sound/mix-audio'
import { decodeStereo48k, type Stereo } from '../sound/stereo'
import type { Footage } from './footage'

/** The clips' own sound with the music under it. Nothing for a silent video. */
export async function soundtrackOf(
  { placed, total }: Timeline,
  music: EditMusic | undefined,
  footage: Footage,
  run: RunningJob,
): Promise<Stereo | undefined> {
  const decoded = new Map<string, Stereo | undefined>()
  const soundOf = async (key: string) => {
    run.checkCancel()
    if (!decoded.has(key)) decoded.set(key, await decodeStereo48k(footage.source(key).bytes))
    return decoded.get(key)
  }
  const sounds: ClipSound[] = []
  for (const clip of placed.filter(isHeard)) {
    const pcm = await soundOf(clip.clip.src)
    if (pcm) sounds.push(clipSound(clip, pcm))
    else if (soundStartOfClip(clip) !== undefined) footage.unheard.add(clip.clip.src)
  }
  const tune = music && (await soundOf(music.src))
  if (music && !tune) throw new Error(`no sound could be read from ${footage.source(music.src).name}`)
  run.checkCancel()
  return mixAudio(sounds, tune && musicBed(music, tune, total, sounds.length > 0), total)
}

function isHeard({ visual, clip: { mute, volume = 1 } }: PlacedClip): boolean {
  return visual.kind === 'video' && !mute && volume > 0
}

function soundStartOfClip({ visual }: PlacedClip): number | undefined {
  return visual.kind === 'video' ? visual.soundStart : undefined
}

function clipSound(placed: PlacedClip, pcm: Stereo): ClipSound {
  const { clip, speed, at, dur, tin, tout } = placed
  const from = placed.from - (soundStartOfClip(placed) ?? 0)
  const { volume = 1, fade_in = 0, fade_out = 0 } = clip
  const fades = {
    fadeIn: clamp(fade_in, 0, dur),
    fadeOut: clamp(fade_out, 0, dur),
    xIn: tin?.d ?? 0,
    xOut: tout?.d ?? 0,
  }
  return { pcm, from, to: from + dur * speed, speed, volume: clamp(volume, 0, 2), at, dur, ...fades }
}

function musicBed(music: EditMusic, pcm: Stereo, total: number, underSound: boolean): MusicBed {
  const at = clamp(music.start ?? 0, 0, total)
  const end = clamp(music.end ?? total, at, total)
  return {
    pcm,
    at,
    end,
    volume: clamp(music.volume ?? (underSound ? 0.5 : 1), 0, 2),
    offset: Math.max(0, music.offset ?? 0),
    fadeIn: Math.max(0, music.fade_in ?? 0.4),
    fadeOut: Math.max(0, music.fade_out ?? Math.min(2, (end - at) / 4)),
    loop: music.loop ?? true,
    duck: music.duck ?? underSound,
  }
}
