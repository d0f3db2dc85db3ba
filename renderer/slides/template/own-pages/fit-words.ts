import type { Size } from '../../../../shared/slides/elements'
import type { PageWords } from '../../../../shared/slides/template-pages'
import { liesInside } from '../../layouts/pieces/geometry'
import { linesIn } from '../../look/seen-words'
import { mappingAround } from '../drawing/placement'
import { attribute, child, children, descendants } from '../nodes'
import { inheritanceOf, wordsHtml } from './draw-page'
import { make, type OpenPage } from './page-tree'
import { lookOfRun } from './words'

/** The words of a shape as the slides window has them. */
export interface MeasuredWords extends Omit<PageWords, 'text'> {
  /** What they take, and what they have, before the shape is turned. */
  taken: Size
  given: Size
}

export function measureWords(shape: Element, page: OpenPage): MeasuredWords | undefined {
  const holder = document.createElement('div')
  holder.style.cssText = 'position:absolute;left:0;top:0;visibility:hidden'
  holder.innerHTML = wordsHtml(shape, mappingAround(shape, page.context.k), page.context, page)
  document.body.append(holder)
  const outer = holder.firstElementChild as HTMLElement | null
  const inner = outer?.firstElementChild as HTMLElement | null
  const measured = outer && inner && measure(outer, inner)
  holder.remove()
  return measured ?? undefined
}

function measure(outer: HTMLElement, inner: HTMLElement): MeasuredWords {
  return {
    lines: linesIn(inner),
    taken: { w: inner.scrollWidth, h: inner.scrollHeight },
    given: { w: outer.offsetWidth, h: outer.offsetHeight },
  }
}

/** Smaller words are too small for a slide. */
const least = 0.5

/**
 * How much smaller the words of a shape have to be to fit. `old`: as far down as its old ones went on the page, there is room
 * in any case, and as far across where no line is wrapped.
 */
export function scaleToFit(shape: Element, old: MeasuredWords | undefined, page: OpenPage): number {
  const body = child(shape, 'txBody', 'bodyPr')
  if (!body) return 1
  const isUnwrapped = attribute(body, 'wrap') === 'none'
  // Shapes stay as large as they are, and only those around a single line follow it.
  for (const fit of children(body, 'normAutofit', 'noAutofit', isUnwrapped ? '' : 'spAutoFit')) fit.remove()
  const fit = make(body, 'a:normAutofit')
  body.append(fit)
  const down = old?.lines.every(({ box }) => liesInside(box, page.context.page, 0)) ? old.taken.h : 0
  const across = old && isUnwrapped ? old.taken.w : 0
  const isFitting = (scale: number) => {
    fit.setAttribute('fontScale', `${Math.round(100_000 * scale)}`)
    const now = measureWords(shape, page)
    if (!now) return true
    const { taken, given } = now
    return taken.h <= Math.max(given.h, down) + 1 && taken.w <= Math.max(given.w, across)
  }
  const scales = Array.from({ length: 11 }, (_, i) => 1 - 0.05 * i)
  const scale = scales.find(isFitting) ?? least
  fit.remove()
  return scale
}

/** Written as sizes: PowerPoint makes nothing smaller before somebody types there. */
export function makeSmaller(shape: Element, scale: number, { context, above }: OpenPage): void {
  if (scale === 1) return
  const from = inheritanceOf(shape, context, above)
  const sizes = descendants(shape, 'r').map(run => ({ run, size: lookOfRun(run, from, context).size }))
  for (const { run, size } of sizes)
    child(run, 'rPr')?.setAttribute('sz', `${100 * Math.floor((scale * size) / (12_700 * context.k))}`)
}
