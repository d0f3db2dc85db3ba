/** How many pages a scan (.tif) has. Small copies of a page, which some programs add, are none. */
export function pagesInTiff(bytes: Uint8Array): number {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  const little = bytes[0] === 0x49
  if (bytes.length < 8 || bytes[0] !== bytes[1] || view.getUint16(2, little) !== 42) return 1
  const seen = new Set<number>()
  let pages = 0
  for (let at = view.getUint32(4, little); at > 0 && at + 2 <= bytes.length && !seen.has(at); ) {
    seen.add(at)
    const end = at + 2 + view.getUint16(at, little) * 12
    if (end + 4 > bytes.length) break
    let isCopy = false
    for (let field = at + 2; field < end; field += 12) {
      if (view.getUint16(field, little) === kindOfPage) isCopy = (view.getUint32(field + 8, little) & 1) === 1
    }
    if (!isCopy) pages++
    at = view.getUint32(end, little)
  }
  return Math.max(1, pages)
}

/** The number of that field. */
const kindOfPage = 254
