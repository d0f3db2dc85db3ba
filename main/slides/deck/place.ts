import { type Size, usualPage } from '../../../shared/slides/elements'
import type { TemplatePage } from '../../../shared/slides/template-pages'

/** Checks that a value names a usable picture or video, else adds to `errors`. Answers the id to store. */
export type MediaCheck = (value: unknown, label: string, kind: 'image' | 'video', errors: string[]) => string

/** The page of a deck. In a template there are pages to choose by name. */
export interface DeckPage extends Size {
  pages?: TemplatePage[]
}

/** What the model is told of a slide that was made. */
export interface Remark {
  text: string
  /** Something that was written isn't on the slide, which is wrong however good that looks. */
  isLoss: boolean
}

/**
 * The place in a deck that is being read, such as "slide 3 (cards) card 2". A fault is noted and reading goes on, so
 * that the model hears of all its mistakes at once.
 */
export class Place {
  constructor(
    private readonly label: string,
    private readonly errors: string[],
    private readonly media: MediaCheck,
    /** The slide's. */
    readonly page: DeckPage = usualPage,
    private readonly remarks: Remark[] = [],
  ) {}

  at(detail: string): Place {
    return new Place(`${this.label} ${detail}`, this.errors, this.media, this.page, this.remarks)
  }

  /** Answers null, for where nothing can be made of what was written. */
  fault(text: string): null {
    this.errors.push(`${this.label}: ${text}`)
    return null
  }

  /** What was made in another way than it was written. */
  note(text: string): void {
    this.remarks.push({ text: `${this.label}: ${text}`, isLoss: false })
  }

  /** What was written and isn't shown. */
  loss(text: string): void {
    this.remarks.push({ text: `${this.label}: ${text}`, isLoss: true })
  }

  /** As much of a list as there is room for. */
  first<Entry>(list: Entry[], count: number): Entry[] {
    if (list.length > count)
      this.loss(`there is room for ${count} of its ${list.length} entries only — put the others on another slide`)
    return list.slice(0, count)
  }

  picture(value: unknown): string | undefined {
    return value ? this.media(value, this.label, 'image', this.errors) : undefined
  }

  video(value: unknown): string | undefined {
    return value ? this.media(value, this.label, 'video', this.errors) : undefined
  }
}
