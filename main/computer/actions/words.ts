import { anyOf } from '../../../shared/basics/any-of'
import { deleteWords, inOtherLanguages, payWords } from '../../../shared/tools/risky-words'

/** Steps that the user is asked about first. */
export type Risk = 'pay' | 'delete' | 'send' | 'save'

/** What programs call them, in the languages that they speak. The first that fits counts. */
export const riskWords: [Risk, RegExp][] = [
  ['pay', anyOf(payWords, inOtherLanguages.pay)],
  ['delete', anyOf(deleteWords, inOtherLanguages.delete)],
  [
    'send',
    anyOf(
      /(?<!已)发送(?!\/)|发出|发布(?!日期|时间)|发表|提交(?!更改|历史|记录)|回复|转发|(?<!新建|插入|显示)评论|群发/,
      // Not "Post code", nor what moves a picture to the back, nor a menu of places.
      /\b(post(?!.?(code|al|proces|it\b))|reply)\b|\bsend\b(?! to$| (to )?back|\/)|publish|submit|forward (to|.*(message|mail))|tweet/,
      inOtherLanguages.send,
    ),
  ],
]

/** What dialogs say besides, in whole sentences. */
export const questionWords: [Risk, RegExp][] = [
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
      /(can.?not|can.t) be (undone|recovered|restored)|irreversibl|\b(data|files?|everything) .*will be lost|\bclear .*(history|data|cache)|close (your|the|this) account/,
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

/** Sentences about a file that is written. Its name may say anything. */
export const aboutSaving = anyOf(
  /\b(to|you) (save|replace)\b|\b(save|replace) (the|your|this|these|it)\b|already exists|保存|另存|替换|覆盖|已存在|已经存在|儲存|取代/,
  /speichern|ersetzen|existiert bereits|enregistrer|remplacer|existe d[ée]j|guardar|reemplazar|ya existe|salvar?\b|substituir|сохранить|заменить|上書き|덮어/,
)

export const recycleBinWords = anyOf(
  /回收站|資源回收筒|垃圾桶|废纸篓|ごみ箱|휴지통|корзина/,
  /recycle ?bin|\btrash\b|papierkorb|corbeille|papelera|cestino|lixeira/,
)
export const pasteWords =
  /^(粘贴|貼上|貼り付け|붙여넣기|вставить|(paste|einfügen|coller|pegar|colar|incolla)(?!\p{L}))/iu
export const passwordWords = anyOf(/密码|口令|pass(word|phrase|code)|\bpin\b(?! code)/, inOtherLanguages.password)
export const showWords = anyOf(
  /显示|查看|复制|顯示|複製|表示|コピー|표시|복사|показать|копировать/,
  /\b(show|reveal|display|view|unmask|copy)\b|anzeigen|einblenden|kopieren|afficher|copier|mostrar?\b|copiar/,
)
