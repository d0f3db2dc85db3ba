import { randomUUID } from 'node:crypto'
import type { HiddenPage } from '../../../desktop'
import { within } from '../../../shared/pacing/within'
import type { StudioFrame } from '../../../shared/studio/jobs'
import { messageOf } from '../../../shared/values'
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
}

/** The frames of an animation, each made when it is asked for. Its page lives as long as they are. */
export async function* framesOf(
  { hidden, previews }: Studio,
  { html, width, height, fps, transparent }: Animation,
  { count, signal, onError }: Playing,
): AsyncGenerator<StudioFrame> {
  // Always transparent: what the page leaves bare is black in a video, not a browser's white.
  const look = { size: { width, height }, transparent: true }
  const page = await hidden.open({ kind: 'animation', profile, ...look, popups: 'refuse', stayOn: true })
  const key = randomUUID()
  const takeBack = previews.add('anim', key, wrapAnimationPage(html, transparent))
  const ended = new AbortController()
  const end = (reason: unknown) => ended.abort(reason)
  const stop = () => end(signal.reason)
  signal.addEventListener('abort', stop)
  page.on('gone', ({ reason }) =>
    end(new Error(reason === 'oom' ? 'out of memory' : `the animation's page stopped (${reason})`)),
  )
  page.on('console', ({ level, text }) => level === 'error' && onError(text))
  try {
    signal.throwIfAborted()
    await unlessEnded(ended.signal, () => load(page, `zivel-preview://anim/${key}`))
    for (let frame = 0; frame < count; frame++) {
      yield await unlessEnded(ended.signal, () => frameAt(page, (frame * 1000) / fps, transparent))
    }
  } finally {
    signal.removeEventListener('abort', stop)
    takeBack()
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

async function load(page: HiddenPage, address: string): Promise<void> {
  await within(loadWithin, page.load(address), () => {})
  await askClock(page, '__tavrinReady?.()', { gesture: true })
}

function askClock(page: HiddenPage, call: string, options = {}): Promise<unknown> {
  return page.run(`window.${call}`, { ...options, timeoutMs: answerWithin }).catch(error => {
    throw new Error(`the animation's page does not answer; a script of it may never end (${messageOf(error)})`)
  })
}

async function frameAt(page: HiddenPage, ms: number, transparent: boolean): Promise<StudioFrame> {
  await askClock(page, `__tavrinSeek?.(${ms})`)
  const picture = await page.photograph({ jpeg: transparent ? undefined : 98 })
  if (picture.length === 0) throw new Error("the animation's page could not be drawn")
  return picture
}

/** The model's page with our clock in front of all its scripts. It may be no more than a piece of HTML. */
export function wrapAnimationPage(html: string, transparent: boolean): string {
  const style = `html,body{margin:0;overflow:hidden${transparent ? ';background:transparent' : ''}}`
  const ours = `<script>${virtualClockScript}</script><style>${style}</style>`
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
