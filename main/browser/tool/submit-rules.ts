import { anyOf } from '../../../shared/basics/any-of'
import type { ApprovalMode } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { riskOfAnswer } from '../../../shared/tools/risky-questions'
import { asRead, deleteWords, inOtherLanguages, payWords, refuses } from '../../../shared/tools/risky-words'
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

/**
 * Whether a click on the element, or Enter in it, pays, deletes or sends something. Who wants no questions at all is only
 * asked where the control itself says so, or a deletion stands above it.
 */
export function needsSubmitConfirmation(
  element: ElementLocation,
  enter: boolean,
  mode: ApprovalMode,
): Submission | null {
  const { role, tag, form } = element
  if (!enter && (role === 'tab' || takesText(element))) return null // it only shows more, or takes the keyboard
  const name = asRead(element.name)
  const isShort = name.length <= longestCommand
  // In other languages, shops have the same words for the way to their goods: there, links and cards only lead on.
  const isButton = role === 'button' || (role === '' && isShort)
  const says = (words: RegExp, others: RegExp) => {
    const place = name.search(words)
    return place === 0 || (place > 0 && (isButton || isShort)) || (isButton && others.test(name))
  }
  if (says(payWords, inOtherLanguages.pay)) return { pay: true, what: name }
  const button = enter && tag === 'input' && form ? asRead(form.button) : ''
  if (payWords.test(button) || inOtherLanguages.pay.test(button)) return { pay: true, what: button }
  if (says(deleteWords, inOtherLanguages.delete)) return { pay: false, what: name }
  // "Yes" means what the dialog asks.
  const asked = isButton || role === 'link' || enter ? riskOfAnswer(name, element.question) : undefined
  if (asked && (mode !== 'full' || (asked.risk === 'delete' && !refuses.test(name)))) {
    return { pay: asked.risk === 'pay', what: asked.about }
  }
  // What has the keyboard inside a frame can't be seen, and shops keep their tills in frames.
  if (tag === 'iframe' && role !== 'textbox') return { pay: false, what: name || translate('提交表单') }
  if (form && (enter || form.submits) && !form.search) {
    const sends = form.fields > 1 || form.password || (form.posts && mode !== 'full')
    if (sends) return { pay: false, what: name || translate('提交表单') }
  }
  if (enter && element.sender && mode !== 'full') return { pay: false, what: element.sender }
  const isCommand = isButton || role === 'link' || tag === 'input'
  return isCommand && isShort && says(sendWords, inOtherLanguages.send) ? { pay: false, what: name } : null
}
