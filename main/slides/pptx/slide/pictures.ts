/*
 * Writes images, formulas, drawings, charts and videos as picture shapes. The exported functions
 * choose a name, a description and a look, and writePicture then asks the context for the media
 * part, relates the slide to it and puts the shape together. Without a part the answer is an empty
 * string, except for a video that can play. Writing also changes the context, through new
 * relationships and the list of videos, so a shape shouldn't be written twice.
 */
import { type Attributes, el, type Markup, namespaces, wrap } from '../../../../shared/office/write-xml'
import type { Corners } from '../../../../shared/slides/corners'
import type {
  Box,
  ChartElement,
  DrawElement,
  ImageElement,
  MathElement,
  VideoElement,
} from '../../../../shared/slides/elements'
import { identity, type ShapeContext } from './context'
import { describeChart, describeDrawing, describePicture } from './descriptions'
import { groupPosition, position, rectangle, writeCustomGeometry } from './geometry'
import { markOfPlace, writeTextBox } from './text'
import { percent } from './units'

export function writeImage(image: ImageElement, context: ShapeContext): string {
  const known = { ...identity(image.name || 'Picture', context), descr: describePicture(image, context.subject) }
  // A round image gets a fixed radius of 12. Any other is passed as its own corners, with the
  // radius it may have.
  return writePicture(image, known, context, {
    ...cutOf(image, context),
    corners: image.round ? { radius: 12 } : image,
  })
}

/** The source of a formula is kept as the picture's description, so that it can be made again. */
export function writeFormula(formula: MathElement, context: ShapeContext): string {
  return writePicture(formula, { ...identity('Equation', context), descr: formula.latex }, context)
}

export function writeDrawing(drawing: DrawElement, context: ShapeContext): string {
  const known = { ...identity('Drawing', context), descr: describeDrawing(drawing, context.subject) }
  return writePicture(drawing, known, context, cutOf(drawing, context))
}

function cutOf({ clip, crop, ...box }: ImageElement | DrawElement, context: ShapeContext): PictureLook {
  const [l, t, r, b] = (crop ?? []).map(percent)
  // A crop of nothing but zeros is left out. The points of a clip count from the picture's corner,
  // so the box moves to 0, 0 and keeps its size.
  return {
    crop: crop?.some(share => share > 0) && el('a:srcRect', { l, t, r, b }),
    outline: clip && writeCustomGeometry(clip, { ...box, x: 0, y: 0 }, true, context),
  }
}

/** A picture with text boxes for its words, in one group. */
export function writeChart(chart: ChartElement, context: ShapeContext): string {
  const { words = [] } = chart
  const known = { ...identity('Chart', context), descr: describeChart(chart, context.subject) }
  if (words.length === 0) return writePicture(chart, known, context)
  // Far from those of all other shapes, also of a template's.
  const inside = (place: number) => ({ ...context, id: 100_000 * context.id + place })
  // In a chart with id 7 the picture gets 700000 and the words 700001 onwards, while the group
  // keeps 7. Without `fills` the picture isn't marked as filling a place of the layout.
  const drawn = writePicture({ ...chart, fills: undefined }, identity('Picture', inside(0)), context)
  // When the picture has no part, the whole chart is left out, its words included.
  return (
    drawn &&
    wrap(
      'p:grpSp',
      wrap('p:nvGrpSpPr', el('p:cNvPr', known), '<p:cNvGrpSpPr/><p:nvPr/>'),
      wrap('p:grpSpPr', groupPosition(chart, context)),
      drawn,
      ...words.map((text, i) => writeTextBox(text, inside(i + 1))),
    )
  )
}

/** A video that isn't in the file shows its still. */
export function writeVideo(video: VideoElement, context: ShapeContext): string {
  // The still takes the poster as its source, while the film itself is looked up by the video's
  // own source below.
  const [still, known] = [{ ...video, src: video.poster }, identity('Video', context)]
  const file = context.mediaPart(video.src)
  if (!file) return writePicture(still, known, context)
  // Older programs follow the second relationship, newer ones the first.
  const embedded = context.relate('http://schemas.microsoft.com/office/2007/relationships/media', file)
  const linked = context.relate('video', file)
  const media = el('p14:media', { 'xmlns:p14': namespaces.p14, 'r:embed': embedded })
  // Reached only when the film is there, so a mere still is never listed among the shapes that
  // play.
  context.videos.push(context.id)
  return writePicture(still, known, context, {
    plays: el('a:videoFile', { 'r:link': linked }) + wrap('p:extLst', el('p:ext', { uri: mediaExtension }, media)),
  })
}

/**
 * The uri under which PowerPoint looks for the p14:media element, so it must stay exactly as it
 * is.
 */
const mediaExtension = '{DAA4B4D4-6D71-4841-9C94-3DE7FCFB9230}'

interface PictureLook {
  crop?: Markup
  corners?: Corners
  outline?: Markup
  /** The video of which it is the still. */
  plays?: string
}

function writePicture(
  picture: Box & Pick<ImageElement, 'fills'> & { src?: string },
  known: Attributes,
  context: ShapeContext,
  { crop, corners = {}, outline, plays }: PictureLook = {},
): string {
  const part = context.mediaPart(picture.src)
  // A video without a poster is still written, since its shape is what plays. It then has no image
  // to embed.
  if (!part && !plays) return ''
  const blip = el('a:blip', { 'r:embed': part && context.relate('image', part) })
  // An outline from a clip takes precedence over corners, and with neither the shape is a plain
  // rectangle. `plays` comes after the mark of the place, as the schema wants the extension list
  // last.
  return wrap(
    'p:pic',
    wrap(
      'p:nvPicPr',
      el('p:cNvPr', known, plays && '<a:hlinkClick r:id="" action="ppaction://media"/>'),
      '<p:cNvPicPr><a:picLocks noChangeAspect="1"/></p:cNvPicPr>',
      wrap('p:nvPr', markOfPlace(picture.fills), plays),
    ),
    wrap('p:blipFill', blip, crop, '<a:stretch><a:fillRect/></a:stretch>'),
    wrap('p:spPr', position(picture, context), outline || rectangle(picture, corners, context)),
  )
}
