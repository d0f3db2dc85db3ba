import type { PathSegment } from '../slides/paths'
import { el, wrap } from './write-xml'

const names = { M: 'a:moveTo', L: 'a:lnTo', C: 'a:cubicBezTo', Q: 'a:quadBezTo', Z: 'a:close' }

/** An outline as Office files have it, on a ground of that size. `at`: where its points lie there, in whole numbers. */
export function customGeometry(
  segments: readonly PathSegment[],
  { w, h }: { w: number; h: number },
  at: (x: number, y: number) => { x: number; y: number },
  isFilled = true,
): string {
  const steps = segments.map(([letter, ...numbers]) => {
    const points = numbers.map((x, i) => i % 2 === 0 && el('a:pt', at(x, numbers[i + 1] ?? 0)))
    return wrap(names[letter], ...points)
  })
  return wrap(
    'a:custGeom',
    '<a:avLst/><a:gdLst/><a:ahLst/><a:cxnLst/><a:rect l="0" t="0" r="r" b="b"/>',
    wrap('a:pathLst', el('a:path', { w, h, fill: !isFilled && 'none' }, steps.join(''))),
  )
}
