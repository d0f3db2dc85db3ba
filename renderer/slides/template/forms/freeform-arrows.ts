import type { Size } from '../../../../shared/slides/elements'

/** An arrow's field that was drawn freely, as old programs store all their ready-made shapes. `tip`: how long it is. */
export function arrowField(outline: string | undefined, { w, h }: Size) {
  const numbers = outline && !/[CQA]/.test(outline) ? (outline.match(/-?[\d.]+/g)?.map(Number) ?? []) : []
  const points = numbers.flatMap((x, i) => (i % 2 === 0 ? [{ x: x / w, y: (numbers[i + 1] ?? 0) / h }] : []))
  const has = (x: number, y: number) => points.some(one => Math.abs(one.x - x) < 0.03 && Math.abs(one.y - y) < 0.03)
  const neck = Math.max(0, ...points.flatMap(({ x, y }) => (y < 0.03 && x < 0.97 ? x : [])))
  const isPointed = neck > 0.4 && [has(neck, 0), has(1, 0.5), has(neck, 1), has(0, 0), has(0, 1)].every(Boolean)
  if (!isPointed || points.length > 7) return undefined
  return { shape: has(1 - neck, 0.5) ? 'chevron' : 'homePlate', tip: (1 - neck) * w }
}
