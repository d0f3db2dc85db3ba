let freezeTimer: ReturnType<typeof setTimeout> | undefined

/**
 * Gives the thread's column its coming width while the layout around it moves, so that its text does not wrap anew on
 * every frame. `width`: what the thread will have afterwards.
 */
export function freezeThreadColumn(width: number, duration = 640): void {
  const app = document.querySelector<HTMLElement>('.app')
  const column = document.querySelector('.thread-inner')
  if (!app || !column) return
  const widest = Number.parseFloat(getComputedStyle(column).maxWidth) || 808
  const frozen = Math.max(300, Math.min(widest, width))
  app.style.setProperty('--freeze-col', `${Math.round(frozen)}px`)
  app.classList.add('col-frozen')
  clearTimeout(freezeTimer)
  freezeTimer = setTimeout(() => app.classList.remove('col-frozen'), duration)
}
