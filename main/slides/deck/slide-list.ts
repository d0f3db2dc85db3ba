import type { SlideSpec } from '../../../shared/slides/deck'
import type { DeckPage, MediaCheck, Remark } from './place'
import { normalizeSlide } from './slide'

/** A slide that was written but is not in the deck. */
export interface LeftOutSlide {
  /** Which one, in words for the model. */
  what: string
  n: number
  /** How many slides of the deck stand before the place where it belongs. */
  at: number
  /** What was left out is a change to a slide, which stays as it was. */
  kept?: true
  why: string[]
}

/** The slides of a deck in the making. One with a fault is left out and the others go on: most of a deck is worth having. */
export class SlideList {
  readonly slides: SlideSpec[] = []
  readonly left: LeftOutSlide[] = []
  /** Numbers of the slides that are new or rewritten. */
  readonly changed: number[] = []
  readonly remarks: Remark[] = []

  constructor(
    private readonly media: MediaCheck,
    private readonly page: DeckPage,
  ) {}

  /** As if none before it had been left out. */
  private get next(): number {
    return this.slides.length + this.left.filter(({ kept }) => !kept).length + 1
  }

  add(written: unknown, what: string): void {
    if (this.keep(written, what)) this.changed.push(this.slides.length)
  }

  /** A slide of the earlier version. It is read again: its picture may have been taken back since. */
  keep(stored: unknown, what: string): boolean {
    const n = this.next
    const why = this.take(stored, n)
    if (why.length > 0) this.left.push({ what, n, at: this.slides.length, why })
    return why.length === 0
  }

  replace(stored: unknown, written: unknown, what: string): void {
    const n = this.next
    const why = this.take(written, n)
    if (why.length === 0) return void this.changed.push(this.slides.length)
    const kept = this.take(stored, n).length === 0
    this.left.push({ what, n, at: this.slides.length - Number(kept), ...(kept && { kept }), why })
  }

  /** Answers why it was not taken. */
  private take(written: unknown, n: number): string[] {
    const errors: string[] = []
    const remarks: Remark[] = []
    const slide = normalizeSlide(written, n, errors, this.media, this.page, remarks)
    if (!slide) return errors.length > 0 ? errors : [`slide ${n}: not made`]
    if (errors.length > 0) return errors
    this.slides.push(slide)
    // By the number that it has now: others may have been left out before it.
    const name = `slide ${this.slides.length}`
    this.remarks.push(...remarks.map(one => ({ ...one, text: one.text.replace(/^slide \d+/, name) })))
    return []
  }
}
