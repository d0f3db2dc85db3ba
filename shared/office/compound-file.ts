import { concatBytes, viewOf } from '../basics/bytes'
import { translate } from '../texts/translate'

const signature = 0xe011cfd0
const noSector = 0xfffffffa // this and what is above it ends a chain
const entrySize = 128
const smallSize = 64

export const isCompoundFile = (bytes: Uint8Array) =>
  bytes.length > 512 && viewOf(bytes).getUint32(0, true) === signature

interface Entry {
  name: string
  start: number
  size: number
  /** Places of other entries: two beside it, and the first inside it. */
  left: number
  right: number
  inside: number
}

/**
 * The files in an Office file of before 2007 or a mail of Outlook, by their paths in small letters. In Office files, what
 * lies in folders belongs to embedded documents.
 */
export function openCompoundFile(bytes: Uint8Array): (path: string) => Uint8Array | undefined {
  if (!isCompoundFile(bytes)) throw damaged()
  const view = viewOf(bytes)
  const sectorSize = view.getUint16(30, true) === 12 ? 4096 : 512
  const sectors = Math.ceil(bytes.length / sectorSize) - 1
  const sector = (number: number) => bytes.subarray((number + 1) * sectorSize, (number + 2) * sectorSize)

  const table = nextSectors()
  const entries = entriesIn(joined(view.getUint32(48, true), table, sector, sectors))
  const root = entries[0]
  if (!root) throw damaged()
  const small = joined(root.start, table, sector, sectors)
  const smallTable = numbersIn(joined(view.getUint32(60, true), table, sector, sectors))
  const smallSector = (number: number) => small.subarray(number * smallSize, (number + 1) * smallSize)
  const largeFrom = view.getUint32(56, true)
  const folders = foldersIn(entries, root)

  return path => {
    let entry: Entry | undefined = root
    for (const name of path.split('/')) entry = entry && folders.get(entry)?.get(name)
    if (!entry) return undefined
    const whole =
      entry.size < largeFrom
        ? joined(entry.start, smallTable, smallSector, small.length / smallSize)
        : joined(entry.start, table, sector, sectors)
    return whole.subarray(0, entry.size)
  }

  /** For each sector the one that follows it. The sectors of this table are listed in the header, and then in a chain. */
  function nextSectors(): Uint32Array {
    const places = numbersIn(bytes.subarray(76, 512))
    const list = [...places]
    const perSector = sectorSize / 4
    let next = view.getUint32(68, true)
    for (let read = 0; next < sectors && read < sectors && list.length * perSector < sectors; read++) {
      const more = numbersIn(sector(next))
      list.push(...more.subarray(0, -1))
      next = more.at(-1) ?? noSector
    }
    const needed = list.slice(0, Math.ceil(sectors / perSector)).filter(place => place < sectors)
    return numbersIn(concatBytes(needed.map(sector)))
  }
}

/** The sectors of a chain, one after the other. No chain is longer than there are sectors: one that is goes in a circle. */
function joined(start: number, table: Uint32Array, sector: (number: number) => Uint8Array, most: number): Uint8Array {
  const pieces: Uint8Array[] = []
  for (let next = start; next < noSector; next = table[next] ?? noSector) {
    if (pieces.length > most) throw damaged()
    pieces.push(sector(next))
  }
  return concatBytes(pieces)
}

function numbersIn(bytes: Uint8Array): Uint32Array {
  const view = viewOf(bytes)
  return Uint32Array.from({ length: bytes.length >> 2 }, (_, i) => view.getUint32(4 * i, true))
}

function entriesIn(directory: Uint8Array): Entry[] {
  const view = viewOf(directory)
  return Array.from({ length: Math.floor(directory.length / entrySize) }, (_, i) => {
    const at = i * entrySize
    const number = (offset: number) => view.getUint32(at + offset, true)
    const letters = Math.min(64, view.getUint16(at + 64, true)) - 2
    const name = new TextDecoder('utf-16le').decode(directory.subarray(at, at + Math.max(0, letters)))
    const places = { left: number(68), right: number(72), inside: number(76) }
    return { name: name.toLowerCase(), start: number(116), size: number(120), ...places }
  })
}

/** What lies in each folder, by its name. The entries of a folder are a tree, and no entry lies in two folders. */
function foldersIn(entries: Entry[], root: Entry): Map<Entry, Map<string, Entry>> {
  const folders = new Map([[root, new Map<string, Entry>()]])
  for (const [folder, names] of folders) {
    const places = [folder.inside] // those that are added on the way are looked at too, and so are the folders
    for (const place of places) {
      const entry = entries[place]
      if (!entry || folders.has(entry)) continue
      folders.set(entry, new Map())
      if (!names.has(entry.name)) names.set(entry.name, entry)
      places.push(entry.left, entry.right)
    }
  }
  return folders
}

export const damaged = () => new Error(translate('文件已损坏'))
