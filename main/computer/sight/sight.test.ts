/*
 * Checks the geometry and the mask on plain numbers first, then whole looks at a simulated desk.
 * The desk tests replace `screen.capture` to observe or change things at the moment a picture is
 * taken; each starts its own desk, so nothing carries over.
 */
import { expect, test } from 'vitest'
import { picture } from '../../../desktop/fake'
import { look, startDesk, windowOf } from '../computer.fixture'
import { screenshotSize, toPhysicalPoint, toShotPoint } from './geometry'
import { hiddenAreas, type MaskEntry, paintOver } from './mask'

const rect = (x: number, y: number, width: number, height: number) => ({ x, y, width, height })

test.each([
  [1280, 720, 1, '1280×720'],
  [1280, 720, 2, '1280×720'],
  [1600, 1000, 1, '1366×854'],
  [1080, 1920, 1.25, '768×1366'],
])('on %i×%i at scale %d, every pixel of the %s picture leads into itself', (width, height, scale, written) => {
  const bounds = rect(0, 0, width, height)
  const display = { id: '1', bounds, workArea: bounds, scale }
  // The origin is off zero, and negative in x, so that a forgotten offset shows. At scale 2, pixel
  // 3 goes to -500 + ceil(3.5 × 2 - 0.5) = -493, and back to floor(7 / 2) = 3.
  const shot = { display, phys: rect(-500, 40, width * scale, height * scale), size: screenshotSize(display) }
  expect(`${shot.size.width}×${shot.size.height}`).toBe(written)
  // A diagonal that starts again at the top when it reaches the bottom: every column is tried
  // without trying every pixel.
  const points = Array.from({ length: shot.size.width }, (_, x) => ({ x, y: x % shot.size.height }))
  expect(points.map(point => toShotPoint(shot, toPhysicalPoint(shot, point)))).toEqual(points)
})

test('windows are painted in their order: what lies on top decides, but not in its holes', () => {
  // Bottom-most first. In row 0 the first entry hides columns 0 to 6, then the two pieces of "Two
  // eyes" clear 0 and 4, which gives ".###.##.". The last entry ends left of the display, so it
  // must change nothing although it is on top.
  const entries: MaskEntry[] = [
    { rect: rect(90, -5, 17, 7), show: false, name: 'Reaches in from outside' },
    { rect: rect(102, 1, 4, 2), show: true, name: 'Allowed' },
    { rect: rect(105, 2, 9, 9), show: false, name: 'Above that' },
    { rect: rect(100, 0, 8, 1), shape: [rect(100, 0, 1, 1), rect(104, 0, 1, 1)], show: true, name: 'Two eyes' },
    { rect: rect(0, 0, 50, 50), show: false, name: 'On another display' },
  ]
  const screen = picture({ width: 8, height: 4 })
  paintOver(screen, rect(100, 0, 8, 4), entries)
  // Pixels are four bytes with blue first; 60 is the blue of the mask's grey.
  const blues = screen.bgra.filter((_, i) => i % 4 === 0)
  const drawn = [...blues].map(blue => (blue === 60 ? '#' : '.')).join('')
  expect(drawn.match(/.{8}/g)).toEqual(['.###.##.', '##....#.', '.....###', '.....###'])
})

test('the model is told of each hidden app once, unless it is tiny or lies within an allowed window', () => {
  const entries: MaskEntry[] = [
    { rect: rect(0, 0, 2000, 1000), show: 'backdrop', name: 'Desktop' },
    { rect: rect(-50, 0, 151, 100), show: false, name: 'Bank' },
    { rect: rect(300, 300, 100, 100), show: false, name: 'Bank' },
    { rect: rect(600, 0, 40, 40), show: false, name: 'Tiny' },
    { rect: rect(1100, 100, 200, 200), show: false, name: 'Covered' },
    { rect: rect(1000, 0, 500, 500), show: true, name: 'Notes' },
  ]
  // The picture is half the screen's size. Bank's parts become 51×50 at (0, 0) and 50×50 at (150,
  // 150), joined to 200×200. Tiny comes to exactly 400 pixels, which is not above the limit. Were
  // the backdrop counted as an allowed window, it would cover Bank and silence it.
  const told = hiddenAreas(entries, rect(0, 0, 2000, 1000), { width: 1000, height: 500 })
  expect(told).toEqual([{ name: 'Bank', rect: rect(0, 0, 200, 200) }])
})

test('what tells the user of the work is in no picture, and is back at once', async () => {
  const desk = await startDesk([windowOf('Notes')], { Notes: 'view' })
  const { screen } = desk.platform
  const { capture } = screen
  const seen: unknown[] = []
  screen.capture = () => {
    seen.push(desk.overlay()?.seen)
    return capture()
  }
  await desk.run(look)
  expect([seen, desk.overlay()?.seen]).toEqual([[false], true])
})

test('a picture during which a window came or moved is taken again, or not at all', async () => {
  const wins = [windowOf('Notes')]
  const desk = await startDesk(wins, { Notes: 'view' })
  const { screen } = desk.platform
  const { capture } = screen
  const meanwhile = (change: () => unknown) => (screen.capture = () => capture().finally(change))
  // `??=` adds the window once: the first try sees a change, the second finds the lists equal.
  meanwhile(() => (wins[1] ??= windowOf('Bank', 400)))
  expect(await desk.run(look)).toEqual([expect.stringContaining('Bank [400, 0, 600, 200]')])
  // `push` adds another window at every capture, so no try finds the screen still and the look
  // ends in the error.
  meanwhile(() => wins.push(windowOf('Bank', 400)))
  expect(await desk.run(look)).toEqual([expect.stringContaining('截不到屏幕')])
})

// The see-through window lies in front. It is left out of the mask's list, as its entry would
// clear the grey from Bank's pixels.
test('a hidden app stays hidden below a see-through window', async () => {
  const desk = await startDesk([windowOf('Notes', 0, { glass: true }), windowOf('Bank')], { Notes: 'view' })
  expect(await desk.run(look)).toEqual([expect.stringContaining('Painted over (not allowed): Bank [0, 0, 200, 200]')])
})
