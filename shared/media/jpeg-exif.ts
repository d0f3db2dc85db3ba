/** What a camera wrote into a JPEG file beside the picture. The start of the file is enough. */

/** Whether the pixels are to be turned or mirrored before they are shown. */
export function isTurned(file: Uint8Array): boolean {
  return fromExif(file, ({ find, short }) => short(find(0x0112)) > 1) ?? false
}

/** Whether its width is shown as its height: a photo taken upright. */
export function liesOnItsSide(file: Uint8Array): boolean {
  return fromExif(file, ({ find, short }) => short(find(0x0112)) > 4) ?? false
}

/** When the picture was taken, by the camera's clock: "2024-05-03 14:10". */
export function takenAt(file: Uint8Array): string | null {
  return fromExif(file, ({ find, long, letters }) => {
    const written = letters(long(find(0x9003, long(find(0x8769)))), 16) // in the second list, to which the first leads
    const [, day, time] = written.match(/^([12]\d{3}:\d\d:\d\d) (\d\d:\d\d)$/) ?? []
    return day ? `${day.replaceAll(':', '-')} ${time}` : null
  })
}

/** Null when the file has no entries, not the one that is asked for, or ends too early. */
function fromExif<T>(file: Uint8Array, read: (exif: ReturnType<typeof exifAt>) => T): T | null {
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength)
  try {
    if (view.getUint16(0) !== 0xffd8) return null
    // The parts before the picture: a mark, then the length without the mark.
    for (let at = 2; view.getUint8(at) === 0xff && view.getUint8(at + 1) !== 0xda; at += 2 + view.getUint16(at + 2)) {
      if (view.getUint16(at) === 0xffe1 && view.getUint32(at + 4) === 0x45786966) return read(exifAt(view, at + 10))
    }
  } catch (error) {
    if (!(error instanceof RangeError)) throw error
  }
  return null
}

/** All places count from `start`. */
function exifAt(view: DataView, start: number) {
  const little = view.getUint16(start) === 0x4949
  const short = (at: number) => view.getUint16(start + at, little)
  const long = (at: number) => view.getUint32(start + at, little)
  /** Where an entry's value stands, or where the place of a longer one does. */
  const find = (tag: number, list = long(4)) => {
    for (let entry = list + 2; entry < list + 2 + 12 * short(list); entry += 12) {
      if (short(entry) === tag) return entry + 8
    }
    throw new RangeError('no such entry')
  }
  const letters = (at: number, count: number) =>
    String.fromCharCode(...Array.from({ length: count }, (_, i) => view.getUint8(start + at + i)))
  return { short, long, find, letters }
}
