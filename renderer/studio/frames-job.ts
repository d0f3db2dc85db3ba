/*
 * Turns pictures that arrive one by one into a video. Each is decoded, scaled to the even output
 * size over a checkerboard or black, and handed to `encodeFilm` as a frame of the film. All frames
 * share one canvas, so each draw has to cover what the last one left.
 */
import type { Bytes } from '../../shared/basics/bytes'
import { evenSize, type FramesJob, type StudioResult } from '../../shared/studio/jobs'
import { chooseVideoEncoder } from './codecs/encoder-plan'
import { encodeFilm, type Film, pickLookFrames, videoResult } from './film'
import { type Context, createContext, fillBox, wholeOf } from './picture/canvas'
import type { RunningJob } from './running-job'

export async function runFramesJob(job: FramesJob, run: RunningJob): Promise<StudioResult> {
  const { fps, count } = job
  const size = { width: evenSize(job.width), height: evenSize(job.height) }
  const plan = await chooseVideoEncoder({ ...job, ...size })
  const context = createContext(size, { alpha: false })
  // Drawn once on a canvas of its own, then copied under each picture.
  const checkerboard = job.checker && drawCheckerboard(createContext(size, { alpha: false }))
  const film: Film = {
    size,
    fps,
    frames: { first: 0, end: count },
    looks: pickLookFrames(job.looks, count),
    async draw() {
      const picture = await createImageBitmap(new Blob([(await run.nextFrame()) as Bytes]))
      // Without a ground, the see-through parts of a picture would show the one before.
      if (checkerboard) context.drawImage(checkerboard, 0, 0)
      else fillBox(context, wholeOf(size), '#000')
      context.drawImage(picture, 0, 0, size.width, size.height)
      picture.close()
      return context.canvas
    },
    taken(frame) {
      run.acknowledge(frame)
      run.progress('encode', frame + 1, count)
    },
  }
  const shots = await encodeFilm(film, plan, run)
  run.progress('finish', 0, 1)
  return videoResult(shots, count / fps)
}

function drawCheckerboard(context: Context): OffscreenCanvas {
  const { width, height } = context.canvas
  // A fortieth of the shorter side, but at least 8: 1080 gives 27, while 240 would give 6 and gets
  // 8.
  const side = Math.max(8, Math.round(Math.min(width, height) / 40))
  fillBox(context, wholeOf(context.canvas), '#ffffff')
  context.fillStyle = '#e6e6e6'
  for (let row = 0; row * side < height; row++) {
    // Odd rows start one square further in.
    for (let x = (row % 2) * side; x < width; x += 2 * side) context.fillRect(x, row * side, side, side)
  }
  return context.canvas
}
