/*
 * Checks that withDrawings sorts pictures by bytes per point, using made-up files with a valid
 * head and zeros as filler. At 500,000 points, a PNG with transparency has to stay below 350,000
 * bytes to be a drawing, and a JPEG below 15,000 to be a soft ground.
 */
import { expect, test } from 'vitest'
import { withDrawings } from './drawings'

/** Heads of pictures of 1000 × 500 points, and as many further bytes as their colours need. */
const dataUrl = (type: string, head: string, bytes: number) =>
  `data:image/${type};base64,${Buffer.concat([Buffer.from(head, 'hex'), Buffer.alloc(bytes)]).toString('base64')}`
const png = (kind: string, bytes: number) =>
  dataUrl('png', `89504e470d0a1a0a0000000d49484452000003e8000001f408${kind}000000`, bytes)
const jpeg = (bytes: number) => dataUrl('jpeg', 'ffd8ffe000040000ffc0001108 01f4 03e8 03'.replaceAll(' ', ''), bytes)

test('drawings without a ground and soft grounds are told from photographs and screenshots by what they weigh', () => {
  const media = {
    lorry: png('06', 60_000),
    face: png('06', 600_000),
    screenshot: png('02', 60_000),
    beam: jpeg(6_000),
    page: jpeg(40_000),
  }
  // Each part is its own target, because withDrawings looks up media by the values of `rels`.
  const rels = Object.fromEntries(Object.keys(media).map(part => [part, part]))
  const { drawings, grounds } = withDrawings({ part: 's', xml: '', layout: 'l', rels }, media)
  expect([drawings, grounds]).toEqual([['lorry'], ['beam']])
})
