/** A page that never says that it has painted must not stay covered. */
const longest = 8000

/**
 * Covers the page with a picture of how it looked before the reload, so that nobody sees it build up. Answers the
 * function that lifts the veil.
 */
export function showVeil(picture: string | null): () => void {
  if (!picture) return () => {}
  const veil = document.createElement('img')
  veil.decoding = 'sync'
  veil.src = picture
  veil.style.cssText = 'all:initial;position:fixed;inset:0;width:100vw;height:100vh;z-index:2147483646'
  const cover = () => document.documentElement?.append(veil)
  // This runs before there is any element.
  const arrival = new MutationObserver(() => {
    if (!document.documentElement) return
    arrival.disconnect()
    cover()
  })
  if (document.documentElement) cover()
  else arrival.observe(document, { childList: true })

  const lift = () => {
    veil.style.pointerEvents = 'none'
    const fade = veil.animate(
      { opacity: [1, 0] },
      { duration: 450, easing: 'cubic-bezier(.32,.72,0,1)', fill: 'forwards' },
    )
    fade.onfinish = () => veil.remove()
  }
  setTimeout(lift, longest)
  return lift
}
