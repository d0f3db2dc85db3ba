import { useEffect, useEffectEvent, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { urlExt } from '../content/media/addresses'
import { decodePicture } from '../content/media/decode-picture'
import { ipcClient, showToast } from '../state'

/** No canvas is larger: pictures that are get smaller while they are worked on. */
export const longestSide = 4096

/** A picture from any address, once it can be drawn. When it can't be, the user is told, and `onFail` called. */
export function useDecodedPicture(src: string, onFail: () => void): ImageBitmap | undefined {
  const [picture, setPicture] = useState<ImageBitmap>()
  const fail = useEffectEvent((text: string) => {
    showToast(translate(text), 'error')
    onFail()
  })
  useEffect(() => {
    let wanted = true
    let decoded: ImageBitmap | undefined
    const load = async () => {
      const bytes = await ipcClient.readFile(src).catch(() => null)
      if (!wanted) return
      if (!bytes) return fail('无法读取这张图片')
      const bitmap = await decodePicture(pictureFile(bytes, urlExt(src)), longestSide).catch(() => null)
      if (!wanted) return bitmap?.close()
      if (!bitmap) return fail('这张图片无法编辑')
      decoded = bitmap
      setPicture(bitmap)
    }
    void load()
    return () => {
      wanted = false
      decoded?.close()
    }
  }, [src])
  return picture
}

function pictureFile(bytes: Uint8Array, extension: string): Blob {
  return new Blob([bytes as BlobPart], { type: `image/${extension === 'jpg' ? 'jpeg' : extension || 'png'}` })
}
