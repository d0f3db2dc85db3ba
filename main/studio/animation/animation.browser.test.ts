/*
 * Runs whole recordings in a real studio and reads the frames of the resulting files back, as
 * colours or as numbers. Most pages here turn time into something visible, so a frame shows at
 * which moment of the page's clock it was taken. The tests share one studio, but each opens its
 * own turns, so ids such as v1 and i1 start afresh. The rest covers transparency, page errors,
 * network access, stopping, and pages that take turns at the frames.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { frameNumbers, framesOf, makeMedia, numberedFrames, probe } from '../../../tests/media/ffmpeg'
import { colourName, type RunningStudio, startStudio, turnOn } from '../studio.fixture'
import { OnlyOnePage, framesOf as turnsOf } from './animation-page'

/**
 * Started once for the whole file and stopped at its end, so a page that a test leaves hanging
 * would hold up the tests after it.
 */
let studio: RunningStudio

beforeAll(async () => {
  studio = await startStudio()
})
afterAll(() => studio.stop())

/**
 * Half a second is 15 frames at the default 30 fps, and 13 at 25 fps, because 12.5 is rounded up.
 */
const small = { width: 128, height: 72, duration: 0.5 }

/** A page that shows a number as the frames of our test clips do. */
const showing = (
  script: string,
) => `<body style="display:flex;height:100vh">${'<i style="flex:1"></i>'.repeat(8)}<script>
  const show = n => document.querySelectorAll('i').forEach((i, bit) => { i.style.background = n >> bit & 1 ? '#fff' : '#000' })
  ${script}</script></body>`

/** As on a busy machine, much time passes between the first times that the page is drawn. */
const slowly = `
  const { port1, port2 } = new MessageChannel()
  let steps = 5
  port1.onmessage = () => {
    for (const end = new Event('').timeStamp + 200; new Event('').timeStamp < end; );
    if (--steps) port2.postMessage(0)
  }
  port2.postMessage(0)`

// At 25 fps a frame lasts 40 ms, and each script is built to show the frame's number. The 10 ms
// timer has fired 4 times by then, and 4 >> 2 is 1; eight waits of 5 ms make 40; sixty ticks a
// second are 2.4 per frame. A timer that sets itself again runs at once for the first few rounds
// and then every 4 ms, hence the 5 taken off and the division by 10. Date and performance.now()
// each give the time once, so their sum is divided by 80.
test.each([
  [
    'animation frames',
    'const tick = t => { show(Math.round(t / 40)); requestAnimationFrame(tick) }; requestAnimationFrame(tick)',
  ],
  [
    'timers',
    'let n = 0; setInterval(() => show(++n >> 2), 10); clearTimeout(setTimeout(() => document.body.remove(), 100))',
  ],
  [
    'waits between the steps of a script',
    `const sleep = ms => new Promise(resolve => setTimeout(resolve, ms))
    const step = async n => { for (let i = 0; i < 8; i++) await sleep(5); show(n) }
    const play = async () => { for (let n = 1; ; n++) await step(n) }
    show(0); play()`,
  ],
  [
    'scripts that count sixty frames a second',
    'let n = 0; const tick = () => { show(Math.round(n++ / 2.4)); requestAnimationFrame(tick) }; requestAnimationFrame(tick)',
  ],
  [
    'timers that set themselves again at once',
    'let n = 0; const tick = () => { show(Math.floor(Math.max(0, n++ - 5) / 10)); setTimeout(tick) }; tick()',
  ],
  [
    'the date',
    'const start = Date.now(); setInterval(() => show(Math.round((new Date() - start + performance.now()) / 80)), 40)',
  ],
])('%s follow the clock of the recording', async (_what, script) => {
  const { bytes } = await turnOn(studio).call('render_animation', { ...small, fps: 25, html: showing(script) })
  // The numbers 0 to 12 in order mean that no frame was skipped, repeated or taken late.
  expect(await frameNumbers(bytes)).toEqual([...Array(13).keys()])
})

test('a page that scrolls is seen to', async () => {
  const html = `<p style="margin:0;height:72px;background:blue"></p><p style="margin:0;height:72px;background:red"></p>
    <script>setTimeout(() => scrollTo(0, 72), 200)</script>`
  const { at } = await framesOf((await turnOn(studio).call('render_animation', { ...small, html })).bytes)
  // Frame 14 is at 467 ms, well after the scroll at 200 ms, so the second paragraph fills the
  // view.
  expect([at(0), at(14)].map(colourName)).toEqual(['blue', 'red'])
})

