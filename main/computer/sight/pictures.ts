/*
 * Prepares pictures for the model and for cards: encoding, a limit on width, and a cutout around a
 * point.
 */
import type { Picture, Point, Size } from '../../../desktop'
import { dataUrlOf } from '../../shell'

/** The picture as the model gets it. */
export async function modelShotUrl(picture: Picture): Promise<string> {
  // Any non-empty value switches to PNG, even "0".
  return process.env.TAVRIN_COMPUTER_PNG
    ? dataUrlOf('image/png', await picture.png())
    : dataUrlOf('image/jpeg', await picture.jpeg(82))
}

export async function atMostWide(picture: Picture, width: number): Promise<Picture> {
  return picture.width > width ? picture.resize({ width }) : picture
}

/** `mark`: where the point lies in the piece, as fractions. */
export function cropAround(picture: Picture, point: Point, size: Size): { piece: Picture; mark: Point } {
  const width = Math.min(size.width, picture.width)
  const height = Math.min(size.height, picture.height)
  // Shifts the piece inwards at an edge instead of shrinking it. For 480×270 around (100, 500) in
  // 1920×1080, x is 0 and y 365, so the mark is at about (0.21, 0.5), not in the middle.
  const x = Math.round(Math.min(Math.max(point.x - width / 2, 0), picture.width - width))
  const y = Math.round(Math.min(Math.max(point.y - height / 2, 0), picture.height - height))
  return { piece: picture.crop({ x, y, width, height }), mark: { x: (point.x - x) / width, y: (point.y - y) / height } }
}
