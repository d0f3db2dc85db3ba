/*
 * Shows a picture, video or sound from a stored address or from bytes. Bytes first get an object
 * URL, made in an effect, so the first render shows nothing.
 */
import { useEffect, useState } from 'react'
import type { MediaKind } from '../../shared/models/model-kinds'
import { Picture } from '../content/media/Picture'
import { ipcClient } from '../state'

interface MediaPreviewProps {
  kind: MediaKind
  name: string
  /** A stored address, or the file itself. */
  source: string | Uint8Array
  /** The page can't show it. */
  onError(): void
}

export function MediaPreview({ kind, name, source, onError }: MediaPreviewProps) {
  const src = useLoadable(source)
  if (!src) return null
  return (
    <div className={`pv-media ${kind}`}>
      {kind === 'image' && <Picture src={src} alt={name} onError={onError} />}
      {kind === 'video' && <video src={src} controls onError={onError} />}
      {kind === 'audio' && <audio src={src} controls onError={onError} />}
    </div>
  )
}

function useLoadable(source: string | Uint8Array): string | undefined {
  const [own, setOwn] = useState<string>()
  // The URL holds the bytes in memory until it is revoked, on unmount or when `source` changes.
  // Another array with equal bytes would also get a new URL and load the medium again.
  useEffect(() => {
    if (typeof source === 'string') return
    const address = URL.createObjectURL(new Blob([source as BlobPart]))
    setOwn(address)
    return () => URL.revokeObjectURL(address)
  }, [source])
  return typeof source === 'string' ? ipcClient.loadable(source) : own
}
