import type { Size } from '../../../../shared/slides/elements'
import type { PageWords } from '../../../../shared/slides/template-pages'
import { bottomOf, boxOf, liesInside, touches } from '../../layouts/pieces/geometry'
import { linesIn } from '../../look/seen-words'
import { whileUnseen } from '../../stage/unseen'
import { attribute, child, children, descendants, make } from '../nodes'
import { wordBox } from '../word-box'
import { type DrawnSlide, wordsHtml } from './draw-page'
import { inheritanceOf } from './inherited'
import { shapesIn } from './page-tree'
import { lookOfRun } from './words'

/** The words of a shape as the slides window has them. */
export interface MeasuredWords extends Omit<PageWords, 'text'> {
  /** What they take, and what they have, before the shape is turned. */
  taken: Size
  given: Size
  /** The width of the widest word. */
  word: number
}

export const measureWords = (shape: Element, page: DrawnSlide): MeasuredWords | undefined =>
  whileUnseen(wordsHtml(shape, page), ({ firstElementChild: outer }) => {
    const inner = outer?.firstElementChild
    return inner ? measure(outer as HTMLElement, inner as HTMLElement) : undefined
  })

function measure(outer: HTMLElement, inner: HTMLElement): MeasuredWords {
  const [lines, taken] = [linesIn(inner), { w: inner.scrollWidth, h: inner.scrollHeight }]
  inner.style.width = 'min-content'
  return { lines, taken, given: { w: outer.offsetWidth, h: outer.offsetHeight }, word: inner.offsetWidth }
}

/** Smaller words are too small for a slide. */
const least = 0.5

/**
 * How much smaller the words of a shape have to be to fit. `old`: as far down as its old ones went on the page, there is room
 * in any case, and as far across where no line is wrapped. There, new ones are wrapped only if they are larger so, and a
 * title only if it is much larger.
 */
export function scaleToFit(shape: Element, old: MeasuredWords | undefined, page: DrawnSlide, isTitle = false): number {
  const body = child(shape, 'txBody', 'bodyPr')
  if (!body) return 1
  const isUnwrapped = attribute(body, 'wrap') === 'none'
  // Shapes stay as large as they are, and only those around a single line follow it.
  for (const fit of children(body, 'normAutofit', 'noAutofit', isUnwrapped ? '' : 'spAutoFit')) fit.remove()
  const fit = make(body, 'a:normAutofit')
  body.append(fit)
  const below = freeBelow(shape, page)
  const down = old?.lines.every(({ box }) => liesInside(box, page.context.page, 0)) ? old.taken.h : 0
  const isFitting = (scale: number, wrap: string, across = 0) => {
    fit.setAttribute('fontScale', `${Math.round(100_000 * scale)}`)
    body.setAttribute('wrap', wrap)
    const now = measureWords(shape, page)
    if (!now) return true
    const { taken, given, word } = now
    // Another program breaks a word that is only just as wide as its box.
    const isWhole = wrap === 'none' || 1.02 * word <= given.w
    return isWhole && taken.h <= Math.max(given.h + below, down) + 1 && taken.w <= Math.max(given.w, across)
  }
  const scales = Array.from({ length: 11 }, (_, i) => 1 - 0.05 * i)
  const fits = (scale: number) => (isUnwrapped && isFitting(scale, 'none', old?.taken.w)) || isFitting(scale, 'square')
  const oneLine = isTitle ? scales.slice(0, 4).find(scale => isFitting(scale + 0.05, 'none')) : undefined
  const scale = oneLine ?? scales.find(fits) ?? least
  if (oneLine) body.setAttribute('wrap', 'square')
  fit.remove()
  return scale
}

/** How far words can go on below their box: to what stands there, or to the end of what they stand on. */
function freeBelow(shape: Element, page: DrawnSlide): number {
  const [place, words] = [inheritanceOf(shape, page).box, wordBox(shape, page)]
  if (!place || place.rot || words?.plate || words?.anchor !== 'top') return 0
  const end = bottomOf(place)
  const column = { ...place, y: end, h: page.context.page.h - 48 - end }
  const others = shapesIn(shape.closest('spTree') ?? shape).filter(one => one !== shape)
  const drawn = [...page.under.map(boxOf), ...others.flatMap(one => inheritanceOf(one, page).box ?? [])]
  const ends = drawn.filter(one => touches(one, column)).map(one => (one.y < place.y ? bottomOf(one) : one.y) - 12)
  return Math.max(0, Math.min(bottomOf(column), ...ends) - end)
}

/** Centred words stand in the middle of their plate, and of a place that the old ones have filled. */
export function keepInMiddle(shape: Element, old: MeasuredWords | undefined, page: DrawnSlide): void {
  const [words, now] = [wordBox(shape, page), measureWords(shape, page)]
  const isWhole = !!words?.plate || (words?.anchor === 'top' && !!old && old.taken.h > 0.8 * old.given.h)
  if (isWhole && words?.align === 'c' && now && now.taken.h <= now.given.h)
    child(shape, 'txBody', 'bodyPr')?.setAttribute('anchor', 'ctr')
}

/** Written as sizes: PowerPoint makes nothing smaller before somebody types there. */
export function makeSmaller(shape: Element, scale: number, page: DrawnSlide): void {
  if (scale === 1) return
  const { context } = page
  const from = inheritanceOf(shape, page)
  for (const run of descendants(shape, 'p').flatMap(one => children(one, 'r', 'fld', 'br'))) {
    const size = (scale * lookOfRun(run, from, context).size) / (12_700 * context.k)
    child(run, 'rPr')?.setAttribute('sz', `${100 * Math.floor(size)}`)
  }
}
