import type { Bytes } from '../../shared/studio/bytes'
import { evenSize, type FramesJob, type StudioResult } from '../../shared/studio/jobs'
import { chooseVideoEncoder } from './codecs/encoder-plan'
import { type Film, recordVideo } from './film'
import { type Context, createContext, fillBox, wholeOf } from './picture/canvas'
import type { RunningJob } from './running-job'

export async function runFramesJob(job: FramesJob, run: RunningJob): Promise<StudioResult> {
  const { fps, count, looks } = job
  const size = { width: evenSize(job.width), height: evenSize(job.height) }
  const plan = await chooseVideoEncoder({ ...job, ...size })
  const context = createContext(size, { alpha: false })
  const checkerboard = job.checker && drawCheckerboard(createContext(size, { alpha: false }))
  const film: Film = {
    context,
    fps,
    count,
    looks,
    duration: count / fps,
    async draw() {
      const picture = await createImageBitmap(new Blob([(await run.nextFrame()) as Bytes]))
      if (checkerboard) context.drawImage(checkerboard, 0, 0)
      else fillBox(context, wholeOf(size), '#000')
      context.drawImage(picture, 0, 0, size.width, size.height)
      picture.close()
    },
    taken(frame) {
      run.acknowledge(frame)
      run.progress('encode', frame + 1, count)
    },
  }
  return recordVideo(film, run, plan)
}

function drawCheckerboard(context: Context): OffscreenCanvas {
  const { width, height } = context.canvas
  const side = Math.max(8, Math.round(Math.min(width, height) / 40))
  fillBox(context, wholeOf(context.canvas), '#ffffff')
  context.fillStyle = '#e6e6e6'
  for (let row = 0; row * side < height; row++) {
    for (let x = (row % 2) * side; x < width; x += 2 * side) context.fillRect(x, row * side, side, side)
  }
  return context.canvas
}
