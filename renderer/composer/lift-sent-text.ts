/*
 * Lays a copy of the field's text exactly over it, lets the copy float up and fade, and then
 * removes it. The text, place, font and scroll position are read at the moment of the call, so it
 * has to come before the field is emptied; a blank field is skipped.
 */
import { animateUnlessReduced, easeOutQuick } from '../kit/motion'

/** Lets a copy of the text rise from the box and fade, while the box itself is free again. */
export function liftSentText(field: HTMLTextAreaElement | null): void {
  if (!field?.value.trim()) return
  const ghost = document.createElement('div')
  const { left, top, width, height } = field.getBoundingClientRect()
  const { font, letterSpacing, padding, color } = getComputedStyle(field)
  ghost.className = 'lift-ghost'
  ghost.textContent = field.value
  Object.assign(ghost.style, { font, letterSpacing, padding, color })
  Object.assign(ghost.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` })
  document.body.append(ghost)
  // Works only after the ghost is in the document, since an element without a layout cannot be
  // scrolled.
  ghost.scrollTop = field.scrollTop
  const animation = animateUnlessReduced(
    ghost,
    [{}, { transform: 'translateY(-22px)', opacity: 0, filter: 'blur(1.5px)' }],
    { duration: 360, easing: easeOutQuick, fill: 'forwards' },
  )
  // Passed for both outcomes, because a cancelled animation rejects `finished` and the ghost would
  // otherwise stay on the page.
  const remove = () => ghost.remove()
  if (animation) animation.finished.then(remove, remove)
  else remove()
}
