import type { SlideSpec } from '../../../../shared/slides/deck'

/** The model places and colours things there itself. */
export const isDrawnByHand = ({ layout }: SlideSpec) => layout === 'canvas' || layout === 'html'
