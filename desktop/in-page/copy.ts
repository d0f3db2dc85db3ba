/** Puts the picture at a point of the page on the clipboard. `bytesOf` fetches what the page itself may not read. */
export async function copyPictureAt(x: number, y: number, bytesOf: (src: string) => Promise<Uint8Array>) {
  const picture = document.elementsFromPoint(x, y).find(element => element instanceof HTMLImageElement)
  if (!picture) return
  const png = asPng(picture, picture.naturalWidth, picture.naturalHeight).catch(async () => {
    const bytes = await bytesOf(picture.currentSrc)
    const bitmap = await createImageBitmap(new Blob([bytes as Uint8Array<ArrayBuffer>]))
    return asPng(bitmap, bitmap.width, bitmap.height)
  })
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': png })])
}

/** Fails for pictures of other sites. */
async function asPng(picture: CanvasImageSource, width: number, height: number): Promise<Blob> {
  const canvas = new OffscreenCanvas(width, height)
  canvas.getContext('2d')?.drawImage(picture, 0, 0)
  return canvas.convertToBlob()
}
