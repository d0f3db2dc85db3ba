import type { ImageElement } from '../../../shared/slides/elements'
import { css, filling, placedAt, tag } from '../markup'

/** The whole picture lies behind a box that shows only what the crop leaves. */
export function imageHtml(image: ImageElement, src: string): string {
  const [left, top, right, bottom] = image.crop ?? [0, 0, 0, 0]
  const w = image.w / Math.max(0.01, 1 - left - right)
  const h = image.h / Math.max(0.01, 1 - top - bottom)
  const style = css({ ...placedAt(image), overflow: 'hidden', 'border-radius': image.round ? 12 : image.radius })
  return tag('div', { style }, tag('img', { src, alt: '', style: css(placedAt({ x: -left * w, y: -top * h, w, h })) }))
}

/** The still in the file has no badge: PowerPoint draws its own. */
export function videoPoster(src: string, badge: boolean): string {
  const video = tag('video', { src, muted: '', preload: 'auto', style: css({ ...filling, 'object-fit': 'cover' }) })
  const style = css({ ...filling, position: 'relative', overflow: 'hidden', background: '#000' })
  return tag('div', { style }, video, badge ? playBadge() : '')
}

function playBadge(): string {
  const style = css({
    position: 'absolute',
    inset: 0,
    margin: 'auto',
    width: 44,
    height: 44,
    'border-radius': '50%',
    background: 'rgba(0, 0, 0, 0.42)',
    'box-shadow': '0 0 0 1.5px rgba(255, 255, 255, 0.75)',
  })
  return tag('svg', { viewBox: '0 0 24 24', style }, tag('path', { d: 'M 9.5 7.5 V 16.5 L 16.5 12 Z', fill: '#fff' }))
}
