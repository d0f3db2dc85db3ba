/*
 * Turns generated pictures into deck pictures, light templates, sheets and photographs in a real
 * slides window, and reads the results back with sharp to compare format and size. The tests share
 * one window started before them, so what one job leaves in the page is there for the next. The
 * last test starts its own window, because it patches the canvas of that page.
 */
import sharp, { type Sharp } from 'sharp'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { DeckSpec } from '../../../shared/slides/deck'
import type { TemplateParts } from '../../../shared/slides/template'
import { convertPicture, lightParts } from './pictures'
import { type RunningSlidesWindow, startSlidesWindow } from './window.fixture'

let slides: RunningSlidesWindow
beforeAll(async () => {
  slides = await startSlidesWindow()
})
afterAll(() => slides.stop())

const plain = (width: number, height: number) => sharp({ create: { width, height, channels: 3, background: 'teal' } })
const svg = async () => Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" width="100" height="50"/>')

// The longer side is held to 3200: 6400x100 is halved to 3200x50, and 4000x30 is scaled by 0.8 to
// 3200x24. Orientation 6 means a quarter turn, so the stored 40x30 must come out as 30x40 pixels.
test.each<[string, string, () => Promise<Buffer>, string]>([
  ['a JPEG that fits', 'image/png', () => plain(3000, 20).jpeg().toBuffer(), 'jpeg as it is'],
  ['a huge PNG', 'image/png', () => plain(6400, 100).png().toBuffer(), 'png 3200x50'],
  [
    'a photo taken upright',
    'image/jpeg',
    () => plain(40, 30).withMetadata({ orientation: 6 }).jpeg().toBuffer(),
    'jpeg 30x40',
  ],
  ['a WebP under a wrong name', 'image/jpeg', () => plain(4000, 30).webp().toBuffer(), 'png 3200x24'],
  ['a small SVG', 'image/svg+xml', svg, 'png 2400x1200'],
])('%s goes into a deck in a form that PowerPoint shows', async (_, mime, make, expected) => {
  const bytes = await make()
  const { data, ext } = await convertPicture(slides.window, bytes, mime)
  const { format, width, height } = await sharp(data).metadata()
  // Comparing the buffers by identity proves that nothing was encoded again; equal dimensions
  // alone would not.
  expect([ext, `${format} ${data === bytes ? 'as it is' : `${width}x${height}`}`]).toEqual([format, expected])
})

test("a template's heavy pictures go to the window small, and stay transparent if they were", async () => {
  // The logo's URL is far below the limit for heavy pictures, so it is handed back without being
  // decoded and need not hold a real picture.
  const urls = { logo: 'data:image/png;base64,AAAA', photo: '', veil: '' }
  // A flat colour would compress to almost nothing and be skipped as light. Uncompressed, 3200 x
  // 200 x 3 bytes make 1,920,000, or about 2.56 million characters in base64, well over the limit
  // of 1,000,000.
  const heavy = async (picture: Sharp) => (await picture.png({ compressionLevel: 0 }).toBuffer()).toString('base64')
  urls.photo = `data:image/png;base64,${await heavy(plain(3200, 200))}`
  urls.veil = `data:image/png;base64,${await heavy(plain(3200, 200).ensureAlpha(0.5))}`
  const { media } = await lightParts(slides.window, { media: urls } as unknown as TemplateParts)
  const { logo, photo = '', veil = '' } = media
  const facts = (url: string) => sharp(Buffer.from(url.replace(/^.*?,/, ''), 'base64')).metadata()
  expect([logo, await facts(photo), await facts(veil)]).toMatchObject([
    urls.logo,
    { format: 'jpeg', width: 1600 },
    { hasAlpha: true, width: 1600 },
  ])
})

test('a job that fails leaves the window fit for the next', async () => {
  const { window } = slides
  // No earlier test lays out a deck in the shared window, so there is nothing to show yet.
  await expect(window.queueSlidesJob('show', { index: 0 })).rejects.toThrow('no deck laid out')
  await expect(convertPicture(window, Buffer.from('no picture'), 'image/png')).rejects.toThrow('cannot be decoded')
  const slide = await plain(160, 90).jpeg().toBuffer()
  const sheet = await window.queueSlidesJob('sheet', { images: [slide, slide, slide], labels: [], columns: 2 })
  expect(await sharp(sheet).metadata()).toMatchObject({ format: 'jpeg', width: 356, height: 260 })
})

test('a page that is narrower than the last one is photographed with as many pixels as were asked for', async () => {
  const deck = {
    title: 'Owls',
    theme: 'clarity',
    slides: [{ layout: 'bullets', title: 'Owls', bullets: ['They hunt'] }],
  }
  const widths = await slides.window.use(async page => {
    const widthAt = async (w: number) => {
      await page.send('layout', { deck: deck as DeckSpec })
      // The new size comes after the layout and before the slide is shown, and the photograph sets
      // it once more.
      page.resize({ w, h: 540 })
      await page.send('show', { index: 0 })
      const shot = await page.photograph({ area: { x: 0, y: 0, w, h: 540 }, scale: 2, jpeg: 80 })
      return (await sharp(shot).metadata()).width
    }
    // The wide page has to come first: the second call then shrinks a page that was already
    // photographed. At scale 2, 960 and 720 give 1920 and 1440 pixels.
    return [await widthAt(960), await widthAt(720)]
  })
  expect(widths).toEqual([1920, 1440])
})

test('the heights of letters are measured alike before and after a picture in SVG was read', async () => {
  const other = await startSlidesWindow()
  // The spy must be in place before the window is first used, since it catches the page as that
  // page is opened.
  const open = vi.spyOn(other.platform.hidden, 'open')
  await other.window.use(async () => {})
  const page = await open.mock.results[0]?.value
  // Keeps the very context with which the page measures an H, so that the test can measure with it
  // later. The braces keep the constant out of the page's global scope.
  await page.run(`{
    const { measureText } = CanvasRenderingContext2D.prototype
    CanvasRenderingContext2D.prototype.measureText = function (text) {
      const found = measureText.call(this, text)
      if (text === 'H') globalThis.pen = this
      return found
    }
  }`)
  const slides = [{ layout: 'bullets', title: 'Owls', bullets: ['They hunt'] }]
  // Laying out a deck makes the page measure letters, which sets the pen that the next steps need.
  await other.window.queueSlidesJob('layout', { deck: { title: 'Owls', theme: 'clarity', slides } as DeckSpec })
  // The browser measures a typeface once for each size.
  const ascentAt = (size: number) =>
    page.run(`pen.font = '${size}px Arial'; pen.measureText('H').fontBoundingBoxAscent`)
  const before = await ascentAt(96)
  await page.run(`(async () => {
    const picture = new Image()
    picture.src = 'data:image/svg+xml,' + encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')
    await picture.decode()
  })()`)
  // A size that differs by a hair forces a fresh measurement instead of the remembered one.
  const after = await ascentAt(96.01)
  await other.stop()
  // The first entry must be a number, or two missing values would pass as equal.
  expect([before, after]).toEqual([expect.any(Number), before])
})
