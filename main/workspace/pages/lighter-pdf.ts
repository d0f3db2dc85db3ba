/*
 * Brings a PDF under a byte limit in two attempts: its photos are encoded again within the room
 * that the rest leaves, and failing that its pages are drawn and become JPEGs. Work on the PDF
 * itself goes through workOnPdf, while drawing and encoding come from the context. Each attempt
 * measures the finished file and gives null when it is still too large.
 */
import { inThread } from '../../shell'
import { contentHashOf } from '../disk/content-hash'
import type { FileToolContext } from '../file-tool'
import type { PdfWorks } from './pdf-thread'

const workOnPdf = inThread<PdfWorks>(() => import('./pdf-thread?thread-file'))

/** Drawing more takes minutes. */
const mostPages = 60
/** What a PDF has besides its pictures. */
const forPictures = 0.95
/** A photo with less shows little. */
const leastPhoto = 40_000

/** Light enough for an upload: with lighter photos, or else with pictures for its pages. Null where it can't be. */
export async function lighterPdf(
  bytes: Uint8Array,
  most: number,
  context: FileToolContext,
): Promise<{ bytes: Uint8Array; note: string } | null> {
  const light = await withLighterPhotos(bytes, most, context)
  if (light) return { bytes: light, note: ' Its photos are lighter now.' }
  const drawn = await drawnPages(bytes, most, context)
  return drawn && { bytes: drawn, note: " Its pages are pictures now: their text can't be selected." }
}

async function withLighterPhotos(bytes: Uint8Array, most: number, { browser, signal }: FileToolContext) {
  const pictures = browser?.platform.pictures
  const photos = pictures ? await workOnPdf('photosInPdf', bytes, signal) : []
  const weight = photos.reduce((sum, { length }) => sum + length, 0)
  // With a limit of 1,000,000, a file of 3,000,000 and photos of 2,900,000 this is (950,000 -
  // 100,000) / 2,900,000, about 0.29 of each photo.
  const share = (most * forPictures - (bytes.length - weight)) / weight
  // Negated so that NaN, from zero divided by zero, ends here too.
  if (!pictures || !(share > 0)) return null
  const lighter = []
  for (const photo of photos) {
    const made = await pictures.encode(photo, 'jpeg', { most: Math.max(leastPhoto, photo.length * share) })
    lighter.push(made?.bytes ?? photo)
  }
  const made = await workOnPdf('withPhotos', { bytes, photos: lighter }, signal)
  return made.length <= most ? made : null
}

async function drawnPages(bytes: Uint8Array, most: number, { drawPdfPage, browser, signal }: FileToolContext) {
  if (!drawPdfPage || !browser) return null
  const file = { key: contentHashOf(bytes), bytes }
  const pictures: Uint8Array[] = []
  for (let [page, pages] = [1, 1]; page <= pages; page++) {
    const drawn = await drawPdfPage(file, page, signal)
    // Known only after a drawing, so the loop starts with one page and is extended here.
    pages = drawn.pages
    const limits = { most: (most * forPictures) / pages }
    const picture = pages <= mostPages && (await browser.platform.pictures.encode(drawn.png, 'jpeg', limits))
    if (!picture) return null
    pictures.push(picture.bytes)
  }
  const made = await workOnPdf('pagesAsPictures', { bytes, pictures }, signal)
  return made.length <= most ? made : null
}
