/*
 * Prepares media with ffmpeg, then lets a browser page race our readers, writers and GIF encoder
 * against mediabunny and gifenc. The races run inside the page, in the bundled script, and only
 * their numbers come back here to be turned into rows. The order matters: the files must be made
 * and the route set before the page opens, and the script added before `layer` is used.
 */
import { chromium } from 'playwright-core'
import { findBrowser } from '../desktop/browser/find-browser.mjs'
import { makeMedia } from '../tests/media/ffmpeg'
import { median, ms, row, times } from './measure'
import type * as Races from './pages/media-files'
import script from './pages/media-files?bundle'

/**
 * Only a type for the compiler: the bundled script puts the real object into the page, so it can
 * be used inside `evaluate` and nowhere else here.
 */
declare const layer: typeof Races

const megabytes = (bytes: number) => `${(bytes / 1e6).toFixed(2)} MB`

/** Five minutes of video read and written, and 45 frames made into a GIF. */
export async function main(): Promise<void> {
  // 300 seconds at 30 frames a second are the 9,000 frames of the rows below.
  const clip = '-f lavfi -i testsrc2=s=320x180:r=30:d=300 -g 60 -b:v 800k'
  const files: Record<string, Buffer> = {
    '/clip.mp4': await makeMedia('clip.mp4', `${clip} -c:v libx264 -preset veryfast`),
    '/clip.webm': await makeMedia('clip.webm', `${clip} -c:v libvpx-vp9 -deadline realtime -cpu-used 8`),
    '/frames.rgba': await makeMedia('frames', '-f lavfi -i mandelbrot=s=640x360:r=15 -t 3 -pix_fmt rgba -f rawvideo'),
  }
  const browser = await chromium.launch({ executablePath: findBrowser() ?? undefined })
  try {
    const page = await browser.newPage()
    // Answers requests from memory by their path, so no server has to listen. The path `/` is not
    // among the files and gets an empty body, which is enough for a page to run the script in.
    await page.route('**/*', route => route.fulfill({ body: files[new URL(route.request().url()).pathname] ?? '' }))
    await page.goto('http://localhost/')
    await page.addScriptTag({ content: script })
    for (const container of ['mp4', 'webm'] as const) {
      const rounds: Record<string, Races.Outcome>[] = []
      for (let round = 0; round < 5; round++)
        rounds.push(await page.evaluate(kind => layer.raceContainers(kind), container))
      // `name` is put together from who and what, as in `our` + `Reading`, and must match a key of
      // what `raceContainers` returns. A wrong key would count as 0 ms without an error.
      const time = (name: string) => median(rounds.map(round => round[name]?.ms ?? 0))
      const beside = (work: string) => `${times(time(`our${work}`), time(`their${work}`))} mediabunny`
      // The sizes come from the first round alone, while the times are medians of all five.
      const { ourWriting, theirWriting } = rounds[0] ?? {}
      const [size, theirSize] = [ourWriting?.bytes ?? 0, theirWriting?.bytes ?? 0]
      row(`${container}: 9,000 frames read`, ms(time('ourReading')), beside('Reading'), '1 times')
      row(`${container}: 9,000 frames written`, ms(time('ourWriting')), beside('Writing'), '1 times')
      row(`${container}: the file`, megabytes(size), `${times(size, theirSize)} mediabunny`)
    }
    const { ours, theirs } = await page.evaluate(() => layer.raceGif(640, 360))
    const beside = (what: keyof Races.GifOutcome) => `${times(ours[what], theirs[what])} gifenc (no dithering)`
    row('gif: 45 frames of 640×360', ms(ours.ms), beside('ms'), '1 times')
    row('gif: the file', megabytes(ours.bytes), beside('bytes'))
    row('gif: error of a pixel, of 255', ours.error.toFixed(2), beside('error'))
    row('gif: error of 4×4 pixels, of 255', ours.blockError.toFixed(2), beside('blockError'))
  } finally {
    await browser.close()
  }
}
