import { setTimeout as sleep } from 'node:timers/promises'
import { siteOf } from '../../../shared/basics/addresses'
import { asText, ellipsize } from '../../../shared/basics/values'
import { attachmentUrl } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import { costOf } from '../../../shared/tools/risky-questions'
import type { ElementLocation, ElementPlace } from '../in-page/records'
import type { BrowserTab } from '../tabs/tab'
import type { BrowserCall } from './browser-call'
import { askPage } from './page-agent'
import { type Kind, needsSubmitConfirmation, type Submission, type Told } from './submit-rules'

/** The part of the page that the question shows, in the page's own pixels. */
const cutOut = { width: 560, height: 320 }

const longestPurpose = 300

/** Scheduled tasks keep these. */
const scopes: Record<Kind, (site: string) => { scope: string; once?: true }> = {
  send: site => ({ scope: `browser:${site}` }),
  delete: site => ({ scope: `browser-delete:${site}` }),
  pay: () => ({ scope: `browser-pay:${Date.now()}`, once: true }),
}

/** True when nothing is paid, deleted or sent by it, or the user allows that. */
export async function confirmBrowserSubmit(
  call: BrowserCall,
  element: ElementLocation,
  enter: boolean,
  told: Told | undefined,
): Promise<boolean> {
  const submission = needsSubmitConfirmation(element, enter, call.mode, told)
  if (!submission) return true
  const what = ellipsize(submission.what, 40) || translate('提交表单')
  const title = enter ? translate('在网页上提交「{0}」', what) : translate('在网页上点「{0}」', what)
  return askOnPage(call, title, element, submission)
}

/** A page may ask in a dialog of the browser's own, which nobody sees, whether it should really delete all. */
export function confirmForPage(call: BrowserCall, question: string): Promise<boolean> {
  const title = translate('网页要你确认：{0}', question)
  return askOnPage(call, title, null, { kind: costOf(question) ?? 'send' })
}

/** Sending and deleting can each be allowed on a site for the whole chat, a payment never. */
export async function askOnPage(
  { tab, args, card, attachments, signal }: BrowserCall,
  title: string,
  place: ElementPlace | null,
  { kind, question = '' }: Pick<Submission, 'kind'> & Partial<Submission>,
): Promise<boolean> {
  const shot = place && (await browserApprovalShot(tab, place).catch(() => null)) // the question stands without it
  const stored = shot && (await attachments.saveAttachment('browser-ask.jpg', shot).catch(() => null))
  const site = siteOf(tab.state.url)
  const purpose = ellipsize(asText(args.message).trim(), longestPurpose)
  const allowed = await card.approve({
    risk: 'browser',
    kind,
    title,
    detail: [site, tab.state.title].filter(Boolean).join(' · '),
    site,
    ...(question && { words: question }),
    ...(purpose && { purpose }),
    ...scopes[kind](site),
    ...(stored && { image: attachmentUrl(stored) }),
  })
  if (stored && allowed) attachments.deleteAttachment(stored) // only a step that was declined keeps its question
  signal.throwIfAborted()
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
