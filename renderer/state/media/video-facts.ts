import { attachmentUrl } from '../../../shared/chat/conversation'
import type { VideoFacts } from '../../../shared/media/media-item'
import { closePlayer, openPlayer } from '../../kit/silent-player'
import { firstEvent } from '../../kit/waiting'
import { ipcClient } from '../ipc'

const sizeLimit = 400 * 1024 * 1024
const longestSide = 768

/** Looks through a video for models that can't: a few stills, its size and length, and what is said in it. */
async function extractVideoFacts(src: string): Promise<VideoFacts | null> {
  const bytes = await ipcClient.readFile(src)
  if (!bytes?.length || bytes.length > sizeLimit) return null
  const video = openPlayer(new Blob([bytes as BlobPart], { type: typeOf(src) }))
  try {
    await reached(video, 'loadeddata', 20_000)
    const { videoWidth: w, videoHeight: h } = video
    if (!w || !h) return null
    const duration = Number.isFinite(video.duration) ? Math.max(0, video.duration) : 0
    const frames = await stillsOf(video, duration)
    const { hearVideo } = await import('./hear-video')
    return { frames, duration: Math.round(duration * 10) / 10, w, h, ...(await hearVideo(bytes, duration)) }
  } finally {
    closePlayer(video)
  }
}

function typeOf(src: string): string {
  if (/\.webm(\?|$)/i.test(src)) return 'video/webm'
  return /\.mov(\?|$)/i.test(src) ? 'video/quicktime' : 'video/mp4'
}

/** Without those that lie where the file is damaged. */
async function stillsOf(video: HTMLVideoElement, duration: number): Promise<string[]> {
  const frames: string[] = []
  for (const time of frameTimes(duration)) {
    try {
      frames.push(...(await frameAt(video, time)))
    } catch (error) {
      if (!video.error) throw error // it doesn't answer any more
      video.load() // after damage, a player shows nothing until it begins anew
      await reached(video, 'loadeddata', 20_000)
    }
  }
  return frames
}

/** Evenly spread, each in the middle of its stretch. */
function frameTimes(duration: number): number[] {
  if (duration === 0) return [0]
  const count = duration <= 8 ? 6 : 8
  return Array.from({ length: count }, (_, i) => Math.min((duration * (i + 0.5)) / count, duration - 0.05))
}

/** The address of the still; nothing when the page could not encode it. */
async function frameAt(video: HTMLVideoElement, time: number): Promise<string[]> {
  if (Math.abs(video.currentTime - time) > 0.01) {
    const there = reached(video, 'seeked', 10_000)
    video.currentTime = time
    await there
  }
  const scale = Math.min(1, longestSide / Math.max(video.videoWidth, video.videoHeight))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(video.videoWidth * scale))
  canvas.height = Math.max(1, Math.round(video.videoHeight * scale))
  canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height)
  const picture = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, 'image/jpeg', 0.82))
  if (!picture) return []
  const bytes = new Uint8Array(await picture.arrayBuffer())
  return [attachmentUrl(await ipcClient.saveAttachment('frame.jpg', bytes))]
}

async function reached(video: HTMLVideoElement, name: 'loadeddata' | 'seeked', withinMs: number): Promise<void> {
  if ((await firstEvent(video, [name, 'error'], withinMs)) === name) return
  throw new Error(`${name}: ${video.error?.message || 'no answer'}`)
}

const probes = new Map<string, Promise<VideoFacts | null>>()

/** The facts of a video, looked up once for all who ask at the same time or soon after. */
export function probeVideoFacts(src: string): Promise<VideoFacts | null> {
  const running = probes.get(src)
  if (running) return running
  const probe = extractVideoFacts(src).catch(error => {
    console.error('looking at a video failed', error)
    return null
  })
  probes.set(src, probe)
  void probe.then(() => setTimeout(() => probes.delete(src), 30_000))
  return probe
}
