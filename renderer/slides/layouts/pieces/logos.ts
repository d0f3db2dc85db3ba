/*
 * Gives the frame's logos that nothing written on the slide touches, or none without a frame.
 */
import type { SlideElement } from '../../../../shared/slides/elements'
import { wordsBox } from '../../look/looked'
import type { LayoutContext } from '../context'
import { boxOf, touches } from './geometry'

/** More words than the company has there may need their room. */
export function logosBeside(written: SlideElement[], { frame, m, theme }: LayoutContext): SlideElement[] {
  // Texts count with the box of their words, others with their whole box. Lines have no `h` and
  // are passed over.
  const boxes = written.flatMap(one => (one.t === 'text' ? wordsBox(one, m, theme) : 'h' in one ? one : []))
  // One touched element drops its whole logo.
  const isFree = (logo: SlideElement[]) => !logo.some(one => boxes.some(box => touches(box, boxOf(one))))
  return frame?.logos?.filter(isFree).flat() ?? []
}
