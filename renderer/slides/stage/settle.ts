import { closePlayer } from '../../kit/silent-player'
import { atMost, firstEvent } from '../../kit/waiting'
import { endAnimations } from '../drawings/drawing'

/** Puts the markup in place of all that the page shows, and waits until it is drawn. It never fails, nor waits for ever. */
export async function settleStage(markup: string): Promise<HTMLElement> {
  const stage = document.body
  for (const video of stage.querySelectorAll('video')) closePlayer(video)
  stage.innerHTML = markup
  await Promise.allSettled([
    document.fonts.ready,
    ...[...stage.querySelectorAll('img')].map(picture => picture.decode().catch(() => hideBroken(picture))),
    ...[...stage.querySelectorAll('iframe')].map(loadFrame),
    ...[...stage.querySelectorAll('video')].map(showEarlyFrame),
  ])
  await new Promise(requestAnimationFrame)
  return stage
}

export function isBroken(picture: HTMLImageElement): boolean {
  return picture.complete && picture.naturalWidth === 0
}

/** Decoding is also refused for a picture that is only too large to be kept decoded. */
function hideBroken(picture: HTMLImageElement): void {
  if (isBroken(picture)) picture.style.visibility = 'hidden'
}

async function loadFrame(frame: HTMLIFrameElement): Promise<void> {
  await atMost(
    4000,
    firstEvent(frame, ['load']).then(() => frame.contentDocument?.fonts.ready),
  )
  if (frame.contentDocument) endAnimations(frame.contentDocument)
}

/** Shows an early frame, but not the very first: many videos begin in black. */
async function showEarlyFrame(video: HTMLVideoElement): Promise<void> {
  video.addEventListener('loadedmetadata', () => {
    video.currentTime = Number.isFinite(video.duration) ? Math.min(1, video.duration / 10) : 0
  })
  await firstEvent(video, ['seeked', 'error'], 8000)
  await atMost(250, new Promise(resolve => video.requestVideoFrameCallback(resolve)))
}
