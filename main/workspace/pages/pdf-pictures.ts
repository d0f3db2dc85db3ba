import { inflateSync } from 'node:zlib'
import { JpegEmbedder, PDFDocument, PDFName, PDFNumber, PDFRawStream } from '@cantoo/pdf-lib'

/** Less is no photo, or a light one. */
const leastPhoto = 40_000
const largestPhoto = 80 * 1024 * 1024

/** The heavy photos in a PDF, as JPEG files. None where it is broken. */
export async function photosInPdf(bytes: Uint8Array): Promise<Uint8Array[]> {
  const pdf = await open(bytes).catch(() => null)
  return pdf ? photosOf(pdf).map(({ jpeg }) => withoutNotes(jpeg)) : []
}

/** The PDF with other files in the place of its photos, in the same order. */
export async function withPhotos({ bytes, photos }: { bytes: Uint8Array; photos: Uint8Array[] }): Promise<Uint8Array> {
  const pdf = await open(bytes)
  for (const [i, { stream, jpeg }] of photosOf(pdf).entries()) {
    const file = photos[i]
    if (!file || file.length >= jpeg.length) continue
    const [old, { width, height, colorSpace }] = [await JpegEmbedder.for(jpeg), await JpegEmbedder.for(file)]
    if (colorSpace !== old.colorSpace) {
      if (old.colorSpace !== 'DeviceGray' || stream.dict.has(PDFName.of('Decode'))) continue // made for printers
      stream.dict.set(PDFName.of('ColorSpace'), PDFName.of(colorSpace))
    }
    stream.dict.set(PDFName.of('Filter'), PDFName.of('DCTDecode'))
    stream.dict.delete(PDFName.of('DecodeParms'))
    stream.dict.set(PDFName.of('Width'), PDFNumber.of(width))
    stream.dict.set(PDFName.of('Height'), PDFNumber.of(height))
    stream.updateContents(file)
  }
  return pdf.save()
}

/** A PDF with a picture in the place of each page, as large as the page is and the same way up. */
export async function pagesAsPictures({ bytes, pictures }: { bytes: Uint8Array; pictures: Uint8Array[] }) {
  const [source, made] = [await open(bytes), await PDFDocument.create()]
  for (const [i, page] of source.getPages().entries()) {
    const { width, height } = page.getCropBox()
    const isTurned = page.getRotation().angle % 180 !== 0
    const [across, down] = isTurned ? [height, width] : [width, height]
    const picture = await made.embedJpg(pictures[i] ?? new Uint8Array())
    made.addPage([across, down]).drawImage(picture, { width: across, height: down })
  }
  return made.save()
}

const open = (bytes: Uint8Array) => PDFDocument.load(bytes, { password: '', updateMetadata: false })

function photosOf({ context }: PDFDocument): { stream: PDFRawStream; jpeg: Uint8Array }[] {
  return context.enumerateIndirectObjects().flatMap(([, stream]) => {
    if (!(stream instanceof PDFRawStream) || stream.contents.length < leastPhoto) return []
    if (stream.dict.get(PDFName.of('Subtype')) !== PDFName.of('Image')) return []
    const filters = `${stream.dict.lookup(PDFName.of('Filter'))}`.match(/\w+/g)?.join()
    const isPacked = filters === 'FlateDecode,DCTDecode' // as joined PDFs have them
    const jpeg = isPacked ? inflateSync(stream.contents, { maxOutputLength: largestPhoto }) : stream.contents
    return jpeg[0] === 0xff && jpeg[1] === 0xd8 ? [{ stream, jpeg }] : []
  })
}

/** Whoever shows a PDF leaves aside which side is up and which colours are meant by the notes in a photo. */
function withoutNotes(jpeg: Uint8Array): Uint8Array {
  const kept = [jpeg.subarray(0, 2)]
  let at = 2
  while (at + 4 <= jpeg.length && jpeg[at] === 0xff && jpeg[at + 1] !== 0xda) {
    const end = at + 2 + 256 * (jpeg[at + 2] ?? 0) + (jpeg[at + 3] ?? 0)
    const isNote = (jpeg[at + 1] ?? 0) >= 0xe1 && (jpeg[at + 1] ?? 0) <= 0xed
    if (!isNote) kept.push(jpeg.subarray(at, end))
    at = end
  }
  return Buffer.concat([...kept, jpeg.subarray(at)])
}
