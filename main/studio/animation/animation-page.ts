import { randomUUID } from 'node:crypto'
import type { HiddenPage, PageSource } from '../../../desktop'
import { messageOf } from '../../../shared/basics/values'
import { within } from '../../../shared/pacing/within'
import type { StudioFrame } from '../../../shared/studio/jobs'
import virtualClockScript from '../in-page/virtual-clock?bundle'
import type { Studio } from '../setup'
import type { Animation } from './animation'

const loadWithin = 10_000
/** A script that never returns must not keep the studio from all other work. */
const answerWithin = 60_000

/** Libraries from the web are allowed. Nothing is kept of it, and no permission granted. */
const profile = { name: 'tavrin-anim', proxy: 'app' } as const

export interface Playing {
  /** How many frames. */
  count: number
  signal: AbortSignal
  /** Of the page's own scripts. */
  onError(message: string): void
  /** Where all came from that the page has loaded. */
  onSources?(sources: PageSource[]): void
}

/** Several pages can't take turns with this animation, as they would not show the same. */
export class OnlyOnePage extends Error {}

/** The frames of an animation. That many pages take turns with them, each in a browser of its own. */
export async function* framesOf(
  studio: Studio,
  animation: Animation,
  { count, signal, onError, onSources }: Playing,
  pages = 1,
): AsyncGenerator<StudioFrame> {
  const key = randomUUID()
  const takeBack = studio.previews.add('anim', key, wrapAnimationPage(animation.html, animation.transparent))
  const over = new AbortController()
  const playing = {
    count,
    signal: AbortSignal.any([signal, over.signal]),
    address: `zivel-preview://anim/${key}`,
    pages,
    onSources,
  }
  const line = Array.from({ length: pages }, (_, turn) => {
    const frames = framesOfPage(studio, animation, { ...playing, turn, onError: turn === 0 ? onError : () => {} })
    return { frames, next: nextOf(frames) }
  })
  try {
    for (let frame = 0; frame < count; frame++) {
      const page = line[frame % pages]
      const { value } = (await page?.next) ?? {}
      if (!page || !value) throw new Error("the animation's page stopped")
      page.next = nextOf(page.frames) // is made while the others have their turns
      yield value
    }
  } finally {
    over.abort()
    for (const { frames } of line) frames.return(undefined).catch(() => {}) // one may wait for its next turn
    takeBack()
  }
}

/** It may fail long before its turn comes. */
function nextOf(frames: AsyncGenerator<StudioFrame>): Promise<IteratorResult<StudioFrame>> {
  const next = frames.next()
  next.catch(() => {})
  return next
}

interface Turn extends Playing {
  address: string
  /** Its number among the `pages`. */
  turn: number
  pages: number
}

/** The frames that are one page's turn, each made when it is asked for. The page lives as long as they are. */
async function* framesOfPage(
  { hidden }: Studio,
  { width, height, fps, transparent }: Animation,
  { count, signal, onError, onSources, address, turn, pages }: Turn,
): AsyncGenerator<StudioFrame> {
  signal.throwIfAborted()
  const camera = pages > 1 ? turn + 1 : undefined
  // Always transparent: what the page leaves bare is black in a video, not a browser's white.
  const look = { size: { width, height }, transparent: true }
  const page = await hidden.open({ kind: 'animation', profile, ...look, popups: 'refuse', stayOn: true, camera })
  const ended = new AbortController()
  const end = (reason: unknown) => ended.abort(reason)
  const stop = () => end(signal.reason)
  signal.addEventListener('abort', stop)
  page.on('gone', ({ reason }) =>
    end(new Error(reason === 'oom' ? 'out of memory' : `the animation's page stopped (${reason})`)),
  )
  page.on('console', ({ level, text }) => level === 'error' && onError(text))
  const ask = async (call: string, options?: object) => {
    const isSame = await unlessEnded(ended.signal, () => askClock(page, call, options))
    if (isSame === false && pages > 1) throw new OnlyOnePage()
  }
  try {
    signal.throwIfAborted()
    await unlessEnded(ended.signal, () => within(loadWithin, page.load(address), () => {}))
    await ask(`__tavrinReady?.({ takesTurns: ${pages > 1} })`, { gesture: true })
    for (let frame = 0; frame < count; frame++) {
      await ask(`__tavrinSeek?.(${(frame * 1000) / fps})`)
      if (frame % pages === turn) yield await unlessEnded(ended.signal, () => photograph(page, transparent))
    }
  } finally {
    signal.removeEventListener('abort', stop)
    onSources?.(page.sources)
    page.destroy()
  }
}

/** One step at a time. Racing them all against one promise would keep every frame in memory until the end. */
function unlessEnded<T>(ended: AbortSignal, step: () => Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    ended.throwIfAborted()
    ended.onabort = () => reject(ended.reason)
    step().then(resolve, reject)
  })
}

function askClock(page: HiddenPage, call: string, options = {}): Promise<unknown> {
  return page.run(`window.${call}`, { ...options, timeoutMs: answerWithin }).catch(error => {
    throw new Error(`the animation's page does not answer; a script of it may never end (${messageOf(error)})`)
  })
}

async function photograph(page: HiddenPage, transparent: boolean): Promise<StudioFrame> {
  const picture = await page.photograph({ jpeg: transparent ? undefined : 98 })
  if (picture.length === 0) throw new Error("the animation's page could not be drawn")
  return picture
}

/** The model's page with our clock in front of all its scripts. It may be no more than a piece of HTML. */
export function wrapAnimationPage(html: string, transparent: boolean): string {
  const style = `html,body{margin:0;overflow:hidden${transparent ? ';background:transparent' : ''}}`
  const ours = `<script>var __tavrinBegan=${Date.now()};${virtualClockScript}</script><style>${style}</style>`
  const given = html.trim()
  const page = startTag('html|body|head').test(given)
    ? given
    : `<!doctype html><html><head><meta charset="utf-8"></head><body>${given}</body></html>`
  if (startTag('head').test(page)) return page.replace(startTag('head'), tag => tag + ours)
  if (startTag('html').test(page)) return page.replace(startTag('html'), tag => `${tag}<head>${ours}</head>`)
  return page.replace(/^(<!doctype[^>]*>)?/i, doctype => doctype + ours) // a doctype counts only at the very start
}

function startTag(names: string): RegExp {
  return new RegExp(`<(?:${names})(?:\\s[^>]*)?>`, 'i')
}
