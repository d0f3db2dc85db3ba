import { anyOf } from '../../../shared/basics/any-of'
import type { ApprovalMode } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { askedBy, costOf, type Dialog } from '../../../shared/tools/risky-questions'
import {
  asRead,
  declines,
  deleteWords,
  inOtherLanguages,
  payWords,
  refuses,
  saving,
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
  /** What is pressed. */
  what: string
  /** All that is asked, where that answers a question. */
  question: string
}

export const takesText = ({ role }: ElementLocation) => /^(textbox|searchbox|combobox|spinbutton)$/.test(role)

/** Who wants no questions is only asked about a deletion. */
function deletionAround(answer: string, { words }: Dialog): string {
  const question = asRead(words)
  const isAsked = /[?？]|undone|确定|是否|不可|无法/.test(question)
  const deletes = deleteWords.test(question) || inOtherLanguages.delete.test(question)
  const isNo = declines.test(answer) || /^(cancel|abort|取消)/i.test(answer)
  return isAsked && deletes && !isNo ? question : ''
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
  const { form, byEnter, dialog } = isFree ? element.plain : element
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
  // "Yes" means what the dialog asks. In a menu or a form, entries of lists answer nothing, and a tick nowhere does.
  const isTick = /^(checkbox|radio|switch)$/.test(role)
  const answers = isButton || (!isFree && (role === 'link' || enter || (dialog?.onlyAsks && !isTick)))
  // In fields and boxes to tick, Enter presses the button of their form.
  const button = enter && tag === 'input' && form ? asRead(form.button) : ''
  const answer = (!isButton && button) || name
  const question = dialog && answers ? (isFree ? deletionAround : askedBy)(answer, dialog) : ''
  const ask = (what: string, pay = false) => ({ what, pay, question })
  if (says(payWords, inOtherLanguages.pay)) return ask(name, true)
  if (payWords.test(button) || inOtherLanguages.pay.test(button)) return ask(button, true)
  if (question) return ask(answer, !isFree && costOf(`${question}\n${answer}`) === 'pay')
  if (says(deleteWords, inOtherLanguages.delete) || (hasSign && bin.test(name))) return ask(name)
  if (!isFree && refuses.test(name) && saving.test(name)) return ask(name) // what isn't saved is lost
  // What has the keyboard inside a frame can't be seen, and shops keep their tills in frames.
  if (tag === 'iframe' && role !== 'textbox') return ask(name || translate('提交表单'))
  if (form && (enter || form.submits)) {
    if (form.gets) return null
    const sends = !form.search && (form.fields > 1 || form.password || form.posts)
    if (sends) return ask(name || translate('提交表单'))
  }
  if (enter && byEnter) {
    const pressed = { ...element, name: byEnter, role: 'button', form: null, dialog: null }
    const submission = needsSubmitConfirmation(pressed, false, mode)
    if (submission) return submission
  }
  const isCommand = isButton || role === 'link' || tag === 'input'
  return isCommand && isShort && says(sendWords, inOtherLanguages.send) ? ask(name) : null
}
