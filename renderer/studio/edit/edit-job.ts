import type { EditJob, StudioResult } from '../../../shared/studio/jobs'
import { clamp } from '../../../shared/values'
import { type EncodedAudio, encodeAudio } from '../codecs/encode-audio'
import { chooseVideoEncoder, type EncoderPlan } from '../codecs/encoder-plan'
import { type Film, recordGif, recordVideo } from '../film'
import { createContext } from '../picture/canvas'
import { ClipPictures } from '../picture/clip-pictures'
import { Compositor } from '../picture/compositor'
import { cuesOnTimeline, placeClips, type Timeline } from '../picture/timeline'
import type { RunningJob } from '../running-job'
import { loadFontsFor } from '../words/fonts'
import { Footage } from './footage'
import { outputSize } from './output-size'
import { soundtrackOf } from './soundtrack'

interface Edit extends EditJob {
  run: RunningJob
  footage: Footage
  timeline: Timeline
  pictures: ClipPictures
}

/** Answers a whole file, or fails. */
export async function runEditJob(job: EditJob, run: RunningJob): Promise<StudioResult> {
  const footage = new Footage(run)
  let pictures: ClipPictures | undefined
  try {
    await footage.read(job)
    const timeline = placeClips(await footage.loadClips(job.spec.clips))
    if (timeline.total <= 0.05) throw new Error('the edit is empty (no clip has any length)')
    pictures = new ClipPictures(timeline.placed)
    const made = await record({ ...job, run, footage, timeline, pictures })
    return { ...made, unopened: [...pictures.unopened], unheard: [...footage.unheard] }
  } finally {
    pictures?.close()
    footage.close()
  }
}

async function record(edit: Edit): Promise<StudioResult> {
  const { format, quality = 'standard' } = edit.spec.output
  const film = await filmOf(edit)
  if (format === 'gif') return recordGif(film, edit.run)
  const { width, height } = film.context.canvas
  const plan = await chooseVideoEncoder({ format, width, height, fps: film.fps, quality })
  return recordVideo(film, edit.run, plan, await soundOf(edit, plan))
}

async function filmOf({ spec, looks, run, footage, timeline: { placed, total }, pictures }: Edit): Promise<Film> {
  const { output, texts, subtitles = [], subtitlesOf } = spec
  const isGif = output.format === 'gif'
  const fps = isGif ? clamp(output.fps ?? 15, 1, 25) : clamp(output.fps ?? 30, 1, 60)
  const count = Math.max(1, Math.round(total * fps))
  const context = createContext(outputSize(output, placed[0]?.visual), { alpha: false, willReadFrequently: isGif })
  const [overlays] = await Promise.all([footage.loadOverlays(spec.overlays), loadFontsFor(texts)])
  const cues = cuesOnTimeline(subtitles, subtitlesOf, placed)
  const compositor = new Compositor(context, { placed, pictures, overlays, texts, cues })
  return {
    context,
    fps,
    count,
    looks,
    duration: total,
    draw: frame => compositor.draw(frame / fps),
    taken: frame => run.progress('render', frame + 1, count),
  }
}

async function soundOf(
  { spec, run, footage, timeline }: Edit,
  { container }: EncoderPlan,
): Promise<EncodedAudio | undefined> {
  run.progress('audio', 0, 1)
  const mix = await soundtrackOf(timeline, spec.music, footage, run)
  const audio = mix && (await encodeAudio(mix, container === 'mp4' ? 'aac' : 'opus', () => run.checkCancel()))
  run.progress('audio', 1, 1)
  return audio
}
