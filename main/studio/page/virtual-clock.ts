// Runs in an animation's page before any script of its own. From then on, time there moves only by `__tavrinSeek`, so
// what a frame shows depends on its number alone, however long it took to draw.
import { VirtualTime } from './virtual-time'

const time = new VirtualTime()
const epoch = Date.now()
const real = { frame: requestAnimationFrame.bind(window), timeout: setTimeout.bind(window) }
/** Where each of the document's animations was last held, and when. */
const held = new WeakMap<Animation, { position: number; at: number }>()
let loading = true

class TavrinDate extends Date {
  constructor(...args: [] | [number]) {
    super(...((args.length > 0 ? args : [epoch + time.now]) as [number]))
  }

  static override now(): number {
    return epoch + time.now
  }
}

/** Answers when the frame has been drawn. */
async function seek(ms: number): Promise<true> {
  loading = false
  time.advanceTo(ms)
  setAnimations()
  await setMedia()
  await nextFrame()
  setAnimations() // those that promises and events have begun meanwhile
  await nextFrame()
  return true
}

async function ready(): Promise<true> {
  await within(8000, document.fonts.ready)
  await within(8000, Promise.allSettled([...document.images].map(image => image.decode())))
  return true
}

function setAnimations(): void {
  for (const animation of document.getAnimations()) {
    if (animation.playState === 'paused' && !held.has(animation)) continue // by the page, which will start it
    try {
      moveAnimation(animation)
    } catch {
      // It follows something other than time, such as scrolling.
    }
  }
  for (const drawing of document.querySelectorAll('svg')) {
    drawing.pauseAnimations()
    drawing.setCurrentTime(time.now / 1000)
  }
}

function moveAnimation(animation: Animation): void {
  const running = animation.playState === 'running'
  const reached = Number(animation.currentTime)
  if (running) {
    animation.pause()
    animation.currentTime = reached // a rate that the page has just changed can be read only then
  }
  const { playbackRate, effect } = animation
  const end = Number(effect?.getComputedTiming().endTime)
  const isOver = (position: number) => (playbackRate < 0 ? position <= 0 : position >= end)
  const before = held.get(animation)
  // What the page has set going has since run in real time, which doesn't count.
  let position = before && running ? before.position : reached
  const begins = !before || (running && isOver(position))
  if (begins) position = playbackRate < 0 ? end : 0
  else position += (time.now - before.at) * playbackRate
  held.set(animation, { position, at: time.now })
  // One that is only paused at its end never tells a script that waits for it.
  if (!begins && isOver(position)) animation.finish()
  else {
    animation.pause()
    animation.currentTime = position
  }
}

function setMedia(): Promise<unknown> {
  const seeks = players().map(player => {
    player.pause()
    player.currentTime = time.now / 1000
    return (
      player.seeking && within(3000, new Promise(resolve => player.addEventListener('seeked', resolve, { once: true })))
    )
  })
  return Promise.all(seeks)
}

function players(): HTMLMediaElement[] {
  return [...document.querySelectorAll<HTMLMediaElement>('video, audio')]
}

/** A short animation would be over, and gone from the document, before the recording begins. */
function holdWhileLoading(): void {
  if (!loading) return
  setAnimations()
  for (const player of players()) player.pause()
  real.frame(holdWhileLoading)
}

/** A page that still waits for a script in its head gets no frames. */
function nextFrame(): Promise<unknown> {
  return within(1000, new Promise(resolve => real.frame(resolve)))
}

function within(ms: number, promise: Promise<unknown>): Promise<unknown> {
  return Promise.race([promise, new Promise(resolve => real.timeout(resolve, ms))])
}

/** Without `new`, it is a text. */
const callableDate = new Proxy(TavrinDate, { apply: () => String(new TavrinDate()) })

Object.assign(window, time.functions, { Date: callableDate, __tavrinSeek: seek, __tavrinReady: ready })
performance.now = () => time.now
holdWhileLoading()
