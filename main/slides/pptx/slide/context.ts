import type { DeckLanguages } from '../../../../shared/slides/language'
import type { DeckTheme } from '../../../../shared/slides/themes'
import type { BuildEntry } from './timing'
import type { Scaled } from './units'

/** What the shapes of one slide have of their deck, and what they leave for the slide. */
export interface SlideWriteContext extends Scaled {
  theme: DeckTheme
  languages: DeckLanguages
  /** What the slide is about. */
  subject: string
  /** The part that holds a picture or video, which is added on first use. None when the deck lacks it. */
  mediaPart(key: string | undefined): string | undefined
  /** Makes the slide point at a part. Answers the relationship's id. */
  relate(type: string, part: string): string
  builds: BuildEntry[]
  /** Ids of the shapes that play. */
  videos: number[]
}

/** What the writer of one shape needs. */
export interface ShapeContext extends SlideWriteContext {
  id: number
}

/** The attributes by which a shape is known in the selection pane and to animations. */
export function identity(name: string, { id }: ShapeContext): { id: number; name: string } {
  return { id, name: `${name} ${id}` }
}