test('a video in the page plays to the frame', async () => {
  const turn = turnOn(studio)
  const { ref } = await turn.send('a.mp4', makeMedia('a.mp4', `${numberedFrames(1, 25)} -c:v libx264`))
  const { bytes } = await turn.call('render_animation', {
    ...small,
    fps: 25,
    html: `<video src="${ref}" autoplay muted></video>`,
  })
  // The clip's own frame numbers must come out one by one, so the video has to be moved along with
  // the page's clock and not left to play in real time.
  expect(await frameNumbers(bytes)).toEqual([...Array(13).keys()])
})

test("the conversation's pictures are in it by their ids, and what did not load is told", async () => {
  const turn = turnOn(studio)
  await turn.send('logo.png', makeMedia('a.png', '-f lavfi -i color=green:s=64x72 -frames:v 1'))
  const html = `<body style="display: flex"><img src="i1"><p style="margin: 0; width: 50vw; background: url('i1')"></p>
    <img src="i7" width="0"><link rel="stylesheet" href="data:text/plain,x"></body>`
  const { bytes, text, meta } = await turn.call('render_animation', { ...small, html })
  const { at } = await framesOf(bytes)
  // The picture is 64 pixels wide, half of the frame, and the paragraph fills the other half with
  // the same id as a CSS background. One sample in each half shows that both ways of naming a
  // picture work.
  expect([0.25, 0.75].map(x => colourName(at(9, x)))).toEqual(['green', 'green'])
  // No i7 was sent, so the id stays as it is and the page fails to load it.
  expect(text).toContain('<img> did not load: i7')
  expect(meta.note).toBeTruthy()
})

test('every animation plays from its own start, also one that is shorter than the loading of the page', async () => {
  const turn = turnOn(studio, { look: true })
  const { ref } = await turn.send('a.png', makeMedia('a.png', '-f lavfi -i color=green:s=32x72 -frames:v 1'))
  const html = `<style>
      body { display: flex; height: 100vh } body > * { width: 25vw }
      .on { animation: blink 90ms } @keyframes blink { from, to { background: red } }
    </style>
    <div class="on"></div><div id="late"></div><div id="chained"></div><img src="${ref}">
    <script>
      setTimeout(() => { late.className = 'on' }, 200)
      const paint = (background, ms) => chained.animate([{ background }, { background }], ms).finished
      paint('red', 90).then(() => paint('blue', 90))
      ${slowly}
    </script>`
  const { bytes, text, look } = await turn.call('render_animation', { ...small, html, name: 'Intro' })
  expect(text).toBe('Done: v1 — MP4 (H.264), 128×72, 30 fps, 0:01 (0.5 s). It is shown to the user.')
  expect(look).toHaveLength(5)
  const { at, count } = await framesOf(bytes)
  // Writes one column of the picture as a string with a letter for each frame, so that a whole
  // timeline can be compared at once. Black becomes a dot, as it would share its first letter with
  // blue.
  const column = (x: number) =>
    Array.from({ length: count }, (_, frame) => colourName(at(frame, x)).replace('black', '.')[0]).join('')
  // Frames are 33.3 ms apart, so 90 ms cover the three at 0, 33 and 67 ms. The late one starts at
  // 200 ms, which is frame 6. The chained one turns blue at 90 ms and holds it for frames 3 to 5.
  // The picture is there from the first frame to the last.
  expect([0.12, 0.37, 0.62, 0.87].map(column)).toEqual([
    'rrr............',
    '......rrr......',
    'rrrbbb.........',
    'g'.repeat(15),
  ])
})

