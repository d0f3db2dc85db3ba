import { translate } from '../../../shared/texts/translate'

/** One or two letters in place of a picture. */
export function avatarInitials(name: string): string {
  const [first = '', second = ''] = name.trim().split(/\s+/).map(firstLetter)
  if (!first) return translate('我')
  return /[\u3400-\u9fff\uf900-\ufaff]/.test(first) ? first : (first + second).toUpperCase()
}

/** An accent, or what makes a flag of two signs, belongs to it. */
function firstLetter(word: string): string {
  return new Intl.Segmenter().segment(word).containing(0)?.segment ?? ''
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
