import { type Context, createContext } from './canvas'

/**
 * Makes the frames of one video quick to draw. Drawing a frame that the processor has decoded takes the browser five
 * to ten times as long as handing out its pixels and drawing those.
 */
export class FrameCanvas {
  private held: { frame: VideoFrame; pixels: ImageData; context: Context } | undefined

  /** Good until the next call. */
  async drawable(frame: VideoFrame): Promise<CanvasImageSource> {
    if (this.held?.frame === frame) return this.held.context.canvas
    const { width = 0, height = 0 } = frame.visibleRect ?? {}
    // Frames of other formats lie in the graphics card, which draws them best. Older browsers convert none.
    if (frame.format !== 'I420' || frame.allocationSize({ format: 'RGBA' }) !== 4 * width * height) return frame
    const { pixels, context } =
      this.held?.pixels.width === width && this.held.pixels.height === height
        ? this.held
        : { pixels: new ImageData(width, height), context: createContext({ width, height }, { alpha: false }) }
    await frame.copyTo(pixels.data, { format: 'RGBA' })
    context.putImageData(pixels, 0, 0)
    this.held = { frame, pixels, context }
    return context.canvas
  }
}