test('an animation has the pace and the direction that its page gives it, and waits while it is paused', async () => {
  const html = `<style>
      body { display: flex; height: 100vh } i, b, u { width: 20vw } i { animation: turn 160ms steps(2, jump-none) }
      @keyframes turn { from { background: red } to { background: blue } }
    </style>
    <i></i><i></i><i style="animation-play-state: paused"></i><b></b><u></u>
    <script>
      document.title = Date()
      const [fast, back] = document.getAnimations()
      fast.playbackRate = 2
      back.reverse()
      const there = document.querySelector('b').animate({ background: ['red', 'blue'] }, { duration: 160, easing: 'steps(2, jump-none)' })
      there.finished.then(() => there.reverse())
      setTimeout(() => there.reverse(), 390)
      setTimeout(() => { document.querySelector('[style]').style = '' }, 200)
      const rests = document.querySelector('u').animate({ background: ['red', 'blue'] }, { duration: 160, easing: 'steps(2, jump-none)' })
      setTimeout(() => rests.pause(), 40)
      setTimeout(() => rests.play(), 240)
      ${slowly}
    </script>`
  const { bytes } = await turnOn(studio).call('render_animation', { ...small, html })
  const { at, count } = await framesOf(bytes)
  // The third letter tells the three colours apart, where the first would not: blue and black both
  // begin with b.
  const column = (x: number) => Array.from({ length: count }, (_, frame) => colourName(at(frame, x))[2]).join('')
  // Third letters: red, blue, black.
  expect([0.1, 0.3, 0.5, 0.7, 0.9].map(column)).toEqual([
    'dduaaaaaaaaaaaa',
    'uuuddaaaaaaaaaa',
    'ddddddddduuaaaa',
    'ddduuuuuddaaddd',
    'ddddddddduuaaaa',
  ])
})

test('an animation that begins while the studio is busy with a frame is recorded whole', async () => {
  const html = `<style>
      .on { animation: turn 160ms steps(2, jump-none) } @keyframes turn { from { background: red } to { background: blue } }
    </style>
    <body><script>
      const begin = () => { document.body.className = 'on' }
      // A worker has the real time.
      setTimeout(() => { new Worker('data:text/javascript,setTimeout(postMessage, 100, 0)').onmessage = begin }, 100)
    </script></body>`
  const { bytes } = await turnOn(studio).call('render_animation', { ...small, html }, ({ progress }) => {
    // Nobody wakes this wait, so it blocks the thread for its full second after the fourth frame.
    // Meanwhile the worker's real 100 ms run out and the animation begins between two frames.
    if (progress?.done === 4) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1000)
  })
  const { at, count } = await framesOf(bytes)
  const colours = Array.from({ length: count }, (_, frame) => colourName(at(frame)))
  // Real time decides in which frame the animation begins, so the pattern leaves the number of
  // black frames open. Its red half of 80 ms covers two or three frames, depending on where it
  // falls between them.
  expect(colours.join(' ')).toMatch(/^(black )+(red ){2,3}(blue ){2}black/)
})

/** The frames that three pages make of it by turns. */
async function threePages(html: string): Promise<Uint8Array[]> {
  // Asks the page source directly, not through the tool. The number of pages is then fixed at
  // three, whatever the machine has, and OnlyOnePage reaches the test where renderAnimation would
  // catch it and record again. The 45 frames give each page several turns; the count is what is
  // passed for that, not the half second in `small`.
  const playing = { count: 45, signal: new AbortController().signal, onError: console.error }
  const frames: Uint8Array[] = []
  const animation = { ...small, html, fps: 30, transparent: false }
  for await (const frame of turnsOf(studio, animation, playing, 3)) frames.push(frame)
  return frames
}

test('pages that take turns agree on what comes by chance', async () => {
  const script = 'let n = 0; const tick = () => { show(n += 4 * Math.random()); requestAnimationFrame(tick) }; tick()'
  const frames = await threePages(showing(script))
  const numbers = await Promise.all(
    frames.map(async frame => {
      // Shrinks the frame to one pixel for each of the eight stripes. A light stripe counts as its
      // power of two, the leftmost as 1: stripes 0 and 2 alight give 1 + 4 = 5.
      const stripes = await sharp(frame).greyscale().resize(8, 1, { fit: 'fill' }).raw().toBuffer()
      return stripes.reduce((number, light, bit) => number + (light > 128 ? 2 ** bit : 0), 0)
    }),
  )
  // The sum can only grow on a single page. If the pages drew different random numbers, their sums
  // would drift apart and some frame would show less than the one before it.
  expect(numbers).toEqual([...numbers].sort((a, b) => a - b))
  // Keeps the test from passing on frames that all show zero. In 1.5 seconds some 90 ticks add 2
  // on average, so about 180 is expected.
  expect(numbers.at(-1)).toBeGreaterThan(100)
})

