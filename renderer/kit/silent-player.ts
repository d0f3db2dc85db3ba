/** A player that nobody sees or hears, to take frames from a video. It starts to load at once. */
export function openPlayer(file: Blob): HTMLVideoElement {
  const player = Object.assign(document.createElement('video'), { muted: true, preload: 'auto' })
  player.src = URL.createObjectURL(file)
  return player
}

/** Loading nothing frees its decoder. */
export function closePlayer(player: HTMLVideoElement): void {
  URL.revokeObjectURL(player.src)
  player.removeAttribute('src')
  player.load()
}
