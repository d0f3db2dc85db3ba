// What a picture file tells beside the picture: who took it, where and when, with which program, from which folder, and
// often a small picture of all that was there before it was cut. The picture itself stays as it is, bit for bit.

/** A JPEG, PNG or the like without them. Other formats are answered as they are. */
export function withoutFacts(picture: Uint8Array): Uint8Array {
  const bytes = Buffer.from(picture.buffer, picture.byteOffset, picture.length)
  if (bytes[0] === 0xff && bytes[1] === 0xd8) return plainJpeg(bytes) ?? picture
  if (bytes.subarray(0, 8).equals(pngStart)) return plainPng(bytes) ?? picture
  if (/^\s*(?:<\?xml|<!--|<!DOCTYPE|<svg)/.test(bytes.subarray(0, 200).toString())) return plainSvg(bytes.toString())
  return bytes.toString('latin1', 40, 44) === ' EMF' && bytes.length > 88 ? plainMetafile(bytes) : picture
}

/** Profiles for colours, and what tells which colours there are. */
const keepsColors = (marker: number, content: Buffer) =>
  (marker === 0xe0 && content.toString('latin1', 0, 5) === 'JFIF\0') ||
  (marker === 0xe2 && content.toString('latin1', 0, 11) === 'ICC_PROFILE') ||
  marker === 0xee

/** None when the file is broken. */
function plainJpeg(bytes: Buffer): Buffer | undefined {
  const kept: Buffer[] = [bytes.subarray(0, 2)]
  let at = 2
  while (bytes[at] === 0xff) {
    const marker = bytes[at + 1] ?? 0
    if (marker === 0xff) at++
    else if (marker === 0xd9) return Buffer.concat([...kept, bytes.subarray(at, at + 2)])
    else if (at + 4 > bytes.length) return undefined
    else {
      let end = at + 2 + bytes.readUInt16BE(at + 2)
      const content = bytes.subarray(at + 4, end)
      // After the head of a scan come its pixels, up to the next mark.
      if (marker === 0xda) end = endOfPixels(bytes, end)
      const isFact = (marker >= 0xe0 && marker <= 0xef) || marker === 0xfe
      if (!isFact || keepsColors(marker, content)) kept.push(bytes.subarray(at, end))
      else if (marker === 0xe1) kept.push(...onlySideUp(content))
      at = end
    }
  }
  return at === bytes.length ? Buffer.concat(kept) : undefined
}

function endOfPixels(bytes: Buffer, from: number): number {
  for (let at = bytes.indexOf(0xff, from); at >= 0; at = bytes.indexOf(0xff, at + 1)) {
    const next = bytes[at + 1] ?? 0
    if (next !== 0 && next !== 0xff && (next < 0xd0 || next > 0xd7)) return at
  }
  return bytes.length
}

/** Cameras only note which side is up, in either byte order. None where that is the first, as usual. */
export function sideUp(picture: Uint8Array): number | undefined {
  const start = Buffer.from(picture.subarray(0, 65_536)).toString('latin1')
  const [, most, least] =
    /\x01\x12\0\x03\0\0\0\x01\0([\x02-\x08])|\x12\x01\x03\0\x01\0\0\0([\x02-\x08])\0/.exec(start) ?? []
  return (most ?? least)?.charCodeAt(0)
}

/** A note of which side is up, and nothing else. */
function onlySideUp(facts: Buffer): Buffer[] {
  const side = sideUp(facts)
  if (!side || facts.toString('latin1', 0, 4) !== 'Exif') return []
  const note = `\xff\xe1\0\x22Exif\0\0MM\0\x2a\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0${String.fromCharCode(side)}\0\0\0\0\0\0`
  return [Buffer.from(note, 'latin1')]
}

const pngStart = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1')
/** Colours, size and movement. */
const ofPicture = /^(?:[A-Z]...|tRNS|gAMA|cHRM|sRGB|iCCP|cICP|sBIT|bKGD|pHYs|acTL|fcTL|fdAT)$/

/** None when the file is broken. */
function plainPng(bytes: Buffer): Buffer | undefined {
  const kept: Buffer[] = [pngStart]
  for (let at = 8; at + 12 <= bytes.length; ) {
    const end = at + 12 + bytes.readUInt32BE(at)
    const kind = bytes.toString('latin1', at + 4, at + 8)
    if (end > bytes.length) return undefined
    if (ofPicture.test(kind)) kept.push(bytes.subarray(at, end))
    // Some programs left the rest of a larger picture after the end.
    if (kind === 'IEND') return Buffer.concat(kept)
    at = end
  }
  return undefined
}

function plainSvg(svg: string): Buffer {
  const plain = svg
    .replace(/<!--[\s\S]*?-->/g, '')
    .replace(/<(metadata|title|desc|sodipodi:namedview|i:a?i?pgf)\b[^>]*?(?:\/>|>[\s\S]*?<\/\1\s*>)/g, '')
    .replace(/\s(?!xlink:|xml:|xmlns:)[\w-]+:[\w-]+="[^"]*"/g, '')
  return Buffer.from(plain)
}

/** The head of a metafile has room for the names of the program and of the file. */
function plainMetafile(bytes: Buffer): Buffer {
  const plain = Buffer.from(bytes)
  const [letters, at] = [bytes.readUInt32LE(60), bytes.readUInt32LE(64)]
  return at >= 88 && at + 2 * letters <= bytes.length ? plain.fill(0, at, at + 2 * letters) : plain
}
