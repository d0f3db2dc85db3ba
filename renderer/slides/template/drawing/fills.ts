import type { ImageElement } from '../../../../shared/slides/elements'
import type { ResolvedColor } from './colors'

/** What fills a shape or a page. */
export type TemplateFill =
  /** `hatch`: only lines are drawn in it, by the name that Office has for them. */
  | { kind: 'solid'; col: ResolvedColor; hatch?: string }
  /** `angle`: degrees, clockwise from the right. */
  | { kind: 'grad'; stops: { pos: number; col: ResolvedColor }[]; angle: number; radial?: RadialFill }
  | PictureFill

/** Where it begins, as shares of the shape's width and height. */
export interface RadialFill {
  x: number
  y: number
  /** The rings are round, also in a wide shape. */
  isRound: boolean
}

export interface PictureFill {
  kind: 'pic'
  part: string
  look: Pick<ImageElement, 'crop' | 'alpha' | 'duotone' | 'tile'>
}
