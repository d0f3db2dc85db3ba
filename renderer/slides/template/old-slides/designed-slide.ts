import type { FrameBox, FrameLabel } from '../../../../shared/slides/template-frames'
import type { ExampleSlide } from './example-slide'
import type { SlideLook } from './slide-look'
import type { SlideWord } from './slide-word'

/** One of a template's slides with its words, and with those of its looks that a new slide may take. */
export interface DesignedSlide extends Omit<ExampleSlide, 'pieces'> {
  looks: SlideLook[]
  words: SlideWord[]
  /** Those of the words that have the place and size of words on other slides, as headings do. */
  alike: SlideWord[]
  text: string
  /** Where it has its number, typed by hand or by a program that knows no place for it. */
  num?: FrameBox
  /** How far to the left its content reaches. */
  start?: number
  /** The house's name or another line of its own stands at the foot. */
  hasFooter: boolean
  /** Where a line about the old talk stood at the foot, typed by hand. */
  foot?: FrameBox
  /** What isn't kept of its drawings, but can be drawn anew for the lines of a cover. */
  labels: FrameLabel[]
  /** What lay behind the whole slide was content: a new slide needs another ground. */
  isBare: boolean
  /** Behind it is another picture than behind the usual slides. */
  hasOtherGround: boolean
}
