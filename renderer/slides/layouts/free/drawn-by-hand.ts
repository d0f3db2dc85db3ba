import type { SlideSpec } from '../../../../shared/slides/deck'

/** The model places and colours things there itself. */
export function isDrawnByHand(slide: SlideSpec): boolean {
  if (slide.layout !== 'design') return slide.layout === 'canvas' || slide.layout === 'html'
  return !!slide.html || !!slide.elements || !!slide.places?.some(place => 'html' in place && place.html)
}
