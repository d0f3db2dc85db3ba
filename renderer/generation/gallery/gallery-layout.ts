import type { GenJob, GenPart } from '../../../shared/chat/generation'

export interface Size {
  w: number
  h: number
}

export function sizeOf({ w, h }: Partial<GenJob>): Size | undefined {
  return w && h && w > 0 && h > 0 ? { w, h } : undefined
}

/** The size of the first result of which it is known. */
export function madeSize({ jobs }: GenPart): Size | undefined {
  return jobs.flatMap(job => (job.status === 'done' && sizeOf(job)) || [])[0]
}

/** The shape of a card's tiles: as made, else as asked for, else as usual. */
export function mediaAspect(part: GenPart): Size {
  const [w, h] = String(part.params?.ratio).split(':').map(Number)
  return madeSize(part) ?? sizeOf({ w, h }) ?? (part.kind === 'image' ? { w: 1, h: 1 } : { w: 16, h: 9 })
}

/** `width` is the grid's largest, in pixels; absent, it is that of the text. */
export function galleryLayout({ w, h }: Size, slots: number): { columns: number; width?: number } {
  const shape = w < 0.95 * h ? 'tall' : w <= 1.05 * h ? 'square' : 'wide'
  if (slots <= 1) return { columns: 1, width: { tall: 300, square: 420, wide: 600 }[shape] }
  const columns = shape === 'tall' ? Math.min(slots, 4) : 2
  return { columns, width: { tall: 210 * columns, square: 560, wide: undefined }[shape] }
}

const commonRatios = ['21:9', '16:9', '3:2', '4:3', '5:4', '1:1', '4:5', '3:4', '2:3', '9:16']

/** "16:9", or the size itself where it is like no common shape. */
export function nearestRatioLabel({ w, h }: Size): string {
  const distance = (ratio: string) => {
    const [wide = 1, high = 1] = ratio.split(':').map(Number)
    return Math.abs(wide / high - w / h) / (w / h)
  }
  const nearest = commonRatios.reduce((best, ratio) => (distance(ratio) < distance(best) ? ratio : best))
  return distance(nearest) < 0.03 ? nearest : `${w}×${h}`
}
