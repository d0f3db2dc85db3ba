/*
 * Runs the real codec on small pictures made in memory, and compares sizes, types and a few pixels
 * instead of whole files, as lossy formats do not repeat exact bytes. Input that cannot be read
 * has to come back as null or as an empty picture, not as an exception.
 */
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { pictures } from './pictures'

// Two pixels, red and half transparent green, as the screen has them.
const bgra = Uint8Array.of(0, 0, 255, 255, 0, 255, 0, 128)
/**
 * Keeps this very array, not a copy. The first test compares with `bgra` after encoding, so it
 * would also notice if swapping the colours changed the original.
 */
const picture = pictures.fromPixels(bgra, { width: 2, height: 1 })

it('keeps its pixels through PNG, and puts JPEG on white', async () => {
  const png = await pictures.decode(await picture.png())
  expect([png.width, png.height, ...png.bgra]).toEqual([2, 1, ...bgra])
  // Cuts out the half transparent green pixel. Only the width is given, so the height follows it:
  // 1 × 1 becomes 16 × 16.
  const large = await picture.crop({ x: 1, y: 0, width: 1, height: 1 }).resize({ width: 16 })
  expect([large.width, large.height]).toEqual([16, 16])
  const jpeg = await pictures.decode(await large.jpeg(95))
  // Alpha 128 on white leaves blue and red at about 127 and green at 255. Divided by 16 and
  // rounded that is 8 and 16, which hides the small losses of JPEG.
  expect([...jpeg.bgra.subarray(0, 4)].map(value => Math.round(value / 16))).toEqual([8, 16, 8, 16])
})

// Each of these needs its loader unblocked in the codec. Writing them here works regardless, as
// only loading is blocked.
it.each(['webp', 'gif', 'jpeg', 'tiff'] as const)('reads %s', async format => {
  const bytes = await sharp({ create: { width: 3, height: 2, channels: 3, background: 'red' } })
    [format]()
    .toBuffer()
  expect(await pictures.decode(bytes)).toMatchObject({ width: 3, height: 2, empty: false })
})

it('turns photos the right way up', async () => {
  const photo = sharp({ create: { width: 3, height: 2, channels: 3, background: 'red' } }).withMetadata({
    orientation: 6,
  })
  // Orientation 6 means a quarter turn, so the sides change places.
  expect(await pictures.decode(await photo.jpeg().toBuffer())).toMatchObject({ width: 2, height: 3 })
})

it('makes a file lighter: clear where it was, the right way up, and only when it has to', async () => {
  const photo = sharp({ create: { width: 30, height: 20, channels: 3, background: 'red' } })
  const turned = await photo.withMetadata({ orientation: 6 }).jpeg().toBuffer()
  const clear = await (await picture.resize({ width: 40, height: 20 })).png()
  // For null, the empty bytes only keep `decode` going; the last line then answers null rather
  // than a size.
  const sizeOf = async (file: Uint8Array, side: number, heavy: number) => {
    const lighter = await pictures.lighten(file, side, heavy)
    const { width, height } = await pictures.decode(lighter?.bytes ?? new Uint8Array())
    return lighter && [lighter.mime, width, height]
  }
  // Stored as 30 × 20 but seen as 20 × 30. The longer side, 30, has to fit into 15, so both are
  // halved.
  expect(await sizeOf(turned, 15, 1e6)).toEqual(['image/jpeg', 10, 15])
  // Neither too large nor too heavy, yet written anew, because its orientation is not 1.
  expect(await sizeOf(turned, 40, 1e6)).toEqual(['image/jpeg', 20, 30])
  expect(await sizeOf(clear, 10, 1e6)).toEqual(['image/png', 10, 5])
  // No side exceeds infinity, so only the weight, over 10 bytes, causes the new file, and the size
  // stays.
  expect(await sizeOf(clear, Number.POSITIVE_INFINITY, 10)).toEqual(['image/png', 40, 20])
  const drawing = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="8"/>')
  expect(await sizeOf(drawing, 40, 1e6)).toEqual(['image/png', 9, 8])
  expect([await sizeOf(clear, 40, 1e6), await sizeOf(Buffer.from('text'), 1, 1)]).toEqual([null, null])
})

it('makes a file in another format as light as it has to be', async () => {
  // Noise compresses badly. A plain red picture could fit the limit below without any shrinking.
  const noise = { type: 'gaussian', mean: 128, sigma: 40 } as const
  const photo = sharp({ create: { width: 600, height: 400, channels: 3, background: 'red', noise } })
  const file = await photo.png().toBuffer()
  for (const format of ['jpeg', 'png', 'webp'] as const) {
    const free = await pictures.encode(file, format)
    expect(free).toMatchObject({ width: 600, height: 400 })
    const light = await pictures.encode(file, format, { most: 20_000 })
    const { width, height } = await sharp(light?.bytes).metadata()
    expect([light?.width, light?.height]).toEqual([width, height])
    // The lower bound catches a search that shrinks much further than the limit asks.
    expect(light?.bytes.length).toSatisfy(size => size > 10_000 && size <= 20_000)
  }
  // Parts are in percent. From 50 % only 300 of the 600 pixels are left, so the width of 90 % is
  // cut to 300; the height is half of 400.
  const half = await pictures.encode(file, 'jpeg', { part: { x: 50, y: 25, width: 90, height: 50 } })
  expect(half).toMatchObject({ width: 300, height: 200 })
  const halves = { create: { width: 20, height: 30, channels: 3, background: 'red' } } as const
  const upright = await sharp(halves).extend({ left: 20, background: 'blue' }).withMetadata({ orientation: 8 }).jpeg()
  const part = { x: 0, y: 0, width: 100, height: 60 } // as it is seen, red is above blue
  // Seen upright it is 30 × 40, and 60 % of the height keeps 20 red rows above 4 blue ones. The
  // clockwise turn puts red on the right: 24 × 30, with 4 blue columns first.
  const turned = await pictures.encode(await upright.toBuffer(), 'png', {
    part,
    turn: 90,
    size: { width: 24, height: 30 },
  })
  const { bgra } = await pictures.decode(turned?.bytes ?? new Uint8Array())
  // Blue and red of the first pixel, then of the last one in the first row: 23 × 4 = 92.
  expect([bgra[0], bgra[2], bgra[92], bgra[94]].map(value => Math.round((value ?? 0) / 255))).toEqual([1, 0, 0, 1])
  const square = { width: 200, height: 200 }
  expect(await pictures.encode(file, 'jpeg', { size: square, most: 20_000 })).toMatchObject(square)
  // With a size given, only the quality may drop, never the pixels, so a limit out of reach gives
  // null.
  expect(await pictures.encode(file, 'jpeg', { size: square, most: 1000 })).toBe(null)
  expect([
    await pictures.encode(file, 'jpeg', { most: 10 }),
    await pictures.encode(Buffer.from('text'), 'png'),
  ]).toEqual([null, null])
})

it('answers an empty picture instead of failing', async () => {
  // The crop starts at 9 in a picture 2 wide. Both its edges are clamped to 2, which leaves no
  // width.
  const none = [
    await pictures.decode(new Uint8Array()),
    await pictures.decode(Buffer.from('no picture')),
    picture.crop({ x: 9, y: 0, width: 1, height: 1 }),
  ]
  for (const empty of none) {
    expect(empty).toMatchObject({ width: 0, height: 0, empty: true })
    expect(await (await empty.resize({ width: 10 })).png()).toHaveLength(0)
  }
})
