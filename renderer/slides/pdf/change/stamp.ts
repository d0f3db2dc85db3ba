import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { JobPayload, JobResult, PdfStamp } from '../../../../shared/slides/jobs'
import { encoded, newCanvas } from '../../pictures/canvas'
import { readPdf } from '../read-pdf'

/** What a page's editor would put there, by which the reader saves it. */
export const stampKind = 13

export async function stampPdfPages({ bytes, stamps }: JobPayload<'pdf:stamp'>): Promise<JobResult<'pdf:stamp'>> {
  const pdf = await readPdf(bytes)
  try {
    return await stamped(pdf, stamps, bytes.length)
  } finally {
    await pdf.destroy()
  }
}

/** Puts pictures over pages. What lies below stays as it is. */
async function stamped(pdf: PDFDocumentProxy, stamps: PdfStamp[], before: number): Promise<Uint8Array> {
  /** By the size of the picture. Of some that are alike, such as page numbers, nobody could tell which is which. */
  const colours = new Map<string, Blob[]>()
  for (const [i, { png, pages }] of stamps.entries()) {
    const bitmap = await createImageBitmap(new Blob([new Uint8Array(png)]))
    const size = `/Width ${bitmap.width} /Height ${bitmap.height} `
    colours.set(size, colours.has(size) ? [] : coloursOf(bitmap))
    for (const [place, number] of pages.entries()) {
      const { view, rotate } = await pdf.getPage(number)
      pdf.annotationStorage.setValue(`pdfjs_internal_editor_${i}_${number}`, {
        annotationType: stampKind,
        bitmapId: `${i}`,
        ...(place === 0 && { bitmap }), // the pages share it
        pageIndex: number - 1,
        rect: view,
        rotation: rotate,
      })
    }
  }
  const saved = await pdf.saveDocument()
  const { info } = await pdf.getMetadata()
  const isLocked = Boolean((info as { EncryptFilterName?: string }).EncryptFilterName)
  for (const [size, own] of isLocked ? [] : colours) await putTrueColours(saved, before, size, own)
  return saved
}

/** Also of what is half transparent, in smaller and smaller files. */
function coloursOf(bitmap: ImageBitmap): Blob[] {
  const pen = newCanvas({ w: bitmap.width, h: bitmap.height })
  pen.drawImage(bitmap, 0, 0)
  const picture = pen.getImageData(0, 0, bitmap.width, bitmap.height)
  const pixels = new Uint32Array(picture.data.buffer)
  for (const [i, pixel] of pixels.entries()) pixels[i] = pixel >>> 24 ? pixel | 0xff000000 : 0xffffffff
  pen.putImageData(picture, 0, 0)
  return [0.92, 0.8, 0.5].map(quality => new Blob([encoded(pen, 'image/jpeg', quality)]))
}

/**
 * The reader lays a picture over white before it stores the colours beside the transparency, so that a pale watermark
 * would hardly be seen. The true ones take the same room in the file: what is left of it is never read.
 */
async function putTrueColours(saved: Uint8Array, before: number, size: string, colours: Blob[]): Promise<void> {
  const added = new TextDecoder('latin1').decode(saved.subarray(before)) // a letter for each byte
  const heads = added.matchAll(/<<[^<>]*\/Filter (\[\/FlateDecode )?\/DCTDecode[^<>]*\/Length (\d+)>> stream\n/g)
  for (const { index, 0: head, 1: filter, 2: length } of heads) {
    if (!head.includes(size)) continue
    const [start, room] = [before + index + head.length, Number(length)]
    for (const jpeg of colours) {
      const packed = filter ? jpeg.stream().pipeThrough(new CompressionStream('deflate')) : jpeg.stream()
      const bytes = new Uint8Array(await new Response(packed).arrayBuffer())
      if (bytes.length > room) continue
      saved.set(bytes, start)
      saved.fill(0, start + bytes.length, start + room)
      break
    }
  }
}
