/** The whole body, or null as soon as it grows beyond the limit: the length a server announces may be missing or wrong. */
export async function bodyWithin(limit: number, response: Response): Promise<Uint8Array | null> {
  const announced = Number(response.headers.get('content-length'))
  if (announced > limit) {
    await response.body?.cancel()
    return null
  }
  let bytes = new Uint8Array(announced || 64 * 1024)
  let length = 0
  for await (const piece of response.body ?? []) {
    if (length + piece.length > limit) return null // leaving the loop also ends the download
    if (length + piece.length > bytes.length) {
      const larger = new Uint8Array(Math.max(bytes.length * 2, length + piece.length))
      larger.set(bytes)
      bytes = larger
    }
    bytes.set(piece, length)
    length += piece.length
  }
  return bytes.subarray(0, length)
}
