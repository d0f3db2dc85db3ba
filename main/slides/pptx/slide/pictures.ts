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
  return writePicture(image, image.src, known, context, {
    ...cutOf(image, context),
    corners: image.round ? { radius: 12 } : image,
  })
}

function cutOf({ clip, crop, ...box }: ImageElement | DrawElement, context: ShapeContext): Cut {
  const [l, t, r, b] = (crop ?? []).map(percent)
  return {
    crop: crop?.some(share => share > 0) && el('a:srcRect', { l, t, r, b }),
    outline: clip && writeCustomGeometry(clip, { ...box, x: 0, y: 0 }, true, context),
  }
}

/** The source of a formula is kept as the picture's description, so that it can be made again. */
export function writePhotograph(element: MathElement | DrawElement, context: ShapeContext): string {
  if (element.t === 'math')
    return writePicture(element, element.src, { ...identity('Equation', context), descr: element.latex }, context)
  const known = { ...identity('Drawing', context), descr: describeDrawing(element, context.subject) }
  return writePicture(element, element.src, known, context, cutOf(element, context))
}

/** A picture with text boxes for its words, in one group. */
export function writeChart(chart: ChartElement, context: ShapeContext): string {
  const { words = [], src } = chart
  const known = { ...identity('Chart', context), descr: describeChart(chart, context.subject) }
  if (words.length === 0) return writePicture(chart, src, known, context)
  // Far from those of the slide's other shapes.
  const inside = (place: number) => ({ ...context, id: 1000 * context.id + place })
  const drawn = writePicture({ ...chart, fills: undefined }, src, identity('Picture', inside(0)), context)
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
  const known = identity('Video', context)
  const file = context.mediaPart(video.src)
  if (!file) return writePicture(video, video.poster, known, context)
  const poster = context.mediaPart(video.poster)
  // Older programs follow the second relationship, newer ones the first.
  const embedded = context.relate('http://schemas.microsoft.com/office/2007/relationships/media', file)
  const linked = context.relate('video', file)
  const media = el('p14:media', { 'xmlns:p14': namespaces.p14, 'r:embed': embedded })
  context.videos.push(context.id)
  return picture(video, context, {
    header: el('p:cNvPr', known, '<a:hlinkClick r:id="" action="ppaction://media"/>'),
    plays: el('a:videoFile', { 'r:link': linked }) + wrap('p:extLst', el('p:ext', { uri: mediaExtension }, media)),
    shows: poster,
  })
}

const mediaExtension = '{DAA4B4D4-6D71-4841-9C94-3DE7FCFB9230}'

interface Cut {
  crop?: Markup
  corners?: Corners
  outline?: Markup
}

function writePicture(
  box: Box & Pick<ImageElement, 'fills'>,
  key: string | undefined,
  known: Attributes,
  context: ShapeContext,
  cut?: Cut,
): string {
  const shows = context.mediaPart(key)
  return shows ? picture(box, context, { header: el('p:cNvPr', known), shows, ...cut }) : ''
}

function picture(
  box: Box & Pick<ImageElement, 'fills'>,
  context: ShapeContext,
  { header, plays, shows, crop, corners = {}, outline }: Cut & { header: string; plays?: string; shows?: string },
): string {
  const blip = el('a:blip', { 'r:embed': shows && context.relate('image', shows) })
  return wrap(
    'p:pic',
    wrap(
      'p:nvPicPr',
      header,
      '<p:cNvPicPr><a:picLocks noChangeAspect="1"/></p:cNvPicPr>',
      wrap('p:nvPr', markOfPlace(box.fills), plays),
    ),
    wrap('p:blipFill', blip, crop, '<a:stretch><a:fillRect/></a:stretch>'),
    wrap('p:spPr', position(box, context), outline || rectangle(box, corners, context)),
  )
}
