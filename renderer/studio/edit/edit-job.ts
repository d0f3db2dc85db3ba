/*
 * Makes the finished file of an edit: reads the footage, places the clips on a timeline, draws and
 * encodes the frames, and adds the sound. runEditJob owns the footage and the clip pictures and
 * closes them however the job ends; record and its helpers reach them through one shared Edit. A
 * GIF is drawn on the page and gets no sound. For other formats, threads draw and encode while the
 * sound is made, and the page draws the frames itself where the threads can't.
 */
import { clamp } from '../../../shared/basics/values'
import type { EditSpec } from '../../../shared/studio/edit-spec'
import type { EditJob, StudioResult } from '../../../shared/studio/jobs'
import { type EncodedAudio, encodeAudio } from '../codecs/encode-audio'
import { chooseVideoEncoder, type EncoderPlan } from '../codecs/encoder-plan'
import { encodeFilm, pickLookFrames, recordGif, videoResult } from '../film'
import { ClipPictures } from '../picture/clip-pictures'
import { cuesOnTimeline, placeClips, type Timeline } from '../picture/timeline'
import type { RunningJob } from '../running-job'
import { loadFontsFor } from '../words/fonts'
import { copiedSound } from './copied-sound'
import { filmOf, type Stretch } from './edit-film'
import { EditThreads } from './edit-threads'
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
  // Declared out here so that the finally block can close them. Still undefined when reading or
  // placing the clips fails.
  let pictures: ClipPictures | undefined
  try {
    await footage.read(job)
    const timeline = placeClips(await footage.loadClips(job.spec))
    if (timeline.total <= 0.05) throw new Error('the edit is empty (no clip has any length)')
    checkTimes(job.spec, timeline)
    pictures = new ClipPictures(timeline.placed)
    const made = await record({ ...job, run, footage, timeline, pictures })
    const { subtitles = [], subtitlesOf } = job.spec
    // Put together only after record, because a clip whose sound can't be decoded is added to
    // unheard while the sound is being mixed.
    return {
      ...made,
      unopened: [...pictures.unopened],
      unheard: [...footage.unheard],
      unseenSubtitles: !!subtitlesOf && cuesOnTimeline(subtitles, subtitlesOf, timeline.placed).length === 0,
    }
  } finally {
    pictures?.close()
    footage.close()
  }
}

/** Seconds by which a copy of a video may be longer or shorter than that. */
const sameLength = 0.3

function checkTimes({ timedFor }: EditSpec, { total }: Timeline): void {
  // Without timedFor there is nothing to compare. For a video of 60 s, a timeline of 60.2 s passes
  // and one of 60.5 s fails.
  if (!timedFor || Math.abs(total - timedFor.duration) <= sameLength) return
  const { subtitles, src } = timedFor
  throw new Error(
    `${subtitles} was made for ${src}, which is none of the clips, so its lines would come at the wrong times. Make subtitles for the video that you edit (make_subtitles), or take the clips from ${src}, which they follow when it is cut, or write lines with times on the finished video.`,
  )
}

async function record(edit: Edit): Promise<StudioResult> {
  const { spec, run, pictures, timeline } = edit
  const { format, quality = 'standard' } = spec.output
  const { stretch, faces } = await everythingOf(edit)
  const { size, fps, frames } = stretch
  // The stretch begins at frame 0, so its end is also the number of frames.
  const report = (done: number) => run.progress('render', done, frames.end)
  const film = filmOf(stretch, pictures, frame => report(frame + 1))
  if (format === 'gif') return recordGif(film, timeline.total, run)
  const plan = await chooseVideoEncoder({ ...size, format, fps, quality })
  // Started before the sound is made, so that both go on at once. finish only attaches the
  // progress report and waits for the pieces.
  const threads = EditThreads.start(stretch, plan, faces)
  try {
    const audio = await soundOf(edit, plan)
    // finish answers undefined when a thread fails, and also when the report throws because of a
    // cancel. encodeFilm then begins again at frame 0, and it checks for a cancel before each
    // frame.
    const shots = (await threads?.finish(report, run)) ?? (await encodeFilm(film, plan, run))
    run.progress('finish', 0, 1)
    return videoResult(shots, timeline.total, audio)
  } finally {
    threads?.close()
  }
}

/** The whole edit as one stretch, and the fonts of its texts. */
async function everythingOf({ spec, looks, footage, timeline: { placed, total } }: Edit) {
  const { output, texts, subtitles = [], subtitlesOf } = spec
  const fps = output.format === 'gif' ? clamp(output.fps ?? 15, 1, 25) : clamp(output.fps ?? 30, 1, 60)
  // 2.5 s at 30 fps make 75 frames. 0.06 s at 1 fps would round to none, so one is kept.
  const count = Math.max(1, Math.round(total * fps))
  // Needed before the overlays are loaded, as they are decoded for the size of the frame.
  const size = outputSize(output, placed[0]?.visual)
  const [overlays, faces] = await Promise.all([footage.loadOverlays(spec.overlays, size), loadFontsFor(texts)])
  const stretch: Stretch = {
    size,
    fps,
    frames: { first: 0, end: count },
    looks: pickLookFrames(looks, count),
    placed,
    overlays,
    texts,
    cues: cuesOnTimeline(subtitles, subtitlesOf, placed),
  }
  return { stretch, faces }
}

async function soundOf(
  { spec, run, footage, timeline }: Edit,
  { container }: EncoderPlan,
): Promise<EncodedAudio | undefined> {
  // Copied sound is AAC, so it is tried only for an mp4. Otherwise the sound is mixed and encoded
  // anew, and without a mix the file gets no sound.
  const copied = container === 'mp4' && copiedSound(timeline, spec.music, footage)
  if (copied) return copied
  run.progress('audio', 0, 1)
  const mix = await soundtrackOf(timeline, spec.music, footage, run)
  const audio = mix && (await encodeAudio(mix, container === 'mp4' ? 'aac' : 'opus', () => run.checkCancel()))
  run.progress('audio', 1, 1)
  return audio
}
