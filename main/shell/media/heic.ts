import type { Pictures } from '../../../desktop'
import { inThread } from '../in-thread'
import type { PhotoWorks } from './heic-thread'
import { sniffMediaExtension } from './probe-media'

const workOnPhoto = inThread<PhotoWorks>(() => import('./heic-thread?thread-file'))

/** A photo as iPhones take them, which neither browsers nor services read, as JPEG. Null for what is none, or broken. */
export async function heicToJpeg(bytes: Uint8Array, pictures: Pictures): Promise<Uint8Array | null> {
  if (sniffMediaExtension(bytes) !== 'heic') return null
  const image = await workOnPhoto('readPhoto', bytes).catch(() => null)
  if (!image) return null
  const bgra = new Uint8Array(image.data.buffer)
  for (let i = 0; i < bgra.length; i += 4) [bgra[i], bgra[i + 2]] = [bgra[i + 2] ?? 0, bgra[i] ?? 0]
  return pictures.fromPixels(bgra, image).jpeg(90)
}
