import { contentHashOf } from '../disk/content-hash'
import type { FileToolContext } from '../file-tool'
import { printPage } from './print'

/** Drawing more takes minutes. */
const mostPages = 60
/** What a PDF has besides its pictures. */
const forPictures = 0.95

/** Its pages as pictures, light enough for an upload; null where they can't be. Most heavy PDFs are scans anyway. */
export async function lighterPdf(
  bytes: Uint8Array,
  most: number,
  context: FileToolContext,
): Promise<Uint8Array | null> {
  const { drawPdfPage, browser, signal } = context
  if (!drawPdfPage || !browser) return null
  const file = { key: contentHashOf(bytes), bytes }
  const sheets: string[] = []
  for (let [page, pages] = [1, 1]; page <= pages; page++) {
    const drawn = await drawPdfPage(file, page, signal)
    pages = drawn.pages
    const picture =
      pages <= mostPages &&
      (await browser.platform.pictures.encode(drawn.png, 'jpeg', { most: (most * forPictures) / pages }))
    if (!picture) return null
    const paper = picture.width > picture.height ? 'wide' : 'high'
    sheets.push(`<img class="${paper}" src="data:image/jpeg;base64,${Buffer.from(picture.bytes).toString('base64')}">`)
  }
  const style = `@page { margin: 0 } @page wide { size: A4 landscape } body { margin: 0 } .wide { page: wide }
    img { display: block; width: 100vw; height: 100vh; object-fit: contain; break-after: page } img:last-child { break-after: auto }`
  const html = `<!doctype html><style>${style}</style>${sheets.join('')}`
  const made = await printPage({ html, path: 'a.html' }, context)
  return made.bytes.length <= most ? made.bytes : null
}
