/** What a dialog asks the user. Whatever is pressed there but a No answers in their place. */
import { anyOf } from '../basics/any-of'
import { cancels, declines, deleteWords, inOtherLanguages, payWords, refuses } from './risky-words'

export interface Dialog {
  /** All that it says, each paragraph on a line of its own. */
  words: string
  /** What can be pressed there, also what is disabled. Boxes to tick are none. */
  buttons: string[]
  /** It lies above all else, and nothing is typed in it. */
  onlyAsks: boolean
}

/** With more, it is a calendar, a menu or a page. */
const mostButtons = 4

/** A button that only leads to what else is asked. */
export const leadsOn = /^next\b|^(下一步|次へ|다음|weiter\b|suivant|siguiente|avanti|далее)/i
const goesOn = anyOf(leadsOn, /^(continue|finish)\b|^(继续|完成|fertig)/)
const goesBack =
  /^(back|previous)( step)?\W*$|^(上一步|返回|戻る|前へ|이전|zurück|précédent|retour|atrás|anterior|indietro|назад)/i
/** An assistant has both. */
const steps = [goesOn, goesBack]

/**
 * What the user has to be told before this answer is given; empty where nothing is asked. A dialog with few buttons, one
 * of them a No, asks with all of its words. Any other box, and one that only goes a step on, asks where a sentence of it
 * pays or deletes.
 */
export function askedBy(answer: string, { words, buttons, onlyAsks }: Dialog): string {
  if (declines.test(answer)) return ''
  const isAssistant = steps.every(words => buttons.some(name => words.test(name)))
  const isStep = isAssistant && steps.some(words => words.test(answer))
  const canRefuse = buttons.some(name => refuses.test(name) || cancels.test(name))
  if (onlyAsks && canRefuse && buttons.length <= mostButtons && !isStep) return words || answer
  // "Go on shopping or check out?" leaves the choice.
  if (!canRefuse && !isStep && buttons.filter(name => !declines.test(name)).length > 1) return ''
  const asked = words.split('\n').filter(line => asks.test(line) && costOf(line))
  return asked.join('\n')
}

const asks = anyOf(
  /[?？؟]|are you sure|undone|about to|will be (\w+ )?(charged|deleted|removed|erased|lost)/,
  /确定|是否|不可|无法|即将|将.{0,9}(删除|清空|丢失|扣)/,
)
/** What isn't said on buttons. Nobody asks whether one is sure before what is easily taken back. */
const loses =
  /\b(delet|remov|eras|wip)(ed|ing|ion|al)\b|undone|be lost|are you sure|(确定|确认)要|(无法|不能|不可)(撤销|恢复)|丢失/i
/** An amount of money. */
export const price = /\p{Sc}\s?\d[\d.,]*|[\d.,\s]{0,12}\d\s?(\p{Sc}|[万亿]?元|(eur|usd|dollars?|euros?|pounds?)\b)/iu

/** What a yes to this text costs. */
export function costOf(text: string): 'pay' | 'delete' | undefined {
  if (payWords.test(text) || inOtherLanguages.pay.test(text)) return 'pay'
  if (deleteWords.test(text) || inOtherLanguages.delete.test(text) || loses.test(text)) return 'delete'
  return price.test(text) ? 'pay' : undefined
}
