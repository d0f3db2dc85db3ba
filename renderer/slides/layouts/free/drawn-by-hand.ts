import type { SlideSpec } from '../../../../shared/slides/deck'

/** The model places and colours things there itself. */
export const isDrawnByHand = (slide: SlideSpec) =>
  slide.layout === 'canvas' ||
  slide.layout === 'html' ||
  (slide.layout === 'design' && !!(slide.html || slide.elements))
