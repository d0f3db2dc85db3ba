/** No model looks at more. */
const longestSide = 2048

/** A picture at most that large. `extension` tells what it is now, when it had to be written anew. */
export async function shrinkPicture(file: File): Promise<{ bytes: Uint8Array; extension?: 'png' | 'jpg' }> {
  const smaller = file.type === 'image/gif' ? undefined : await redrawn(file).catch(() => undefined)
  if (!smaller) return { bytes: new Uint8Array(await file.arrayBuffer()) } // animated, small enough, or beyond the page
  const extension = smaller.type === 'image/png' ? 'png' : 'jpg'
  return { bytes: new Uint8Array(await smaller.arrayBuffer()), extension }
}

async function redrawn(file: File): Promise<Blob | undefined> {
  const picture = await createImageBitmap(file)
  try {
    const scale = longestSide / Math.max(picture.width, picture.height)
    if (scale >= 1) return undefined
    const canvas = new OffscreenCanvas(Math.round(picture.width * scale), Math.round(picture.height * scale))
    const context = canvas.getContext('2d')
    if (!context) return undefined
    context.imageSmoothingQuality = 'high'
    context.drawImage(picture, 0, 0, canvas.width, canvas.height)
    return await canvas.convertToBlob({ type: file.type === 'image/png' ? 'image/png' : 'image/jpeg', quality: 0.9 })
  } finally {
    picture.close()
  }
}
