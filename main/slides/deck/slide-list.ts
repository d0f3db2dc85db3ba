import type { SlideSpec } from '../../../shared/slides/deck'
import type { DeckPage, MediaCheck, Remark } from './place'
import { normalizeSlide } from './slide'

/** A slide that is to be in the deck: a new one, one of the earlier version, or a new one in the place of that. */
export interface WantedSlide {
  /** Which one, in words for the model. */
  what: string
  written?: unknown
  stored?: SlideSpec
}

/** A slide that was wanted but is not in the deck. */
export interface LeftOutSlide {
  what: string
  n: number
  /** How many slides of the deck stand before the place where it belongs. */
  at: number
  /** What was left out is a change to a slide, which stays as it was. */
  kept?: true
  why: string[]
}

/** Reads the slides of a deck. One with a fault is left out and the others go on: most of a deck is worth having. */
export function readSlides(wanted: readonly WantedSlide[], media: MediaCheck, page: DeckPage) {
  const slides: SlideSpec[] = []
  const left: LeftOutSlide[] = []
  /** Numbers of the slides that are new or rewritten. */
  const changed: number[] = []
  const remarks: Remark[] = []

  /** Answers why the slide was not taken. `n`: the number by which its faults call it. */
  function take(written: unknown, n: number): string[] {
    const errors: string[] = []
    const own: Remark[] = []
    const slide = normalizeSlide(written, n, errors, media, page, own)
    if (!slide || errors.length > 0) return errors
    slides.push(slide)
    // By the number that it has now: others may have been left out before it.
    const name = `slide ${slides.length}`
    remarks.push(...own.map(one => ({ ...one, text: one.text.replace(/^slide \d+/, name) })))
    return []
  }

  for (const { what, written, stored } of wanted) {
    // As if none before it had been left out.
    const n = slides.length + left.filter(({ kept }) => !kept).length + 1
    // An earlier one is read again, too: its picture may have been taken back since.
    const why = take(written ?? stored, n)
    const isChange = written !== undefined
    if (why.length > 0) {
      const kept = isChange && !!stored && take(stored, n).length === 0
      left.push({ what, n, at: slides.length - Number(kept), ...(kept && { kept }), why })
    } else if (isChange) changed.push(slides.length)
  }
  return { slides, left, changed, remarks }
}
