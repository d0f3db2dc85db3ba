// Runs in an animation's page before any script of its own. From then on, time there moves only by `__tavrinSeek`, so
// what a frame shows depends on its number alone, however long it took to draw.
import { mayDiffer, seedRandom, watchScripts } from './same-everywhere'
import { VirtualTime } from './virtual-time'

const time = new VirtualTime()
/** Of all pages that show this animation. */
const epoch = Number(Reflect.get(window, '__tavrinBegan'))
const realNow = performance.now.bind(performance)
/** When all was there that the page had asked for. */
let loaded = Number.POSITIVE_INFINITY
const real = { frame: requestAnimationFrame.bind(window), timeout: setTimeout.bind(window) }
/** Where each of the document's animations was last held, when, and whether that was its end. */
const held = new WeakMap<Animation, { position: number; at: number; over: boolean }>()
/** By a script, while it was held here. */
const stopped = new WeakSet<Animation>()
const { pause, play, reverse } = Animation.prototype
/** The time of the picture that is shown or made. The clock is behind it while scripts run. */
let shown = 0
/** With other pages. Then nothing begins between two seeks, and frames may come without the pace of a screen. */
let takesTurns = false
let rests = false
/** The next frame will be held. */
let holds = false

class TavrinDate extends Date {
  constructor(...args: [] | [number]) {
    super(...((args.length > 0 ? args : [epoch + time.now]) as [number]))
  }

  static override now(): number {
    return epoch + time.now
  }
}

/** Answers when the frame has been drawn: whether other pages show the same. */
async function seek(ms: number): Promise<boolean> {
  rests = false
  if (!holds) holdEveryFrame()
  shown = ms
  await time.advanceTo(ms)
  setAnimations()
  await setMedia()
  await settle()
  rests = takesTurns
  return !mayDiffer(loaded)
}

/** Answers like `seek`. */
async function ready(o?: { takesTurns: boolean }): Promise<boolean> {
  takesTurns = o?.takesTurns ?? false
  await within(8000, document.fonts.ready)
  await within(8000, Promise.allSettled([...document.images].map(image => image.decode())))
  await settle()
  loaded = realNow()
  return !mayDiffer(loaded)
}

/** Until the page is drawn, with what promises, events and observers have begun meanwhile. */
async function settle(): Promise<void> {
  for (let drawn = 0; drawn < 2; drawn++) {
    await nextFrame()
    setAnimations()
  }
}

function setAnimations(): void {
  for (const animation of document.getAnimations()) {
    if (animation.playState === 'paused' && !held.has(animation)) continue // by the page, which will start it
    if (animation.playState !== 'running' && time.now < shown) continue // its turn comes after the scripts
    try {
      moveAnimation(animation)
    } catch {
      // The animation follows something other than time, such as scrolling.
    }
  }
  for (const drawing of document.querySelectorAll('svg')) {
    drawing.pauseAnimations()
    if (Math.abs(drawing.getCurrentTime() - shown / 1000) > 0.001) drawing.setCurrentTime(shown / 1000)
  }
}

function moveAnimation(animation: Animation): void {
  const running = animation.playState === 'running'
  const before = held.get(animation)
  if (!running && before?.at === shown) return // to set it again would draw the page again
  if (before && stopped.has(animation)) return void held.set(animation, { ...before, at: shown })
  const reached = Number(animation.currentTime)
  const { playbackRate, effect } = animation
  const end = Number(effect?.getComputedTiming().endTime)
  const isOver = (position: number) => (playbackRate < 0 ? position <= 0 : position >= end)
  // What the page has set going has since run in real time, which doesn't count.
  let position = before && running ? before.position : reached
  const begins = !before || (running && (before.over || isOver(position)))
  if (begins) position = playbackRate < 0 ? end : 0
  else position += (shown - before.at) * playbackRate
  const over = !begins && isOver(position)
  held.set(animation, { position, at: shown, over })
  // An animation that is only paused at its end never tells a script that waits for it.
  if (over) animation.finish()
  else {
    pause.call(animation)
    animation.currentTime = position
  }
}

/** What scripts do to an animation takes effect although it is held. */
function followScripts(): void {
  const { prototype } = Animation
  prototype.pause = function () {
    stopped.add(this)
    pause.call(this)
  }
  prototype.play = function () {
    stopped.delete(this)
    play.call(this)
  }
  // The browser changes the rate only when it next draws. Until then an animation that is turned round at its end counts
  // as over: the document doesn't list it, and it would run in real time unseen.
  prototype.updatePlaybackRate = function (rate) {
    this.playbackRate = rate
  }
  prototype.reverse = function () {
    const back = -this.playbackRate
    stopped.delete(this)
    reverse.call(this)
    this.playbackRate = back
  }
}

function setMedia(): Promise<unknown> {
  const seeks = players().map(player => {
    player.pause()
    player.currentTime = shown / 1000
    return (
      player.seeking && within(3000, new Promise(resolve => player.addEventListener('seeked', resolve, { once: true })))
    )
  })
  return Promise.all(seeks)
}

function players(): HTMLMediaElement[] {
  return [...document.querySelectorAll<HTMLMediaElement>('video, audio')]
}

/** A short animation that begins while the page loads, or while a frame is encoded, would be over before the next seek. */
function holdEveryFrame(): void {
  setAnimations()
  for (const player of players()) player.pause()
  holds = !rests
  if (holds) real.frame(holdEveryFrame)
}

/** A page that still waits for a script in its head gets no frames. */
function nextFrame(): Promise<unknown> {
  return within(1000, new Promise(resolve => real.frame(resolve)))
}

function within(ms: number, promise: Promise<unknown>): Promise<unknown> {
  return Promise.race([promise, new Promise(resolve => real.timeout(resolve, ms))])
}

/** The page goes on without it, so nobody would notice. */
function tellMissing(element: Element): void {
  const address = element.getAttribute('src') ?? element.getAttribute('href')
  if (address) console.error(`<${element.localName}> did not load: ${address}`)
}

/** Without `new`, it is a text. */
const callableDate = new Proxy(TavrinDate, { apply: () => String(new TavrinDate()) })

Object.assign(window, time.functions, { Date: callableDate, __tavrinSeek: seek, __tavrinReady: ready })
performance.now = () => time.now
followScripts()
seedRandom(epoch)
watchScripts()
holdEveryFrame()
addEventListener('error', ({ target }) => target instanceof Element && tellMissing(target), true)
