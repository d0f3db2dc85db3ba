import { useEffect, useMemo, useRef } from 'react'
import { loadableMediaHtml } from '../../content/media/media-html'

interface MadeMediumProps {
  src: string
  label: string
  /** The medium can show something, or never will. */
  onReady(): void
  onSize?(w: number, h: number): void
  /** There is no file any more. */
  onGone(): void
}

/** A video that knows its size may still take a moment for its first frame. */
const firstFrameMs = 700
const longestWaitMs = 4000

/** A finished picture or video, with the tools that it has anywhere in an answer. */
export function MadeMedium(props: MadeMediumProps) {
  const { src, label } = props
  const box = useRef<HTMLDivElement>(null)
  const html = useMemo(() => ({ __html: loadableMediaHtml(src, label) }), [src, label])
  const latest = useRef(props)
  latest.current = props

  useEffect(() => {
    const medium = box.current?.querySelector<HTMLImageElement | HTMLVideoElement>('img, video')
    const ready = () => latest.current.onReady()
    if (!medium) return ready()
    const timers = [setTimeout(ready, longestWaitMs)]
    const look = () => {
      const { w, h, shows } = stateOf(medium)
      if (w > 0) latest.current.onSize?.(w, h)
      if (shows) ready()
      else if (w > 0) timers.push(setTimeout(ready, firstFrameMs))
    }
    const listening = new AbortController()
    const { signal } = listening
    for (const name of ['load', 'loadedmetadata', 'loadeddata']) medium.addEventListener(name, look, { signal })
    const onError = async () => {
      ready()
      if (!(await isThere(medium.currentSrc)) && !signal.aborted) latest.current.onGone()
    }
    medium.addEventListener('error', onError, { signal })
    look()
    return () => {
      listening.abort()
      timers.forEach(clearTimeout)
    }
  }, [])

  // biome-ignore lint/security/noDangerouslySetInnerHtml: our own markup, in which the address and the label are escaped
  return <div ref={box} className="gen-medium" dangerouslySetInnerHTML={html} />
}

/** Otherwise it is of a kind that the browser can't show. */
async function isThere(address: string): Promise<boolean> {
  try {
    const response = await fetch(address)
    void response.body?.cancel()
    return response.ok
  } catch {
    return false
  }
}

function stateOf(medium: HTMLImageElement | HTMLVideoElement): { w: number; h: number; shows: boolean } {
  return medium instanceof HTMLVideoElement
    ? { w: medium.videoWidth, h: medium.videoHeight, shows: medium.readyState >= medium.HAVE_CURRENT_DATA }
    : { w: medium.naturalWidth, h: medium.naturalHeight, shows: medium.complete && medium.naturalWidth > 0 }
}
