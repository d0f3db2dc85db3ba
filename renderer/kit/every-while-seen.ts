/** Looks every so many milliseconds while the window can be seen, and whenever it is hidden or comes back. */
export function everyWhileSeen(ms: number, look: () => void): () => void {
  let timer: ReturnType<typeof setInterval> | undefined
  const follow = () => {
    clearInterval(timer)
    timer = document.hidden ? undefined : setInterval(look, ms)
  }
  const change = () => {
    follow()
    look()
  }
  document.addEventListener('visibilitychange', change)
  follow()
  return () => {
    clearInterval(timer)
    document.removeEventListener('visibilitychange', change)
  }
}
