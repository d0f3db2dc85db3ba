/*
 * Reads a video by seeking a media element and copying what it shows into a bitmap. Opening waits
 * for the first picture, and from then on the instance owns the player until `close`. Each
 * `frameAt` moves the player if need be and replaces the one bitmap that is held, so a bitmap is
 * good only until the next call. Calls must not overlap, as they share the player and that bitmap.
 */
import type { Bytes } from '../../../shared/basics/bytes'
import { clamp } from '../../../shared/basics/values'
import { closePlayer, openPlayer } from '../../kit/silent-player'
import { atMost, firstEvent } from '../../kit/waiting'
import { timeRounding, type VideoSource } from './video-source'

const openWithin = 20_000
const seekWithin = 3000

/** The browser's player, moved from frame to frame. It is slow, and reads files that we can't. */
export class MediaElementSource implements VideoSource {
  readonly width: number
  readonly height: number
  readonly duration: number
  /** The player turns them itself. */
  readonly rotation = 0
  private held: { bitmap: ImageBitmap; time: number } | undefined
  /**
   * Counts misses in a row; a seek that ends in time sets it back to 0.
   */
  private missedSeeks = 0

  static async open(bytes: Bytes, type: string): Promise<MediaElementSource> {
    const player = openPlayer(new Blob([bytes], { type: type || 'video/mp4' }))
    const outcome = await firstEvent(player, ['loadeddata', 'error'], openWithin)
    // Of a file whose picture it can't decode, the player is content with the sound.
    if (outcome === 'loadeddata' && player.videoWidth > 0) return new MediaElementSource(player)
    // When neither event came in time there is no reason to give, so the message goes without one.
    const reason = outcome ? ` (${player.error?.message || 'unsupported'})` : ''
    closePlayer(player)
    throw new Error(`this video could not be opened${reason}`)
  }

  private constructor(private readonly player: HTMLVideoElement) {
    this.width = player.videoWidth
    this.height = player.videoHeight
    this.duration = Number.isFinite(player.duration) ? player.duration : 0
  }

  async seek(time: number): Promise<void> {
    this.forget()
    await this.frameAt(time)
  }

  async frameAt(wanted: number): Promise<ImageBitmap> {
    // Stays a millisecond short of the end: in a video of 10 seconds, a wish for 10 becomes 9.999.
    const time = clamp(wanted + timeRounding, 0, this.duration - 0.001)
    if (this.held && Math.abs(this.held.time - time) < 1 / 120) return this.held.bitmap
    if (Math.abs(this.player.currentTime - time) > 0.0005) await this.moveTo(time)
    this.forget()
    this.held = { bitmap: await createImageBitmap(this.player), time }
    return this.held.bitmap
  }

  close(): void {
    this.forget()
    closePlayer(this.player)
  }

  private async moveTo(time: number): Promise<void> {
    // Asked for before the seek starts, so that the new frame can't be presented unnoticed.
    const presented = new Promise(resolve => this.player.requestVideoFrameCallback(resolve))
    this.player.currentTime = time
    this.missedSeeks = (await firstEvent(this.player, ['seeked'], seekWithin)) ? 0 : this.missedSeeks + 1
    if (this.missedSeeks >= 3) throw new Error('this video could not be read frame by frame')
    // The seek is over a moment before its frame is there.
    await atMost(1000, presented)
  }

  private forget(): void {
    this.held?.bitmap.close()
    this.held = undefined
  }
}
