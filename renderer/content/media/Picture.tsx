import { type ReactEventHandler, type SyntheticEvent, useEffect, useState } from 'react'
import { LogoIcon } from '../../kit/logo/SparkLogo'
import { decodePicture } from './decode-picture'

interface PictureProps {
  /** The address as the page can load it. */
  src: string
  alt: string
  onClick?(): void
  /** What was loaded is no picture. */
  onError(): void
}

/** The browser decodes a picture anew for every size it is shown at. With more pixels than these, that takes seconds. */
const mostPixels = 16_000_000
const longestSide = 3840
/** So many pixels each way tell whether there is anything to see. */
const lookAt = 16

/** A picture that may be larger than any screen. Such a one is scaled once, and shown from then on. */
export function Picture({ src, alt, onClick, onError }: PictureProps) {
  const [size, setSize] = useState<'unknown' | 'usual' | 'large'>('unknown')
  if (size === 'large') return <ScaledPicture src={src} alt={alt} onClick={onClick} onError={onError} />
  const measure: ReactEventHandler<HTMLImageElement> = ({ currentTarget: image }) => {
    const isLarge = image.naturalWidth * image.naturalHeight > mostPixels
    setSize(isLarge ? 'large' : 'usual')
    if (!isLarge) void showsNothing(image).then(nothing => nothing && onError())
  }
  const style = size === 'unknown' ? { visibility: 'hidden' as const } : undefined // so that it isn't decoded yet
  return <img src={src} alt={alt} style={style} onLoad={measure} onClick={onClick} onError={onError} />
}

/**
 * Of a file that is cut off, the browser shows what it has, and calls it loaded. Of some kinds that is nothing at all. A
 * whole picture may be as clear as glass.
 */
async function showsNothing(image: HTMLImageElement): Promise<boolean> {
  try {
    const whole = await createImageBitmap(await (await fetch(image.src)).blob())
    whole.close()
    return false
  } catch {
    const pen = new OffscreenCanvas(lookAt, lookAt).getContext('2d')
    pen?.drawImage(image, 0, 0, lookAt, lookAt)
    return pen?.getImageData(0, 0, lookAt, lookAt).data.every(value => value === 0) ?? false
  }
}

function ScaledPicture({ src, alt, onClick, onError }: PictureProps) {
  const [picture, setPicture] = useState<ImageBitmap>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: another handler is no reason to decode it again
  useEffect(() => {
    const ending = new AbortController()
    scaled(src, ending.signal).then(setPicture, () => ending.signal.aborted || onError())
    return () => ending.abort()
  }, [src])
  if (!picture) return <LogoIcon size={26} spin />
  const { width, height } = picture
  // A context that only takes over the bitmap would forget how the camera was held.
  const draw = (canvas: HTMLCanvasElement | null) => canvas?.getContext('2d')?.drawImage(picture, 0, 0)
  return <canvas ref={draw} width={width} height={height} role="img" aria-label={alt} onClick={onClick} />
}

async function scaled(src: string, signal: AbortSignal): Promise<ImageBitmap> {
  const response = await fetch(src, { signal })
  return await decodePicture(await response.blob(), longestSide)
}

/** For tiles of one size: an icon among photos keeps its own in the middle, instead of showing its pixels. */
export function showNoLarger({ currentTarget: image }: SyntheticEvent<HTMLImageElement>): void {
  image.classList.toggle('small', image.naturalHeight < image.clientHeight)
}
