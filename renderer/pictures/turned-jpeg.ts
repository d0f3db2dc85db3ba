/** Whether a JPEG file says that its pixels are to be turned or mirrored before they are shown. */
export function isTurned(file: Uint8Array): boolean {
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength)
  try {
    if (view.getUint16(0) !== 0xffd8) return false
    // The parts before the picture: a mark, then the length without the mark.
    for (let at = 2; view.getUint8(at) === 0xff && view.getUint8(at + 1) !== 0xda; at += 2 + view.getUint16(at + 2)) {
      if (view.getUint16(at) === 0xffe1 && view.getUint32(at + 4) === 0x45786966) return orientation(view, at + 10) > 1
    }
  } catch {} // it ends too early
  return false
}

/** How the picture lies, from 1, upright, to 8. `start` is where the Exif entries count from. */
function orientation(view: DataView, start: number): number {
  const little = view.getUint16(start) === 0x4949
  const entries = start + view.getUint32(start + 4, little)
  for (let entry = entries + 2; entry < entries + 2 + 12 * view.getUint16(entries, little); entry += 12) {
    if (view.getUint16(entry, little) === 0x0112) return view.getUint16(entry + 8, little)
  }
  return 1
}
