import type { Answer } from '../../../desktop'

/** Frozen pictures of the displays, for the windows in which the user chooses a part of the screen. */
export class CapturePictures {
  private readonly pictures = new Map<string, Promise<Uint8Array | null>>()

  /** The picture may still be in the making. It is a JPEG; null or a failure means none. */
  register(display: string, jpeg: Promise<Uint8Array | null>): void {
    this.pictures.set(
      display,
      jpeg.catch(() => null),
    )
  }

  clear(): void {
    this.pictures.clear()
  }

  async answer(display: string): Promise<Answer> {
    const body = await this.pictures.get(display)
    return body?.length
      ? { status: 200, headers: { 'Content-Type': 'image/jpeg', 'Cache-Control': 'no-store' }, body }
      : { status: 404, body: 'Not found' }
  }
}
