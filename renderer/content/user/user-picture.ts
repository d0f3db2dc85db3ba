import { translate } from '../../../shared/texts/translate'

/** One or two letters in place of a picture. */
export function avatarInitials(name: string): string {
  const text = name.trim()
  const first = [...text][0]
  if (!first) return translate('我')
  if (/[\u3400-\u9fff\uf900-\ufaff]/.test(first)) return first
  const [, second = ''] = text.split(/\s+/)
  return (first + ([...second][0] ?? '')).toUpperCase()
}

/** The middle of a picture as a small square, ready to be kept in the settings. */
export async function cropAvatar(picture: File): Promise<string> {
  const bitmap = await createImageBitmap(picture)
  const side = Math.min(bitmap.width, bitmap.height)
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = 256
  const context = canvas.getContext('2d')
  if (!context) throw new Error('The page can draw no pictures')
  context.imageSmoothingQuality = 'high'
  context.drawImage(bitmap, (bitmap.width - side) / 2, (bitmap.height - side) / 2, side, side, 0, 0, 256, 256)
  bitmap.close()
  return canvas.toDataURL('image/webp', 0.9)
}
