import { type ReactEventHandler, useEffect, useRef, useState } from 'react'
import { decodePicture } from './decode-picture'

interface PictureProps {
  /** As the page can load it. */
  src: string
  alt: string
  onClick?(): void
  /** It is no picture. */
  onError(): void
}

/** The browser decodes a picture anew for every size it is shown at. With more pixels than these, that takes seconds. */
const mostPixels = 16_000_000
const longestSide = 3840

/** A picture that may be larger than any screen. Such a one is scaled once, and shown from then on. */
export function Picture({ src, alt, onClick, onError }: PictureProps) {
  const [size, setSize] = useState<'unknown' | 'usual' | 'large'>('unknown')
  if (size === 'large') return <ScaledPicture src={src} alt={alt} onClick={onClick} onError={onError} />
  const measure: ReactEventHandler<HTMLImageElement> = ({ currentTarget: { naturalWidth, naturalHeight } }) =>
    setSize(naturalWidth * naturalHeight > mostPixels ? 'large' : 'usual')
  const style = size === 'unknown' ? { visibility: 'hidden' as const } : undefined // so that it isn't decoded yet
  return <img src={src} alt={alt} style={style} onLoad={measure} onClick={onClick} onError={onError} />
}

function ScaledPicture({ src, alt, onClick, onError }: PictureProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another handler is no reason to decode it again
  useEffect(() => {
    const ending = new AbortController()
    drawScaled(src, ending.signal, () => canvas.current).catch(() => ending.signal.aborted || onError())
    return () => ending.abort()
  }, [src])
  return <canvas ref={canvas} width={0} height={0} role="img" aria-label={alt} onClick={onClick} />
}

async function drawScaled(src: string, signal: AbortSignal, canvasNow: () => HTMLCanvasElement | null): Promise<void> {
  const file = await (await fetch(src, { signal })).blob()
  const picture = await decodePicture(file, longestSide)
  const canvas = signal.aborted ? null : canvasNow()
  if (!canvas) return picture.close()
  canvas.width = picture.width
  canvas.height = picture.height
  canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(picture)
}
