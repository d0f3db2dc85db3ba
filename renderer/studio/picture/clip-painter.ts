import { clamp } from '../../../shared/basics/values'
import type { EditClip } from '../../../shared/studio/edit-spec'
import { type Rotation, uprightSize } from '../../media/containers/demuxed-file'
import {
  type Box,
  type Context,
  centredIn,
  clipTo,
  createContext,
  fillBox,
  isolated,
  type Size,
  scaleAbout,
  wholeOf,
} from './canvas'
import { easeInOutCubic, easeOutCubic, progressOf } from './easing'
import type { PlacedClip } from './timeline'
import type { ClipLook } from './transitions'

/** A clip's picture of one moment, and its size as it is stored. */
export interface ClipPicture extends Size {
  image: CanvasImageSource
  rotation: Rotation
  ground?: string
}

/** Shapes within about 17 % of each other: cutting the edges off loses less than bars would. */
const closeShapes = 0.16

/** Draws the pictures of clips: upright, cropped, fitted into the frame, faded and zoomed. */
export class ClipPainter {
  private readonly frame: Box
  /** A backdrop is blurred at this size and blown up, which costs next to nothing. */
  private readonly small: Context

  constructor(private readonly context: Context) {
    this.frame = wholeOf(context.canvas)
    const reduced = (side: number) => Math.max(8, Math.round(side / 14))
    this.small = createContext({ width: reduced(this.frame.width), height: reduced(this.frame.height) })
    this.small.filter = 'blur(1.6px)'
  }

  draw({ clip, at, dur }: PlacedClip, picture: ClipPicture, time: number, look: ClipLook = {}): void {
    const { context } = this
    const { dx = 0, dy = 0, blur = 0, within } = look
    const faded = (since: number, length = 0) => easeOutCubic(progressOf(Math.max(0, since), Math.min(length, dur)))
    const alpha = (look.alpha ?? 1) * faded(time - at, clip.fade_in) * faded(at + dur - time, clip.fade_out)
    const zoom = clip.zoom ? 1 + 0.08 * easeInOutCubic(progressOf(time - at, Math.max(0.1, dur))) : 1
    if (alpha <= 0.001) return
    isolated(context, () => {
      if (within) clipTo(context, within)
      context.globalAlpha = alpha
      if (blur > 0.3) context.filter = `blur(${blur.toFixed(1)}px)`
      context.translate(dx, dy)
      scaleAbout(context, this.frame, (look.scale ?? 1) * zoom)
      this.fitted(clip, picture)
    })
  }

  private fitted({ crop, fit }: EditClip, picture: ClipPicture): void {
    const { context, frame } = this
    const part = cropped(uprightSize(picture), crop)
    if (part.width <= 0 || part.height <= 0) return
    if (picture.ground) fillBox(context, frame, picture.ground)
    const difference = Math.abs(Math.log(part.width / part.height / (frame.width / frame.height)))
    if (fit ? fit === 'cover' : difference < closeShapes) place(context, picture, largestIn(part, frame), frame)
    else {
      if (!picture.ground) this.backdrop(picture, part)
      place(context, picture, part, largestIn(frame, part))
    }
  }

  private backdrop(picture: ClipPicture, part: Box): void {
    const { context, frame, small } = this
    small.clearRect(0, 0, small.canvas.width, small.canvas.height)
    place(small, picture, largestIn(part, small.canvas), wholeOf(small.canvas))
    const { x, y, width, height } = centredIn(frame, 1.08 * frame.width, 1.08 * frame.height) // its edges are blurred away
    clipTo(context, frame) // or it would lie on its neighbour when it slides
    isolated(context, () => {
      context.imageSmoothingQuality = 'low' // three times as quick, and nobody sees it in a blur
      context.drawImage(small.canvas, x, y, width, height)
    })
    fillBox(context, frame, 'rgba(0,0,0,0.38)')
  }
}

function cropped({ width, height }: Size, crop: EditClip['crop']): Box {
  const part = croppedBy(crop)
  return { x: part.x * width, y: part.y * height, width: part.width * width, height: part.height * height }
}

/** As fractions of the upright picture. */
export function croppedBy(crop: EditClip['crop'] = { x: 0, y: 0, w: 1, h: 1 }): Box {
  const [x, y] = [clamp(crop.x, 0, 1), clamp(crop.y, 0, 1)]
  return { x, y, width: Math.min(clamp(crop.w, 0.02, 1), 1 - x), height: Math.min(clamp(crop.h, 0.02, 1), 1 - y) }
}

/** The largest box of that shape in the middle of another. */
function largestIn(box: Box, shape: Size): Box {
  const scale = Math.min(box.width / shape.width, box.height / shape.height)
  return centredIn(box, shape.width * scale, shape.height * scale)
}

/** Draws a part of the upright picture. */
function place(context: Context, picture: ClipPicture, from: Box, to: Box): void {
  const { image, width, height, rotation } = picture
  const upright = uprightSize(picture)
  isolated(context, () => {
    clipTo(context, to)
    context.translate(to.x, to.y)
    context.scale(to.width / from.width, to.height / from.height)
    context.translate(upright.width / 2 - from.x, upright.height / 2 - from.y)
    context.rotate((rotation * Math.PI) / 180)
    context.drawImage(image, -width / 2, -height / 2, width, height)
  })
}
