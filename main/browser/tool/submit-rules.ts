import { anyOf } from '../../../shared/basics/any-of'
import type { ApprovalMode } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { type AnswerRisk, asks, price, riskOfAnswer } from '../../../shared/tools/risky-questions'
import {
  asRead,
  closes,
  declines,
  deleteWords,
  inOtherLanguages,
  payWords,
  tellsAbout,
} from '../../../shared/tools/risky-words'
import type { ElementLocation } from '../in-page/records'

const sendWords = anyOf(
  /提交|发送|发布|发表|评论|回复|留言|确认|确定|保存|注销|退出登录|关注|点赞|收藏|分享|转发/,
  /预订|预约|报名|申请|注册|投递|上传|授权|同意|接受/,
  /submit|send|post|publish|comment|reply|confirm|save|follow|like|share|book|reserve|apply/,
  /sign ?up|register|upload|authori[sz]e|agree|accept/,
)

/** A longer name is a headline that happens to hold such a word. */
const longestCommand = 40

export interface Submission {
  pay: boolean
  /** What the user is asked about. */
  what: string
}

export const takesText = ({ role }: ElementLocation) => /^(textbox|searchbox|combobox|spinbutton)$/.test(role)

/** What the dialog around it asks for. Where it names a price, that is paid. */
function riskAround(answer: string, question: string): AnswerRisk | undefined {
  if (closes.test(answer)) return undefined
  const risk = riskOfAnswer(answer, question)
  if (risk || declines.test(answer)) return risk
  const line = (words: RegExp) => question.split('\n').find(line => words.test(line))
  const [paid, sure] = [asks.test(question) && line(price), line(isSure)]
  return paid ? { risk: 'pay', about: paid } : sure ? { risk: 'delete', about: sure } : undefined
}

/** Whether the yes to a question of the page pays something. */
export const paysByYes = (question: string, mode: ApprovalMode) =>
  mode === 'full'
    ? payWords.test(question) || inOtherLanguages.pay.test(question)
    : riskAround('', question)?.risk === 'pay'

/** Nobody asks this before what is easily taken back. */
const isSure = /are you sure|(确定|确认)要/i

/** Who wants no questions is only asked about a deletion. */
function deletionAround(answer: string, question: string): AnswerRisk | undefined {
  const isAsked = /[?？]|undone|确定|是否|不可|无法/.test(question)
  const deletes = deleteWords.test(question) || inOtherLanguages.delete.test(question)
  const isNo = declines.test(answer) || /^(cancel|abort|取消)/i.test(answer)
  return isAsked && deletes && !isNo ? { risk: 'delete', about: question } : undefined
}

/** Icons: what is written on them is a sign, or only their style has a name. */
const isIcon = (name: string) => name.startsWith('.') || !/[\p{L}\p{N}]/u.test(name)
const bin = /🗑|\btrash/i

/**
 * Whether a click on the element, or Enter in it, pays, deletes or sends something. Who wants no questions at all is only
 * asked where the control itself says so, or a deletion stands above it.
 */
export function needsSubmitConfirmation(
  element: ElementLocation,
  enter: boolean,
  mode: ApprovalMode,
): Submission | null {
  const { role, tag } = element
  const isFree = mode === 'full'
  const { form, byEnter, question } = isFree ? element.plain : element
  if (!enter && (role === 'tab' || takesText(element))) return null // it only shows more, or takes the keyboard
  const hasSign = !isFree && isIcon(element.name)
  const name = asRead(hasSign ? `${element.title} ${element.name}` : element.name)
  const isShort = name.length <= longestCommand
  // In other languages, shops have the same words for the way to their goods: there, links and cards only lead on.
  const isButton = role === 'button' || (role === '' && isShort)
  const isHelp = !isFree && name.endsWith('?') && (tellsAbout.test(name) || /[哪怎么何]/.test(name))
  const says = (words: RegExp, others: RegExp) => {
    if (isHelp) return false
    const place = name.search(words)
    return place === 0 || (place > 0 && (isButton || isShort)) || (isButton && others.test(name))
  }
  if (says(payWords, inOtherLanguages.pay)) return { pay: true, what: name }
  const button = enter && tag === 'input' && form ? asRead(form.button) : ''
  if (payWords.test(button) || inOtherLanguages.pay.test(button)) return { pay: true, what: button }
  if (says(deleteWords, inOtherLanguages.delete) || (hasSign && bin.test(name))) return { pay: false, what: name }
  // "Yes" means what the dialog asks.
  const asked = isFree
    ? isButton && deletionAround(name, asRead(question))
    : (isButton || role === 'link' || enter) && riskAround(name, question)
  if (asked) return { pay: asked.risk === 'pay', what: asked.about }
  // What has the keyboard inside a frame can't be seen, and shops keep their tills in frames.
  if (tag === 'iframe' && role !== 'textbox') return { pay: false, what: name || translate('提交表单') }
  if (form && (enter || form.submits)) {
    if (form.gets) return null
    const sends = !form.search && (form.fields > 1 || form.password || form.posts)
    if (sends) return { pay: false, what: name || translate('提交表单') }
  }
  if (enter && byEnter) {
    const pressed = { ...element, name: byEnter, role: 'button', form: null, question: '' }
    const submission = needsSubmitConfirmation(pressed, false, mode)
    if (submission) return submission
  }
  const isCommand = isButton || role === 'link' || tag === 'input'
  return isCommand && isShort && says(sendWords, inOtherLanguages.send) ? { pay: false, what: name } : null
}
