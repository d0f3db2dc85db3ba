import { anyOf } from '../../../shared/basics/any-of'
import type { ApprovalMode } from '../../../shared/settings/settings'
import { askedBy, costOf, type Dialog, leadsOn, price } from '../../../shared/tools/risky-questions'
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
import type { ElementLocation, FormFacts } from '../in-page/records'

const agreeWords = anyOf(/确认|确定|保存|授权|同意|接受|(confirm|save|authori[sz]e|agree|accept)\b/)
const sendWords = anyOf(
  /提交|发送|发布|发表|评论|回复|留言|注销|退出登录|关注|点赞|收藏|分享|转发|预订|预约|报名|申请|注册|投递|上传/,
  /(submit|send|post|publish|comment|reply|follow|like|share|\bbook|reserve|apply|sign ?up|register|upload)\b/,
)

/** A longer name is a headline that happens to hold such a word. */
const longestCommand = 40

/** What a step does that can't be taken back; the mildest first. */
const kinds = ['send', 'delete', 'pay'] as const
export type Kind = (typeof kinds)[number]
export type Told = Kind | 'nothing'

export interface Submission {
  kind: Kind
  /** What is pressed. */
  what: string
  /** All that is asked, where that answers a question. */
  question: string
}

/** Whether leave for one is leave for the other. Only counters may have gone on meanwhile, an amount may not. */
export const isSame = (one: Submission, other: Submission) => lastingOf(one) === lastingOf(other)

function lastingOf({ kind, what, question }: Submission): string {
  const words = `${what}\n${question}`
  return [kind, words.replace(/\d+/g, ''), ...(words.match(amounts) ?? [])].join('\n')
}

const amounts = new RegExp(price, `${price.flags}g`)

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
 * Whether a click on the element, or Enter in it, pays, deletes or sends something. The model has read the page and says
 * so; beneath it lies what the page itself tells. Who wants no questions at all is only asked where the control itself
 * says so, a deletion stands above it, or the model says that it pays or deletes.
 */
export function needsSubmitConfirmation(
  element: ElementLocation,
  enter: boolean,
  mode: ApprovalMode,
  told?: Told,
): Submission | null {
  const { role, tag } = element
  const isField = takesText(element) || (tag === 'input' && role !== 'button' && element.form !== null)
  const found = enter && isField ? enterIn(element, mode) : pressOn(element, mode, told)
  if (!told || told === 'nothing') return found
  const said = { kind: told, what: asRead(element.name), question: '' }
  if (!found) return said
  return kinds.indexOf(told) > kinds.indexOf(found.kind) ? { ...found, kind: told } : found
}

/** In a field, Enter presses the choice that is marked in its list, or the button of its form. Else it may well send. */
function enterIn(element: ElementLocation, mode: ApprovalMode): Submission | null {
  const isFree = mode === 'full'
  const { form, byEnter, dialog } = isFree ? element.plain : element
  const press = (name: string, dialog: Dialog | null) => {
    const facts = { form: null, byEnter: '', dialog }
    return pressOn({ ...element, ...facts, plain: facts, name, title: '', role: 'button' }, mode)
  }
  if (byEnter) return press(byEnter, null)
  const button = element.tag === 'input' && form ? form.button : ''
  const name = asRead(element.name)
  const pressed = press(button || (isFree ? name : ''), dialog)
  const stays = isFree ? !form || !sendsMuch(form) : element.staysByEnter || (form && onlyLeadsOn(button, form))
  if (stays) return pressed?.kind === 'send' ? null : pressed
  return pressed ?? { kind: costOf(name) ?? 'send', what: name, question: '' }
}

const sendsMuch = ({ search, fields, password, posts }: FormFacts) => !search && (fields > 1 || password || posts)
const onlyLeadsOn = (button: string, { password }: FormFacts) => leadsOn.test(asRead(button)) && !password

function pressOn(element: ElementLocation, mode: ApprovalMode, told?: Told): Submission | null {
  const { role, tag } = element
  if (role === 'tab' || takesText(element)) return null // it only shows more, or takes the keyboard
  const isFree = mode === 'full'
  const { form, dialog } = isFree ? element.plain : element
  const inNotice = !isFree && element.inNotice
  const hasSign = !isFree && isIcon(element.name)
  const name = asRead(hasSign ? `${element.title} ${element.name}` : element.name)
  const isShort = name.length <= longestCommand
  // In other languages, shops have the same words for the way to their goods: there, links and cards only lead on.
  const isNamedButton = role === 'button' || (!isFree && role === 'link' && !element.leadsAway)
  const isButton = isNamedButton || (role === '' && isShort)
  const isHelp = !isFree && name.endsWith('?') && (tellsAbout.test(name) || /[哪怎么何]/.test(name))
  const says = (words: RegExp, others: RegExp) => {
    if (isHelp) return false
    const place = name.search(words)
    return place === 0 || (place > 0 && (isButton || isShort)) || (isButton && others.test(name))
  }
  // "Yes" means what the dialog asks. In a menu or a form, entries of lists answer nothing, and a tick nowhere does.
  const isTick = /^(checkbox|radio|switch)$/.test(role)
  const answers = isButton || (!isFree && (role === 'link' || (dialog?.onlyAsks && !isTick)))
  const question = dialog && answers ? (isFree ? deletionAround : askedBy)(name, dialog) : ''
  const ask = (kind: Kind) => ({ kind, what: name, question })
  if (says(payWords, inOtherLanguages.pay)) return ask('pay')
  if (question) return ask(isFree ? 'delete' : (costOf(`${question}\n${name}`) ?? 'send'))
  if (!isFree && told !== 'nothing' && isNamedButton && price.test(name)) return ask('pay')
  if (says(deleteWords, inOtherLanguages.delete) || (hasSign && bin.test(name))) return ask('delete')
  if (!isFree && refuses.test(name) && saving.test(name)) return ask('delete') // what isn't saved is lost
  // What has the keyboard inside a frame can't be seen, and shops keep their tills in frames.
  if (tag === 'iframe') return ask('pay')
  if (form?.submits && !inNotice) {
    if (form.gets || onlyLeadsOn(name, form)) return null
    if (sendsMuch(form)) return ask('send')
  }
  const sends = says(sendWords, inOtherLanguages.send) || (!inNotice && says(agreeWords, inOtherLanguages.send))
  return (isButton || tag === 'input') && isShort && sends ? ask('send') : null
}
