/**
 * A picture to draw with, at most so long. It is decoded beside the page, which goes on meanwhile. Fails for what is no
 * picture.
 */
export async function decodePicture(file: Blob, longestSide: number): Promise<ImageBitmap> {
  const { width, height } = await sizeOf(file)
  const scale = Math.min(1, longestSide / Math.max(width, height))
  return await createImageBitmap(file, {
    resizeWidth: Math.round(width * scale),
    resizeHeight: Math.round(height * scale),
    resizeQuality: 'high',
  })
}

/** Read from the head of the file, without decoding all of it. */
async function sizeOf(file: Blob): Promise<{ width: number; height: number }> {
  const image = new Image()
  const address = URL.createObjectURL(file)
  try {
    await new Promise((resolve, reject) => {
      image.onload = resolve
      image.onerror = reject
      image.src = address
    })
    return { width: image.naturalWidth, height: image.naturalHeight }
  } finally {
    URL.revokeObjectURL(address)
  }
}
