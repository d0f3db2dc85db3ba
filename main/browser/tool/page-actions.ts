/** Actions on the page as a whole. */
import { setTimeout as sleep } from 'node:timers/promises'
import { asText, clamp, ellipsize } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { normalizeAddress } from '../tabs/address'
import { type Action, ActionFailure, type BrowserCall } from './browser-call'
import { allowed, opening } from './confirm-submit'
import { missing, refIn } from './element-actions'
import { askPage } from './page-agent'

export const open: Action = async call => {
  const { tab, args, signal, forFiles, assertOpen, show } = call
  const typed = asText(args.url)
  const url = normalizeAddress(typed)
  if (!url || !URL.canParse(url)) {
    const advice = /^file:/i.test(typed) ? forFiles : ''
    throw new ActionFailure(`"${typed}" is not a web address. ${advice}`.trim(), translate('地址不对'))
  }
  show({ url })
  await allowed(call, () => opening(call, url))
  await assertOpen({ address: url })
  await tab.load(url)
  await tab.waitForPageLoad(signal)
  return `Opened ${ellipsize(tab.state.url || url, 200)}.`
}

export async function travel({ tab, signal }: BrowserCall, way: 'back' | 'forward'): Promise<string> {
  if (!tab.state[way === 'back' ? 'canBack' : 'canForward']) {
    throw new ActionFailure(`there is no page to go ${way} to.`, translate('没有可以返回的页面'))
  }
  await tab.travel(way)
  await tab.waitForPageLoad(signal)
  return `Went ${way} to ${ellipsize(tab.state.url, 200)}.`
}

export const scroll: Action = async ({ tab, args, signal, show }) => {
  const ref = refIn(args)
  const direction = asText(args.direction) || 'down'
  show({ text: asText(args.direction) })
  const moved = await askPage(tab, 'scroll', direction, 0.8, ref)
  if (moved === 'gone') throw missing(args, '')
  const isPdf = typeof moved === 'object'
  if (isPdf) await tab.turnWheel(moved)
  await sleep(350, null, { signal }) // pages load more as they are scrolled
  if (ref) return `Scrolled [${ref}] into view.`
  if (isPdf) return 'Turned the mouse wheel over the PDF: a screenshot shows where it is.'
  if (moved === 'nothing') return 'Nothing moved: there is no more to see in that direction.'
  return moved === 'box' ? `The page is at its end: scrolled a box in it ${direction}.` : `Scrolled ${direction}.`
}

export const screenshot: Action = async ({ vision }) =>
  vision
    ? 'Here is the page as it looks (the image after the tool results).'
    : "Screenshot kept for the user (you can't see pictures: use the structure below)."

export const wait: Action = async ({ tab, args, signal, show }) => {
  const seconds = clamp(Number(args.seconds) || 5, 0.5, 20)
  const text = asText(args.text).trim()
  show({ text })
  if (!text) return sleep(seconds * 1000, `Waited ${Math.round(seconds)} s.`, { signal })
  const end = Date.now() + seconds * 1000
  // Between two pages there is none to ask.
  while (!(await askPage(tab, 'find', text).catch(() => false))) {
    if (Date.now() >= end) return `"${text}" did not appear within ${Math.round(seconds)} s.`
    await sleep(300, null, { signal })
  }
  return `"${text}" is on the page now.`
}

export const askUser: Action = async ({ tabs, tab, args, signal, show }) => {
  const ask = asText(args.message).trim() || translate('请在浏览器里操作，完成后点「交还」')
  tab.hold(ask)
  tabs.reveal(tab.convId)
  show({ ask, held: true })
  if (await tab.waitWhileHeld(signal).finally(() => show({ held: false }))) return 'The user handed the browser back.'
  tab.handBack()
  throw new ActionFailure(
    'the user did not hand the browser back (or the task was stopped).',
    translate('没有等到你操作完'),
  )
}
