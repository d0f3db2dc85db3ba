import { randomId } from '../../shared/basics/random-id'
import type { Attachment } from '../../shared/chat/conversation'
import { isTurned } from '../../shared/media/jpeg-exif'
import { translate } from '../../shared/texts/translate'
import { urlExt } from '../content/media/addresses'
import { importImageAttachment } from '../content/media/import-image'
import { ipcClient } from '../state'
import type { MarkLayer } from './mark-layer'
import { longestSide } from './use-decoded-picture'

/** How strongly marks cover the picture, on the screen and in the copy that a model sees. */
export const markOpacity = 0.5

/**
 * The picture as attachments for a model that changes pictures: with marks also a copy that shows them, and a mask that
 * is transparent where they are.
 */
export async function markedAttachments(src: string, picture: ImageBitmap, layer: MarkLayer): Promise<Attachment[]> {
  if (layer.isEmpty()) return [await copyOf(src)]
  const { width, height } = layer
  const name = translate('标记图.png')
  const marks = layer.drawn()
  const [source, copy, mask] = await Promise.all([
    uprightCopy(src, picture),
    savePicture(name, layer, context => {
      context.drawImage(picture, 0, 0)
      context.globalAlpha = markOpacity
      context.drawImage(marks, 0, 0)
    }),
    savePicture('mask.png', layer, context => {
      context.fillStyle = '#000'
      context.fillRect(0, 0, width, height)
      context.globalCompositeOperation = 'destination-out'
      context.drawImage(marks, 0, 0)
    }),
  ])
  return [
    { ...source, edit: 'source', mask: mask.file },
    { ...copy, edit: 'marked' },
  ]
}

async function copyOf(src: string): Promise<Attachment> {
  const copy = await importImageAttachment(src, translate('原图'))
  if (!copy) throw new Error(translate('无法读取原图'))
  return copy
}

/**
 * Models lay the mask over the pixels as they are stored. Phones store them sideways, with a note of how to turn them,
 * and of a very large picture a smaller one was marked.
 */
async function uprightCopy(src: string, picture: ImageBitmap): Promise<Attachment> {
  const bytes = await ipcClient.readFile(src)
  const isLarge = Math.max(picture.width, picture.height) === longestSide
  if (!bytes || !(isLarge || isTurned(bytes))) return copyOf(src)
  const extension = /^jpe?g$/.test(urlExt(src)) ? 'jpg' : 'png'
  return savePicture(`${translate('原图')}.${extension}`, picture, context => context.drawImage(picture, 0, 0))
}

async function savePicture(
  name: string,
  { width, height }: { width: number; height: number },
  draw: (context: OffscreenCanvasRenderingContext2D) => void,
): Promise<Attachment> {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d')
  if (!context) throw new Error(translate('导出失败'))
  draw(context)
  const mime = name.endsWith('.jpg') ? 'image/jpeg' : 'image/png'
  const bytes = new Uint8Array(await (await canvas.convertToBlob({ type: mime, quality: 0.95 })).arrayBuffer())
  const file = await ipcClient.saveAttachment(name, bytes)
  return { id: randomId(12), kind: 'image', name, mime, size: bytes.length, file }
}
