import { expect, test } from 'vitest'
import { metafileToSvg } from './metafile'

function record(type: number, ...values: number[]): Buffer {
  const bytes = Buffer.alloc(8 + 4 * values.length)
  for (const [i, value] of [type, bytes.length, ...values].entries()) bytes.writeInt32LE(value, 4 * i)
  return bytes
}

/** 100 × 50 device units, of which there are 10 to a millimetre. */
const header = record(1, 0, 0, 99, 49, 0, 0, 1000, 500, 0x464d4520, ...Array(7).fill(0), 1000, 1000, 100, 100)
const [select, fillPath] = [37, 62]
const bounds = [0, 0, 0, 0]

const logo = [
  header,
  ...[record(17, 8), record(9, 1000, 500), record(11, 100, 50)], // ten units of the file to one of the device
  ...[record(39, 1, 0, 0x0000ff, 0), record(select, 1), record(select, 0x80000008 | 0)], // a red brush, no pen
  record(3, ...bounds, 3, 0, 0, 1000, 0, 500, 500),
  ...[record(33), record(select, 0x80000004 | 0), record(59), record(27, 100, 100), record(54, 200, 100)],
  ...[record(5, ...bounds, 3, 200, 150, 150, 200, 100, 200), record(61), record(60), record(fillPath, ...bounds)],
  ...[record(34, -1), record(43, 0, 400, 100, 500)],
]

test('a metafile becomes an SVG in its colours and its size', () => {
  const svg = metafileToSvg(Buffer.concat([...logo, record(14)]))
  expect(svg).toContain('viewBox="0 0 100 50"')
  expect(svg?.match(/scale.0.1,0.1. /g)).toHaveLength(3)
  expect(svg?.match(/(?<= d=")[^"]*" fill="[^"]*/g)).toEqual([
    'M0 0L1000 0 500 500Z" fill="#FF0000',
    'M100 100L200 100C200 150 150 200 100 200Z" fill="#000000',
    'M0 400H100V500H0Z" fill="#FF0000',
  ])
})

test('one of the older kind does too', () => {
  const shorts = (...values: number[]) => Buffer.from(new Uint16Array(values).buffer)
  const old = (kind: number, ...values: number[]) => shorts(3 + values.length, 0, kind, ...values)
  const head = [1, 9, 0x300, 0, 0, 0, 0, 0, 0]
  const drawn = [
    ...[old(0x02fa, 5, 0, 0, 0, 0), old(0x02fc, 0, 0x00ff, 0, 0), old(0x012d, 0), old(0x012d, 1)], // no pen, a red brush
    old(0x0324, 3, 0, 0, 1000, 0, 500, 500),
  ]
  // Some have no size before them, but say how far their coordinates reach.
  const sized = [shorts(0xcdd7, 0x9ac6, 0, 0, 0, 1000, 500, 1440, 0, 0, 0, ...head), ...drawn]
  const plain = [shorts(...head), old(0x020b, 0, 0), old(0x020c, 500, 1000), ...drawn]
  for (const file of [sized, plain])
    expect(metafileToSvg(Buffer.concat(file))).toMatch(
      /viewBox="0 0 1000 500".* d="M0 0L1000 0 500 500Z" fill="#FF0000"/,
    )
})

test('what is broken off shows as far as it goes, and what is no metafile, or draws nothing, is none', () => {
  const whole = Buffer.concat(logo)
  expect(metafileToSvg(whole.subarray(0, whole.length - 60))).toContain('#FF0000')
  const lying = record(3, ...bounds, 2 ** 31 - 1, 0, 0, 10, 10)
  expect(metafileToSvg(Buffer.concat([...logo, lying]))).toContain('#000000')
  for (const nothing of [Buffer.from('GIF89a'), header, Buffer.concat([header, record(14)])])
    expect(metafileToSvg(nothing)).toBeUndefined()
})
