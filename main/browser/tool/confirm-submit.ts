import { setTimeout as sleep } from 'node:timers/promises'
import { siteOf } from '../../../shared/basics/addresses'
import { asText, ellipsize } from '../../../shared/basics/values'
import { attachmentUrl } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { costOf } from '../../../shared/tools/risky-questions'
import type { BrowserApproval } from '../../../shared/tools/tool'
import type { ElementLocation, ElementPlace } from '../in-page/records'
import type { BrowserTab } from '../tabs/tab'
import { ActionFailure, type BrowserCall } from './browser-call'
import { askPage } from './page-agent'
import { isSame, type Kind, needsSubmitConfirmation, type Submission, type Told } from './submit-rules'

/** The part of the page that the question shows, in the page's own pixels. */
const cutOut = { width: 560, height: 320 }

const longestDetail = 300

/** Scheduled tasks keep these. */
const scopes: Record<Kind, (site: string) => { scope: string; once?: true }> = {
  send: site => ({ scope: `browser:${site}` }),
  delete: site => ({ scope: `browser-delete:${site}` }),
  pay: () => ({ scope: `browser-pay:${Date.now()}`, once: true }),
}

/** A step on the page as it stands now, and what the user is asked before it. */
export interface Step<Place> {
  place: Place
  title: string
  asks: Submission | null
  /** The address that it asks the site for, as far as that is known. */
  leadsTo?: string
}

export function pressing<Place extends ElementLocation>(
  { mode }: BrowserCall,
  place: Place,
  enter: boolean,
  told: Told | undefined,
): Step<Place> {
  const asks = needsSubmitConfirmation(place, enter, mode, told)
  const what = ellipsize(asks?.what ?? '', 40) || translate('提交表单')
  const title = enter ? translate('在网页上提交「{0}」', what) : translate('在网页上点「{0}」', what)
  return { place, title, asks, leadsTo: place.leadsTo }
}

/**
 * Where the step is done, once the user allows what it pays, deletes or sends. The page goes on while they are asked: what
 * has become another step by then is none that they have allowed. `done`: what the model hears was done all the same.
 */
export async function allowed<Place extends ElementPlace | null>(
  call: BrowserCall,
  look: () => Promise<Step<Place>>,
  done = '',
): Promise<Place> {
  const { place, title, asks, leadsTo } = await look()
  if (!asks) return place
  if (!(await askOnPage(call, title, place, asks, place ? undefined : leadsTo))) {
    if (leadsTo) call.tab.declined.set(leadsTo, asks.kind)
    throw new ActionFailure(`${done}the user did not allow this step.`, translate('你没有同意'), true)
  }
  const now = await look()
  if (now.asks && isSame(now.asks, asks)) return now.place
  const advice = 'so this step was not done: look at the page again'
  throw new ActionFailure(`${done}the page changed while the user was asked, ${advice}.`, translate('页面变了'))
}

/**
 * An address can do what a press does. That of a link on the page is judged as a click on it, and one that the user has
 * said no to is asked about again, also from another page.
 */
export async function opening(call: BrowserCall, address: string): Promise<Step<ElementPlace | null>> {
  const { tab, told } = call
  const links = await askPage(tab, 'linksTo', address).catch(() => []) // a page that hangs is to be left
  for (const ref of links) {
    const link = await askPage(tab, 'locate', ref)
    const click = link && pressing(call, link, false, told)
    if (click?.asks) return click
  }
  const declined = [...tab.declined].find(([before]) => asksForAll(address, before))?.[1]
  const kind = told && told !== 'nothing' ? told : declined
  const asks = kind ? { kind, what: address, question: '' } : null
  return { place: null, title: translate('打开 {0}', siteOf(address)), asks, leadsTo: address }
}

/** Whether the address is the one before, perhaps with more behind its "?", such as a word that confirms it. */
function asksForAll(address: string, before: string): boolean {
  const [now, then] = [new URL(address), new URL(before)]
  const isSamePage = now.origin === then.origin && now.pathname === then.pathname
  return isSamePage && [...then.searchParams].every(([name, value]) => now.searchParams.getAll(name).includes(value))
}

/**
 * A page may ask in a dialog of the browser's own, which nobody sees, whether it should really delete all. `leaves`: or
 * whether to leave what the user has filled in, of which leave to delete is no leave.
 */
export function confirmForPage(call: BrowserCall, question: string, leaves?: true): Promise<boolean> {
  const title = translate('网页要你确认：{0}', question)
  const kind = leaves ? 'delete' : (costOf(question) ?? 'send')
  return askOnPage(call, title, null, { kind, midway: true, ...(leaves && { once: leaves }) })
}

type Question = Pick<Submission, 'kind'> & Partial<Submission> & Pick<BrowserApproval, 'midway' | 'once'>

/** Sending and deleting can each be allowed on a site for the whole chat, a payment never. */
async function askOnPage(
  { tab, args, card, attachments, signal, show }: BrowserCall,
  title: string,
  place: ElementPlace | null,
  { kind, question = '', midway, once }: Question,
  address?: string,
): Promise<boolean> {
  const shot = place && (await browserApprovalShot(tab, place).catch(() => null)) // the question stands without it
  const stored = shot && (await attachments.saveAttachment('browser-ask.jpg', shot).catch(() => null))
  const site = siteOf(address ?? tab.state.url)
  const purpose = ellipsize(asText(args.message).trim(), longestDetail)
  const allowed = await card.approve({
    risk: 'browser',
    kind,
    title,
    detail: address ? ellipsize(address, longestDetail) : [site, tab.state.title].filter(Boolean).join(' · '),
    site,
    ...(question && { words: question }),
    ...(purpose && { purpose }),
    ...scopes[kind](site),
    ...(midway && { midway }),
    ...(once && { once }),
    ...(stored && { image: attachmentUrl(stored) }),
  })
  if (stored && allowed) attachments.deleteAttachment(stored) // only a step that was declined keeps its question
  signal.throwIfAborted()
  if (allowed) show({ allowed })
  return allowed
}

/** A JPEG of the element with a ring around it, and of what stands near. */
async function browserApprovalShot(tab: BrowserTab, { x, y, w, h }: ElementPlace): Promise<Uint8Array | null> {
  await askPage(tab, 'mark', { x, y, w, h })
  await sleep(60)
  const picture = await tab.capture()
  await askPage(tab, 'mark', null)
  if (!picture) return null
  const scale = picture.width / Math.max(1, Number(await tab.runPageScript('innerWidth')))
  const around = (middle: number, wanted: number, whole: number) => {
    const length = Math.min(whole, Math.round(wanted * scale))
    return [Math.max(0, Math.min(whole - length, Math.round(middle * scale - length / 2))), length] as const
  }
  const [left, width] = around(x, cutOut.width, picture.width)
  const [top, height] = around(y, cutOut.height, picture.height)
  const part = picture.crop({ x: left, y: top, width, height })
  return (width > cutOut.width ? await part.resize({ width: cutOut.width }) : part).jpeg(82)
}
