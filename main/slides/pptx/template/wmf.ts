// The older metafiles, with numbers of 16 bits. Each of their records is written anew as one of the enhanced kind.

interface Record {
  type: number
  values: number[]
  /** What follows the values. */
  rest?: Uint8Array
}

const placeable = 0x9ac6cdd7
/** Device units that the longer side of the picture has. */
const longest = 2000
const bounds = [0, 0, 0, 0]

/** The same file as an enhanced metafile; nothing when it doesn't say how large its picture is. */
export function wmfToEmf(bytes: Uint8Array): Uint8Array | undefined {
  const file = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  if (file.byteLength < 40) return undefined
  const isPlaceable = file.getUint32(0, true) === placeable
  const start = isPlaceable ? 40 : 18
  const area = isPlaceable ? [6, 8, 10, 12].map(at => file.getInt16(at, true)) : windowOf(file)
  const [left = 0, top = 0, right = 0, bottom = 0] = area
  const [w, h] = [Math.abs(right - left), Math.abs(bottom - top)]
  if (!w || !h) return undefined
  const scale = longest / Math.max(w, h)
  const size = [Math.round(w * scale), Math.round(h * scale)]
  const records = [
    // A device of one unit to a hundredth of a millimetre.
    {
      type: 1,
      values: [
        ...bounds,
        0,
        0,
        ...size,
        0x464d4520,
        ...Array(7).fill(0),
        longest,
        longest,
        longest / 100,
        longest / 100,
      ],
    },
    { type: 17, values: [8] },
    { type: 10, values: [left, top] },
    { type: 9, values: [right - left, bottom - top] },
    { type: 11, values: size },
  ]
  const objects: boolean[] = []
  for (const [kind, record] of recordsIn(file, start)) {
    const made = translated(kind, record, objects)
    if (made) records.push(made)
  }
  return Buffer.concat([...records, { type: 14, values: [] }].map(written))
}

/** The number of each record's kind, and what it holds. */
function* recordsIn(file: DataView, start: number): Generator<[kind: number, record: DataView]> {
  for (let at = start; at + 6 <= file.byteLength; ) {
    const length = 2 * file.getUint32(at, true)
    const kind = file.getUint16(at + 4, true)
    if (kind === 0 || length < 6 || at + length > file.byteLength) return
    yield [kind, new DataView(file.buffer, file.byteOffset + at + 6, length - 6)]
    at += length
  }
}

/** Without the header that tells its size, a file shows what it first says that its coordinates reach over. */
function windowOf(file: DataView): number[] {
  const isMetafile = [1, 2].includes(file.getUint16(0, true)) && file.getUint16(2, true) === 9
  let [x, y] = [0, 0]
  for (const [kind, record] of isMetafile ? recordsIn(file, 18) : []) {
    if (record.byteLength < 4) continue
    const [down, across] = [record.getInt16(0, true), record.getInt16(2, true)]
    if (kind === 0x020b) [x, y] = [across, down]
    if (kind === 0x020c) return [x, y, x + across, y + down]
  }
  return []
}

function written({ type, values, rest = new Uint8Array() }: Record): Buffer {
  const head = Buffer.alloc(8 + 4 * values.length)
  for (const [i, value] of [type, head.length + rest.length, ...values].entries()) head.writeInt32LE(value | 0, 4 * i)
  return Buffer.concat([head, rest])
}

/** `objects`: which places for pens, brushes and the like are taken. A new one gets the first that is free. */
function translated(kind: number, record: DataView, objects: boolean[]): Record | undefined {
  const count = Math.floor(record.byteLength / 2)
  const short = (i: number) => (i < count ? record.getInt16(2 * i, true) : 0)
  const long = (i: number) => (i + 1 < count ? record.getInt32(2 * i, true) : 0)
  const shorts = (from: number, to: number) =>
    Array.from({ length: Math.max(0, Math.min(to, count) - from) }, (_, i) => short(from + i))
  const created = () => {
    const free = objects.findIndex(isTaken => !isTaken)
    const place = free < 0 ? objects.length : free
    objects[place] = true
    return place
  }
  const plain: { [kind: number]: number } = { 262: 19, 302: 22, 295: 34, 301: 37 }
  /** Their y comes first. */
  const points: { [kind: number]: number } = { 523: 10, 524: 9, 532: 27, 531: 54 }
  const boxes: { [kind: number]: number } = { 1051: 43, 1048: 42, 1040: 32, 1042: 31 }
  if (plain[kind]) return { type: plain[kind], values: [short(0)] }
  if (points[kind]) return { type: points[kind], values: [short(1), short(0)] }
  if (boxes[kind]) return { type: boxes[kind], values: [short(3), short(2), short(1), short(0)] }
  switch (kind) {
    case 0x0209:
      return { type: 24, values: [long(0)] }
    case 0x001e:
      return { type: 33, values: [] }
    case 0x01f0:
      objects[short(0)] = false
      return { type: 40, values: [short(0)] }
    case 0x02fa:
      return { type: 38, values: [created(), short(0), short(1), short(2), long(3)] }
    case 0x02fc:
      return { type: 39, values: [created(), short(0), long(1), short(3)] }
    case 0x02fb:
      return { type: 82, values: [created(), short(0), short(1), 0, 0, short(4), ...Array(18).fill(0)] }
    case 0x00f7:
    case 0x01f9:
    case 0x0142:
    case 0x06ff:
      created()
      return undefined
    case 0x061c:
      return { type: 44, values: [short(5), short(4), short(3), short(2)] }
    case 0x0324:
    case 0x0325:
      return { type: kind === 0x0324 ? 3 : 4, values: [...bounds, short(0), ...shorts(1, 1 + 2 * short(0))] }
    case 0x0538: {
      const lengths = shorts(1, 1 + short(0))
      const corners = shorts(1 + lengths.length, count)
      return { type: 8, values: [...bounds, lengths.length, corners.length / 2, ...lengths, ...corners] }
    }
    case 0x0f43:
    case 0x0b41: {
      // Height and width of the picture, its place, then those on the page.
      const from = kind === 0x0f43 ? 3 : 2
      const [h = 0, w = 0, y = 0, x = 0] = shorts(from + 4, from + 8)
      const start = 2 * (from + 8)
      if (record.byteLength < start + 40) return undefined
      const bits = record.getUint16(start + 14, true)
      const colors = record.getUint32(start + 32, true) || (bits <= 8 ? 2 ** bits : 0)
      const info = 40 + 4 * Math.min(colors, 256)
      const rest = new Uint8Array(record.buffer, record.byteOffset + start, record.byteLength - start)
      const place = [...bounds, x, y, 0, 0, 0, 0, 80, info, 80 + info, rest.length - info, 0, long(0), w, h]
      return { type: 81, values: place, rest }
    }
  }
  return undefined
}