test('what has its data from elsewhere is left to one page', async () => {
  // The fetch comes 100 ms into the page's time, so the refusal has to work in the middle of a
  // recording and not just at its start.
  await expect(threePages('<script>setTimeout(() => fetch("data:,"), 100)</script>')).rejects.toThrow(OnlyOnePage)
})

test('a transparent animation keeps its transparency, and is previewed over a checkerboard', async () => {
  const turn = turnOn(studio)
  const html = '<div style="width:50vw;height:100vh;background:rgba(255,0,0,0.5)"></div>'
  const { bytes, meta } = await turn.call('render_animation', { ...small, html, transparent: true })
  expect(meta).toMatchObject({ name: '动画.mov', bytes: bytes.length, transparent: true })
  const [{ at, count }, { format }, preview] = await Promise.all([
    framesOf(bytes),
    probe(bytes),
    framesOf(turn.bytesOf(meta.src)),
  ])
  // Half of 255 is rounded to 128 for the red side, whose colour stays a full 255 and is not
  // darkened by its transparency. On the empty side the alpha is 0.
  expect([count, format.duration, at(14, 0.2), at(14, 0.8)[3]]).toEqual([15, '0.500000', [255, 0, 0, 128], 0])
  // Two points on the empty side fall on neighbouring squares of the checkerboard, so they must
  // differ slightly in brightness.
  expect([0.53, 0.6].map(x => Math.round((preview.at(0, x, 0.05)[0] ?? 0) / 25))).toEqual([9, 10])
  expect((await turn.call('edit_video', { src: 'v1' })).text).toMatch('v1 is a transparent animation')
})

test("the page's errors are told, and it goes nowhere else", async () => {
  const html = `<body style="background:blue"><script>
    let n = 0; setInterval(() => { throw new Error('fault ' + ++n) }, 20); setTimeout(() => { location = '/elsewhere' }, 100)
  </script></body>`
  const { bytes, text, meta } = await turnOn(studio).call('render_animation', { ...small, html })
  // The page throws every 20 ms, over twenty times in all, but the first eight are kept, so the
  // last one told is number 8.
  expect([text.match(/fault \d+/g)?.at(-1), meta.note]).toEqual(['fault 8', '网页报了 8 个错误'])
  // The last frame is long after the attempt to leave at 100 ms, and still shows the page's own
  // blue.
  expect(colourName((await framesOf(bytes)).at(14))).toBe('blue')
})

test('the page reaches no other program on this computer', async () => {
  const asked: unknown[] = []
  // Keeps the path of each request that arrives, so a failure names the way by which the page got
  // out.
  const server = createServer((request, reply) => reply.end(String(asked.push(request.url))))
  // Port 0 lets the system choose a free one.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => void server.close())
  const at = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const ahead = { prefetch: [{ urls: [`${at}/prefetch`] }], prerender: [{ urls: [`${at}/prerender`] }] }
  const html = `<img src="${at}/picture"><iframe src="${at}/frame"></iframe>
    <script type="speculationrules">${JSON.stringify(ahead)}</script>
    <script>fetch('${at}/fetch'); open('${at}/window'); setTimeout(() => { location = '${at}/away' }, 400)</script>`
  expect((await turnOn(studio).call('render_animation', { ...small, html })).text).toMatch(/^Done/)
  // This counts because the recording succeeded: the page ran past 400 ms, so the last attempt was
  // made too.
  expect(asked).toEqual([])
})

test('a page that never returns can be stopped, and the animation that waited behind it is made', async () => {
  const turn = turnOn(studio)
  const html = '<script>setTimeout(() => { for (;;); }, 50)</script>'
  // Two frames, at 0 and 33 ms, are done before the endless loop at 50 ms. The stop waits for
  // setImmediate, so it comes after the progress call has returned.
  const stuck = turn.call(
    'render_animation',
    { ...small, html },
    ({ progress }) => progress?.done === 2 && setImmediate(turn.stop),
  )
  // Asked for while the first page is still running, so it is made only if the stop really frees
  // the studio.
  const next = turnOn(studio).call('render_animation', { ...small, html: showing('show(5)') })
  expect((await stuck).meta.error).toBe('已停止')
  expect(await frameNumbers((await next).bytes)).toEqual(Array(15).fill(5))
})
