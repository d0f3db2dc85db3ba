import type { PDFDocumentProxy } from 'pdfjs-dist'
import type { PdfStamp } from '../../../shared/slides/jobs'
import { newCanvas } from '../pictures/canvas'

/** What a page's editor would put there, by which the reader saves it. */
const stampKind = 13

/** Puts pictures over pages. What lies below stays as it is. */
export async function stamped(pdf: PDFDocumentProxy, stamps: PdfStamp[], before: number): Promise<Uint8Array> {
  const colours: Blob[] = []
  for (const [i, { png, pages }] of stamps.entries()) {
    const bitmap = await createImageBitmap(new Blob([new Uint8Array(png)]))
    if (stamps.length === 1) for (const quality of [0.92, 0.8, 0.5]) colours.push(await coloursOf(bitmap, quality))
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
  return isLocked ? saved : withTrueColours(saved, before, colours)
}

/** Also of what is half transparent. */
async function coloursOf(bitmap: ImageBitmap, quality: number): Promise<Blob> {
  const pen = newCanvas({ w: bitmap.width, h: bitmap.height })
  pen.drawImage(bitmap, 0, 0)
  const picture = pen.getImageData(0, 0, bitmap.width, bitmap.height)
  const pixels = new Uint32Array(picture.data.buffer)
  for (const [i, pixel] of pixels.entries()) pixels[i] = pixel >>> 24 ? pixel | 0xff000000 : 0xffffffff
  pen.putImageData(picture, 0, 0)
  return pen.canvas.convertToBlob({ type: 'image/jpeg', quality })
}

/**
 * The reader lays a picture over white before it stores the colours beside the transparency, so that a pale watermark
 * would hardly be seen. The true ones take the same room in the file: what is left of it is never read.
 */
async function withTrueColours(saved: Uint8Array, before: number, colours: Blob[]): Promise<Uint8Array> {
  const added = new TextDecoder('latin1').decode(saved.subarray(before)) // a letter for each byte
  const [head, filter, length] =
    /<<[^<>]*\/Filter (\[\/FlateDecode )?\/DCTDecode[^<>]*\/Length (\d+)>> stream\n/.exec(added) ?? []
  if (!head || !length) return saved
  const start = before + added.indexOf(head) + head.length
  for (const jpeg of colours) {
    const packed = filter ? jpeg.stream().pipeThrough(new CompressionStream('deflate')) : jpeg.stream()
    const bytes = new Uint8Array(await new Response(packed).arrayBuffer())
    if (bytes.length > Number(length)) continue
    saved.set(bytes, start)
    saved.fill(0, start + bytes.length, start + Number(length))
    break
  }
  return saved
}
