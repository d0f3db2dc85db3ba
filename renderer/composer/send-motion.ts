import { animateUnlessReduced, easeOutQuick } from '../kit/motion/motion'
import { longText } from './field/MessageField'

/** The arrow flies off, and the text after it. */
export function playSending(field: HTMLTextAreaElement): void {
  if (!field.isConnected) return // a file was being read, and the user has been in another chat meanwhile
  launchArrow(field.closest('.composer')?.querySelector('.send-btn svg'))
  liftSentText(field)
}

function launchArrow(arrow: Element | null | undefined): void {
  const at = (offset: number, y: number, opacity: number) => ({ offset, transform: `translateY(${y}px)`, opacity })
  animateUnlessReduced(arrow, [at(0, 0, 1), at(0.4, -20, 0), at(0.41, 14, 0), at(1, 0, 1)], {
    duration: 620,
    easing: 'cubic-bezier(0.3, 0.7, 0.2, 1)',
  })
}

/** A copy of the text rises and fades, while the box itself is free again. To lay out a long one would take seconds. */
function liftSentText(field: HTMLTextAreaElement): void {
  if (!field.value.trim() || field.value.length > longText) return
  const ghost = document.createElement('div')
  const { left, top, width, height } = field.getBoundingClientRect()
  const { font, letterSpacing, lineBreak, padding, color } = getComputedStyle(field)
  ghost.className = 'lift-ghost'
  ghost.textContent = field.value
  Object.assign(ghost.style, { font, letterSpacing, lineBreak, padding, color })
  Object.assign(ghost.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` })
  document.body.append(ghost)
  ghost.scrollTop = field.scrollTop
  const animation = animateUnlessReduced(
    ghost,
    [{}, { transform: 'translateY(-22px)', opacity: 0, filter: 'blur(1.5px)' }],
    { duration: 360, easing: easeOutQuick, fill: 'forwards' },
  )
  const remove = () => ghost.remove()
  if (animation) animation.finished.then(remove, remove)
  else remove()
}
