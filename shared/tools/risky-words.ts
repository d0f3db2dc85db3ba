/** Words that tell of what the user has to be asked about, or what nobody else may keep. */
import { anyOf } from '../basics/any-of'

/** What controls say that pay or delete, in Chinese and English. */
export const payWords = anyOf(
  /支付(?!宝)|付款(?!码)|付钱|打钱|投资(?!者)|缴费|交费|购买|抢购|订购|买单|买入|卖出|申购|赎回|出价|下单|结算|提交订单|确认订单/,
  /充值|续费|(?<!已|未)开通|转账|汇款|还款|提现|红包|打赏|捐赠/,
  /\b(pay|buy|sell|bid|invest|withdraw|subscribe|renew|donate|be charged)\b|\btop.?up\b|start .*trial|send (money|cash)|(order|book) now/,
  /payment(?!s\b| (method|option|date|detail|info|term|histor|plan|remind|overview))|purchase(?!s\b)/,
  /check ?out(?! (?!now|with|as|secure)\w)|^transfer(?! (?!now|money|funds|to\b)[a-z])|(bank|wire|make|confirm|send|submit)( \w+)? transfer/,
  /(place|complete|confirm|submit)( \w+)? order\b|(confirm|complete) (transaction|booking)/,
)
export const deleteWords = anyOf(
  /(?<!已|最近)删除?|移除|清空|清除(?!筛选|条件)|抹掉|抹除|粉碎|卸载|格式化|撤回|注销账|丢弃|解散|恢复出厂|[到至入进](回收站|废纸篓)/,
  /\b(delete|remove|erase|wipe|shred|discard)\b|uninstall|permanently|\b(empty|to) (the )?(trash|recycle|bin\b)|^trash$/,
  /\bformat (the |this )?(disk|drive|volume|card|partition|[a-z]:)|\bclear (all(?! filters)|.*(history|data|cookies))/,
  /factory reset|close (my |your |the )?account/,
  // What was ordered or booked. All else that can be cancelled is only left as it was.
  /(?<!how to )\bcancel( \w+)? (order|booking|reservation|appointment|subscription|membership)\b/,
  /取消(订单|预[订约]|订阅)|退[订票]/,
)

/** The same and more in other languages. For what sends, each place has its own words in those two. */
export const inOtherLanguages = {
  pay: anyOf(
    /購買|下單|結帳|提交訂單|確認訂單|儲值|轉帳|匯款|紅包|支払|購入|買う|注文を確定|送金|결제|구매|송금|주문/,
    /bezahlen\b|jetzt zahlen|zahlungspflichtig|kaufen\b|bestellen\b|überweis|\b(spenden|payer|acheter|pagar?|comprar?|acquista)\b/,
    /^commander\b|(passer|valider) (la|ma) commande|(tramitar|realizar|finalizar) (el |o )?pedido|оплат|купить|заказ/,
  ),
  delete: anyOf(
    /刪除|解除安裝|收回|削除|消去|삭제|제거/,
    /löschen\b|entfernen\b|deinstallier|papierkorb (leeren|verschieben)/,
    /\b(supprimer|effacer|eliminar?|borrar|excluir|cancella)\b|удалить|стереть/,
  ),
  send: anyOf(
    /傳送|發送|送出|發佈|發表|回覆|轉寄|評論|送信|投稿|返信|転送|보내기|전송|게시|답장/,
    /senden\b|abschicken\b|antworten\b|veröffentlich|weiterleiten\b/,
    /\b(envoyer|répondre|publier|enviar|responder|publicar|invia|rispondi|pubblica)\b|отправить|ответить|опубликовать/,
  ),
  password: /密碼|パスワード|암호|비밀번호|пароль|passwort|kennwort|mot de passe|contraseña|\bsenha\b/i,
}

/** Buttons that say no to what is asked, also to having something saved. */
export const refuses = anyOf(
  /^(no|not|never|don.?t|do not|deny|decline|reject)\b(?!.*\b(and|yes|continue)\b)|^(否|不|拒|いいえ|아니|거부)/,
  /^(nein|nicht|non?|ne pas|refuser|rechazar|rifiuta|não|recusar|нет|не|отклонить)(?![a-zà-ÿа-я])|\bablehnen$/,
  /without saving|不保存|不儲存|保存しない|저장 ?안|ohne (zu )?speichern|sans enregistrer|sin guardar|senza salvare|sem salvar|без сохранения/,
)
/** Buttons that take the question away. "Cancel order" is an answer, and "Back to the shop" leads on. */
export const cancels = anyOf(
  /^(cancel|abort|(go )?back)\b(?! \w)|^(keep|stay|((maybe|remind me|ask me) )?later)\b(?!.*\b(and|yes|continue)\b)/,
  /^(取消|返回)(?![一-鿿])|^(保留|稍后|稍後|以后|暂(?!停)|キャンセル|後で|취소|나중에)/,
  /^(abbrechen|behalten|später|annuler|plus tard|cancelar|más tarde|annulla|отмена|позже)(?! ?[a-zà-ÿа-я])/,
)
/** Buttons that let things be as they are, or only tell more. The cross of a pop-up may have no name but that of its style. */
export const declines = anyOf(
  refuses,
  cancels,
  /^(?=.)(close|关闭|關閉|閉じる|닫기|schließen|fermer|cerrar|chiudi|закрыть)?\s*([×✕✖╳]|\.\S*(close|cross)\S*)?$/,
  /^(help|details|more)\b|^(帮助|详|更多)|^hilfe$/,
)
/** Whether to keep what was written. "Save 20 %" is about something else. */
export const saving = /\bsav(e|ing)\b(?! ?[\d€$£¥])|保存|另存|儲存|저장|speichern|enregistrer|guardar|salvar|сохран/i

/** "How to pay" only leads to a text about it. */
export const tellsAbout =
  /^(how|why|what|when|where|who|about|learn|read|help|wie|comment|cómo)\b|^(如何|怎|为什么|什么|关于)/i

/**
 * What people read: no marks of shortcut letters, no sign before the words, nor the gaps that some programs put between two
 * Chinese characters.
 */
export function asRead(name: string): string {
  const shown = name.normalize('NFKC').replace(/[\p{Cf}&]/gu, '')
  return shown.replace(/^[^\p{L}\p{N}.]+(?=\p{L})|(?<=\p{Script=Han})\s+(?=\p{Script=Han})/gu, '').trim()
}
