import { Packr } from 'msgpackr'
import { expect, test, vi } from 'vitest'
import { createCodec } from './codec'
import { type BytesBeside, Line } from './line'

const codec = createCodec(Packr)
/**
 * 9 << 20 is 9,437,184 bytes, above the 8 MiB that may go over the socket, so these arrays travel
 * beside it.
 */
const large = (fill: number) => new Uint8Array(9 << 20).fill(fill)

/** Two ends in one process. Bytes beside the socket arrive when `deliver` is called. */
function connected() {
  const heard: unknown[] = []
  const arrivals: (() => void)[] = []
  const parcels = new Map<string, Uint8Array>()
  const beside: BytesBeside = {
    give: bytes => {
      const name = String(parcels.size)
      parcels.set(name, bytes as Uint8Array)
      return name
    },
    // Queues the arrival instead of resolving; `deliver` releases the oldest one first.
    take: name => new Promise(resolve => arrivals.push(() => resolve(parcels.get(name) ?? new Uint8Array()))),
  }
  const end = (other: () => Line) =>
    new Line({
      codec,
      beside,
      write: bytes => other().receive(bytes.slice()),
      answer: (_channel, [value]) => value,
      hear: (channel, args) => heard.push([channel, ...args]),
    })
  // `program` doesn't exist yet here. The arrow function puts off reading it until the first
  // write.
  const page: Line = end(() => program)
  const program: Line = end(() => page)
  return { page, program, heard, deliver: () => arrivals.shift()?.() }
}

test.each([
  ['undefined', undefined],
  ['gaps', { a: undefined, b: null, c: [undefined] }],
  ['numbers', [Number.NaN, Number.POSITIVE_INFINITY, 2n ** 80n]],
  ['dates and collections', new Map([[{ a: new Date(5) }, new Set([1])]])],
  ['bytes', { bytes: new Uint8Array([1, 2]), pixels: new Float32Array([1.5]), buffer: new Uint8Array([3]).buffer }],
])('%s arrive as they were sent', async (_name, value) => {
  expect(await connected().page.request('echo', [value])).toEqual(value)
})

test('functions are refused', async () => {
  await expect(connected().page.request('echo', [{ click: () => 1 }])).rejects.toThrow('Functions')
})

test('events wait for the bytes of those before them; a large answer holds nobody up', async () => {
  const { page, program, heard, deliver } = connected()
  const largeAnswer = page.request('echo', [large(1)])
  program.send('first', [large(2)])
  program.send('second', [])
  page.request('echo', ['small']).then(answer => heard.push(answer))
  await new Promise(setImmediate)
  // Even the small request is held up, behind the bytes of the large one sent before it.
  expect(heard).toEqual([])
  deliver() // the request's bytes
  deliver() // the event's
  // All three must come while the bytes of the large answer are still held back.
  await vi.waitFor(() => expect(heard.length).toBe(3))
  expect(heard.map(entry => (Array.isArray(entry) ? entry[0] : entry))).toEqual(['first', 'second', 'small'])
  deliver() // the answer's
  expect(await largeAnswer).toHaveLength(9 << 20)
})

test('requests fail when the other end has gone', async () => {
  const { page } = connected()
  // Nothing is delivered, so this request is still open when the line closes.
  const answer = page.request('echo', [large(1)])
  page.close('The program has gone')
  await expect(answer).rejects.toThrow('The program has gone')
})
