import type { Picture } from '../../../desktop'
import { isTurned } from '../../../shared/media/jpeg-exif'
import { type DeckPicture, drawingPage, type Size } from '../../../shared/slides/elements'
import type { Drawing, PdfFile } from '../../../shared/slides/jobs'
import type { TemplateParts } from '../../../shared/slides/template'
import { dataUrlOf, probeMedia, sniffMediaExtension } from '../../shell'
import { pageScale, type SlidesWindow } from './slides-window'

/** How wide and high a picture in a deck may be. */
const mostPixels = 3200

/** Any picture as one that PowerPoint shows. A PNG or JPEG that is fit for it keeps its bytes. */
export async function convertPicture(window: SlidesWindow, bytes: Uint8Array, mime: string): Promise<DeckPicture> {
  const format = sniffMediaExtension(bytes) // names lie: pictures from the web are often WebP under any ending
  const picture = format === 'png' || format === 'jpg' ? await window.pictures.decode(bytes) : null
  if (!picture || picture.empty) {
    return { data: await window.queueSlidesJob('convert', { bytes, mime, max: mostPixels }), ext: 'png' }
  }
  const ext = format === 'png' ? 'png' : 'jpeg'
  const bounded = await within(picture, mostPixels)
  // The previews heed which side is up; presentation programs may not.
  if (bounded === picture && !isTurned(bytes)) return { data: bytes, ext }
  return { data: await (ext === 'png' ? bounded.png() : bounded.jpeg(90)), ext }
}

/** A JPEG for a model to look at. */
export async function pictureForModel(
  window: SlidesWindow,
  bytes: Uint8Array,
  mime: string,
  longest = 1400,
  quality = 85,
): Promise<Uint8Array> {
  let picture = await window.pictures.decode(bytes)
  if (picture.empty) picture = await window.pictures.decode((await convertPicture(window, bytes, mime)).data)
  if (picture.empty) throw new Error('the picture could not be read')
  return (await within(picture, longest)).jpeg(quality)
}

/** Characters of a data URL. */
const heavy = 1_000_000

/** A template with pictures no larger than previews need them: 100 MB on their way to the window would hold up the program. */
export async function lightParts(window: SlidesWindow, parts: TemplateParts): Promise<TemplateParts> {
  const media = { ...parts.media }
  for (const [path, url] of Object.entries(media)) {
    if (url.length < heavy) continue
    const lighter = await window.pictures.lighten(Buffer.from(url.slice(url.indexOf(',') + 1), 'base64'), 1600, 0)
    if (lighter) media[path] = dataUrlOf(lighter.mime, lighter.bytes)
  }
  return { ...parts, media }
}

/** SVG, Mermaid or HTML as a PNG of at most twice the size that was asked for. */
export function drawFigure(
  window: SlidesWindow,
  drawing: Drawing,
  signal?: AbortSignal,
): Promise<{ png: Uint8Array } & Size> {
  return window.use(async page => {
    page.resize(drawingPage)
    const { seen: area, size } = await page.send('draw', drawing)
    const scale = Math.min(pageScale, (2 * size.w) / area.w, 2400 / Math.max(area.w, area.h))
    const png = await page.photograph({ area, scale })
    const { w = 0, h = 0 } = probeMedia(png) ?? {}
    return { png, w, h }
  }, signal)
}

/** What tools for files have done in the window. */
export const windowHelp = (window: SlidesWindow) => ({
  /** A whole page, as one reads it. */
  drawPdfPage: (file: PdfFile, page: number, signal: AbortSignal) =>
    window.queueSlidesJob('pdf:part', { ...file, page, box: [0, 0, 1, 1], trim: false }, signal),
})

/** The picture itself when its longer side is short enough. */
async function within(picture: Picture, longest: number): Promise<Picture> {
  const scale = longest / Math.max(picture.width, picture.height)
  return scale < 1 ? picture.resize({ width: picture.width * scale, height: picture.height * scale }) : picture
}
