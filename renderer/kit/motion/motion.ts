/** For animations that scripts start: the curves --ease-out, --ease-drawer and --spring of the stylesheet. */
export const easeOutQuick = 'cubic-bezier(0.16, 1, 0.3, 1)'
export const easeOutDrawer = 'cubic-bezier(0.32, 0.72, 0, 1)'
// biome-ignore format: one curve, one line
export const springLinearEasing = 'linear(0, 0.042, 0.144, 0.276, 0.417, 0.552, 0.674, 0.776, 0.859, 0.923, 0.97, 1.002, 1.022, 1.034, 1.038, 1.038, 1.035, 1.03, 1.025, 1.02, 1.015, 1.01, 1.007, 1.004, 1)'

/** The user wants less motion: whatever would move is at its end at once. */
export function isReducedMotion(): boolean {
  return document.documentElement.dataset.motion === 'reduced'
}

/** How to scroll when a script does it. */
export function scrollBehavior(): ScrollBehavior {
  return isReducedMotion() ? 'auto' : 'smooth'
}

export function animateUnlessReduced(
  element: Element | null | undefined,
  keyframes: Keyframe[],
  options: KeyframeAnimationOptions,
): Animation | undefined {
  return isReducedMotion() ? undefined : element?.animate(keyframes, options)
}

/** Resolves when the element has faded out, for a list that is about to lose it. */
export async function fadeOutLeft(element: HTMLElement | null | undefined, duration = 240): Promise<void> {
  if (!element || isReducedMotion()) return
  element.style.pointerEvents = 'none'
  const animation = animateUnlessReduced(element, [{}, { opacity: 0, transform: 'translateX(-16px) scale(0.97)' }], {
    duration,
    easing: easeOutDrawer,
    fill: 'forwards',
  })
  await animation?.finished.catch(() => {}) // cancelled: the element is gone already
}

export function nextFrame(): Promise<number> {
  return new Promise(resolve => requestAnimationFrame(resolve))
}
