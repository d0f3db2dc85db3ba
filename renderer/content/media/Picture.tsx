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
