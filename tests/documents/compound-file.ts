import { basename, dirname } from 'node:path'

const sector = 512
const [ends, free] = [0xfffffffe, 0xffffffff]

/** An Office file of before 2007 with these parts, each of at least 4096 bytes. Folders are empty parts. */
function compoundFile(parts: Record<string, Uint8Array>): Uint8Array {
  const names = Object.keys(parts)
  const contents = [Buffer.alloc(128 * Math.max(4, names.length + 1)), ...Object.values(parts)]
  const placesIn = (folder: string) => names.flatMap((name, i) => (dirname(name) === folder ? i + 1 : []))
  const counts = contents.map(({ length }) => Math.ceil(length / sector))
  const used = counts.reduce((sum, count) => sum + count)
  const tables = Math.ceil(used / (sector / 4 - 1))
  const starts = counts.map((_, i) => counts.slice(0, i).reduce((sum, count) => sum + count, tables))
  const next = new Uint32Array((tables * sector) / 4).map((_, at) => at + 1)
  for (const [i, count] of counts.entries()) next[(starts[i] ?? 0) + count - 1] = ends
  names.forEach((name, i) => {
    const entry = contents[0]?.subarray(128 * (i + 1)) as Buffer
    entry.write(basename(name), 'utf16le')
    entry.writeUInt16LE(2 * basename(name).length + 2, 64)
    const next = placesIn(dirname(name)).find(place => place > i + 1)
    words(free, next ?? free, placesIn(name)[0] ?? free).copy(entry, 68)
    words(starts[i + 1] ?? 0, parts[name]?.length ?? 0).copy(entry, 116)
  })
  words(free, free, 1).copy(contents[0] as Buffer, 68)
  words(ends).copy(contents[0] as Buffer, 116)
  const head = Buffer.alloc(sector, 0xff)
  words(0xe011cfd0).copy(head)
  head.writeUInt16LE(9, 30)
  words(tables, tables, 0, 4096, ends, 0, ends).copy(head, 44)
  words(...Array(tables).keys()).copy(head, 76)
  const file = Buffer.alloc(sector * (1 + tables + used))
  Buffer.concat([head, Buffer.from(next.buffer)]).copy(file)
  for (const [i, content] of contents.entries()) file.set(content, sector * (1 + (starts[i] ?? 0)))
  return file
}

const words = (...numbers: number[]) => Buffer.from(Uint32Array.from(numbers).buffer)

/** A Word file of one piece. */
export function oldDocument(text: string): Uint8Array {
  const start = 1024
  const main = Buffer.alloc(Math.max(4096, start + text.length))
  main.writeUInt16LE(193, 2)
  main.writeUInt32LE(text.length, 76)
  main.write(text, start, 'latin1')
  const pieces = Buffer.concat([
    Buffer.from([2]),
    words(16, 0, text.length),
    Buffer.alloc(2),
    words(0x40000000 | (2 * start)),
  ])
  return compoundFile({ WordDocument: main, '0Table': Buffer.concat([pieces, Buffer.alloc(4096)]) })
}

/** A PowerPoint file with one slide, which names the same text so many times. */
export function oldShow(text: string, times: number): Uint8Array {
  const record = (kind: number, content: Uint8Array, holdsOthers = false) =>
    Buffer.concat([words(kind * 65_536 + (holdsOthers ? 15 : 0), content.length), content])
  const outline = [record(1011, words(2)), record(3999, words(0)), record(4008, Buffer.from(text))]
  const main = record(1000, record(4080, Buffer.concat(outline), true), true)
  const slide = record(1006, Buffer.concat(Array(times).fill(record(3998, words(0)))), true)
  const list = 8 + main.length + slide.length
  const places = record(6002, words(2 * 2 ** 20 + 1, 8, 8 + main.length))
  const saving = record(4085, words(0, 0, 0, list, 1))
  const user = record(4086, Buffer.concat([words(20, 0, list + places.length), Buffer.alloc(4096)]))
  const show = [Buffer.alloc(8), main, slide, places, saving, Buffer.alloc(4096)]
  return compoundFile({ 'PowerPoint Document': Buffer.concat(show), 'Current User': user })
}

/** What Outlook saves of an appointment or the like. Its own properties (from 8000 on) belong to the set. */
export function outlookItem(kind: string, set: number, facts: Record<string, string | Date | boolean>): Uint8Array {
  const padded = (...parts: Uint8Array[]) => Buffer.concat([...parts, Buffer.alloc(4096)])
  const own = Object.keys(facts).filter(property => property >= '8')
  const all = [['001a', kind] as const, ...Object.entries(facts)].map(([property, value]) => {
    const number = own.includes(property) ? 0x8000 + own.indexOf(property) : Number.parseInt(property, 16)
    return { number, value }
  })
  const list = all.map(({ number, value }) => {
    const entry = words(number * 65_536 + (value === true ? 0x0b : value instanceof Date ? 0x40 : 0x1f), 0, 1, 0)
    if (value instanceof Date) entry.writeBigUInt64LE(BigInt(value.getTime() + 11_644_473_600_000) * 10_000n, 8)
    return entry
  })
  const texts = all.flatMap(({ number, value }) => {
    const name = `__substg1.0_${number.toString(16).padStart(4, '0')}001F`
    return typeof value === 'string' ? [[name, padded(Buffer.from(value, 'utf16le'))]] : []
  })
  const names = '__nameid_version1.0'
  return compoundFile({
    [names]: Buffer.alloc(0),
    [`${names}/__substg1.0_00020102`]: padded(words(set, 0, 0xc0, 0x46000000)),
    [`${names}/__substg1.0_00030102`]: padded(
      ...own.map((property, i) => words(Number.parseInt(property, 16), 6 + i * 65_536)),
    ),
    '__properties_version1.0': padded(Buffer.alloc(32), ...list),
    ...Object.fromEntries(texts),
  })
}
