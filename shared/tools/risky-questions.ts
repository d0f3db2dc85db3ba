/** What a question asks the user for, as one tells by its whole phrases. A "Yes" under it pays, deletes or sends. */
import { anyOf } from '../basics/any-of'
import { asRead, declines, refuses } from './risky-words'

export type QuestionRisk = 'pay' | 'delete' | 'send'

const phrases: [QuestionRisk, RegExp][] = [
  [
    'pay',
    anyOf(
      /\b(pay|buy|sell|subscribe|donate|charged|billed|trial)\b|will cost|(total|amount|sum|gesamt|summe|montant|合计|总计|总额|应付)\D*\d/,
      /\b(make|confirm|authori[sz]e|complete|send) (\w+ )?(payment|purchase|transfer)|payment of|(place|confirm|complete) (\w+ )?order/,
      /支付|付款|缴费|购买|买入|卖出|下单|(提交|确认)订单|扣款|扣除|转出|充值|续费|转账|汇款|还款|提现|打赏|捐赠|購買|下單|訂單|轉帳|支払|購入|注文|送金|결제|구매|송금|주문/,
      /bezahlen|kaufen\b|bestellen\b|überweis|\b(payer|acheter|pagar|comprar|pagare|acquistare)\b|оплат|купить|заказ/,
    ),
  ],
  [
    'delete',
    anyOf(
      /\b(delet|eras|wip)(e|es|ed|ing|ion|ure)\b|\b(remov|discard|shred)\w*|uninstall|permanently|destroy|throw .*away|\b(to|empty) the (recycle|trash|bin)/,
      /\bformat (the |this )?(disk|drive|volume|card|partition|[a-z]:)|factory reset|reset (this|your|the) (pc|computer|device)/,
      /(can.?not|can.t) be (undone|recovered|restored)|irreversibl|\b(data|files?|everything) .*will be lost/,
      /\bclear .*(history|data|cache)|close (your|the|this) account/,
      /删除|移除|清空|清除|抹掉|粉碎|卸载|格式化|注销|丢弃|放弃(更改|修改)|(无法|不能|不可)(撤销|恢复)|丢失|回收站|废纸篓|刪除|解除安裝|削除|消去|삭제|제거/,
      /löschen|gelöscht|entfern|deinstallier|papierkorb|supprim|effac|corbeille|\beliminar|borrar|papelera|excluir|lixeira|cancellare|cestino|удал|стереть|ごみ箱|휴지통/,
    ),
  ],
  [
    'send',
    anyOf(
      /\b(sends?|sent|sending|post|publish|submit|forward) (?!.*\bprinter)|发送|发出|发布|发表|提交|转发|群发/,
      /傳送|發送|發佈|送信|投稿|전송|게시|senden|gesendet|veröffentlich|\b(envoyer|publier|enviar|publicar|inviare)\b|отправ|опублик/,
    ),
  ],
]

/** They bring back what was deleted, or stop what was sent. */
export const takesBack = /(^|\b(to|you) )(undo|restore|recover)\b|(?<!无法|不能|不可)(撤销|恢复(?!出厂)|还原)/i

/** What an editor takes away can be brought back by it. */
export const onlyEdits =
  /(remov|delet|discard|eras)\w* (all )?(the )?(\w+ )?(format|filter|highlight|background|border|bullet|row|column|line)\w*|(删除|移除|清除)(行|列|背景|格式|边框)/gi

/** Whether to write down what was changed. "Want to save 20 %?" asks for something else. */
const saving = anyOf(
  /\bsave (as|the|your|this|these|it|all|any|changes|before|file)|\bsave\s*["“‘'?]|\b(save|saving)$|保存|另存|儲存|저장/,
  /speichern|enregistrer|guardar|salvar|сохранить/,
)
/** Sentences about a file that is written. Its name may say anything. */
const aboutSaving = anyOf(
  saving,
  /\b(to|you|don.?t) (save|replace)\b(?! ?[\d€$£¥])|\breplace (the|your|this|these|it)\b|already exists|替换|覆盖|已存在|已经存在|取代/,
  /ersetzen|existiert bereits|remplacer|existe d[ée]j|reemplazar|ya existe|substituir|заменить|上書き|덮어/,
)

/** What is lost with the answer unless it saves. */
const unsaved = /\bchanges .*will be lost|unsaved changes/i

/** Somebody asks, or is about to do it. */
export const asks = /[?？؟]|are you sure|undone|about to|确定|是否|不可|无法|即将/i

/** An amount of money. */
export const price = /\p{Sc}\s?\d|\d\s?(\p{Sc}|[万亿]?元|(eur|usd|dollars?|euros?|pounds?)\b)/iu

/** What is quoted says nothing about the question, nor do names of files. */
const names = /["“「『«][^"”」』»]*["”」』»]|(?<=\s)'[^']*'|[\w-]+\.[a-z]\w{1,4}\b/gi
const sentenceEnd = /(?<=[.?!])\s+|(?<=[。？！])|\n/

export interface AnswerRisk {
  risk: QuestionRisk
  /** The sentence that tells of it. */
  about: string
}

/** What somebody does who gives this answer to the question. Who wants no questions isn't asked about unsaved changes. */
export function riskOfAnswer(answer: string, question: string, isFree = false): AnswerRisk | undefined {
  const name = asRead(answer)
  const sentences = question
    .normalize('NFKC')
    .replace(/\p{Cf}/gu, '')
    .split(sentenceEnd)
    .map(sentence => sentence.trim())
  if (refuses.test(name)) {
    const about = [name, ...sentences.filter(sentence => asks.test(sentence))].find(text => saving.test(text))
    return about ? { risk: 'delete', about } : undefined // what isn't saved is lost
  }
  if (declines.test(name)) return undefined
  const said = sentences.filter(sentence => !aboutSaving.test(sentence) && !takesBack.test(sentence))
  for (const [risk, words] of phrases) {
    if (risk === 'delete' && saving.test(name)) continue
    const says = (sentence: string) => words.test(sentence) || (risk === 'delete' && !isFree && unsaved.test(sentence))
    const about = said.find(sentence => says(sentence.replace(names, ' ').replace(onlyEdits, ' ')))
    if (about) return { risk, about }
  }
  return undefined
}
