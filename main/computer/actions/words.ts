import { anyOf } from '../../../shared/any-of'

/** Steps that the user is asked about first. */
export type Risk = 'pay' | 'delete' | 'send'

/** What programs call them, in the languages that they speak. The first that fits counts. */
export const riskWords: [Risk, RegExp][] = [
  [
    'pay',
    anyOf(
      /支付|付款|付钱|缴费|交费|购买|抢购|买单|下单|结算|提交订单|确认订单|充值|续费|立即开通|转账|汇款|还款|提现|红包|打赏|捐赠/,
      /\b(pay|buy|subscribe)\b|payment(?!s\b| (method|option|date|detail|info|term|histor|plan|remind|overview))|purchase|check ?out|donate|\btop.?up\b|\btransfer( (now|money|funds))?$|(place|complete|confirm|submit)( \w+)? (order|bid)\b/,
      /\b(order|book) now|send (money|cash)/,
      /購買|下單|結帳|提交訂單|確認訂單|儲值|轉帳|匯款|紅包|支払|購入|買う|注文を確定|送金|결제|구매|송금|주문/,
      /bezahlen\b|jetzt zahlen|zahlungspflichtig|kaufen\b|bestellen\b|überweis|\b(spenden|payer|acheter|pagar?|comprar?|acquista)\b/,
      /^commander\b|(passer|valider) (la|ma) commande|(tramitar|realizar|finalizar) (el |o )?pedido|оплат|купить|заказ/,
    ),
  ],
  [
    'delete',
    anyOf(
      /删除|移除|清空|清除(?!.*格式)|抹掉|抹除|粉碎|卸载|格式化|撤回|注销账|[移放]动?[到至入]?(回收站|废纸篓)/,
      /\b(delete|remove|erase|wipe|shred|discard)\b|uninstall|permanently|(empty|move to) (the )?(trash|recycle)/,
      /\bformat (the |this )?(disk|drive|volume|card|partition|[a-z]:)|\bclear (all|.*(history|data|cookies))|factory reset/,
      /刪除|解除安裝|收回|削除|消去|삭제|제거/,
      /löschen\b|entfernen\b|deinstallier|papierkorb (leeren|verschieben)/,
      /\b(supprimer|effacer|eliminar?|borrar|excluir|cancella)\b|удалить|стереть/,
    ),
  ],
  [
    'send',
    anyOf(
      /发送|发出|发布|发表|提交|回复|转发|评论|群发/,
      // Not "Post code", nor what moves a picture to the back, nor a menu of places.
      /\b(post(?!.?(code|al|proces))|reply)\b|\bsend\b(?! to$| (to )?back)|publish|submit|forward (to|.*(message|mail))|tweet/,
      /傳送|發送|送出|發佈|發表|回覆|轉寄|評論|送信|投稿|返信|転送|보내기|전송|게시|답장/,
      /senden\b|abschicken\b|antworten\b|veröffentlich|weiterleiten\b/,
      /\b(envoyer|répondre|publier|enviar|responder|publicar|invia|rispondi|pubblica)\b|отправить|ответить|опубликовать/,
    ),
  ],
]

/** What dialogs say besides, in whole sentences. */
export const questionWords: [Risk, RegExp][] = [
  [
    'pay',
    anyOf(
      /[€$£¥₩₹₽]\s?\d|\d\s?([€£¥₩₹₽元円원]|(usd|eur|gbp|cny|rmb|dollars?|euros?)\b)|\b(pay|buy|subscribe|donate|charged|billed)\b/,
      /\b(make|confirm|authori[sz]e|complete|send) (\w+ )?(payment|purchase|transfer)|payment of|(place|confirm|complete) (\w+ )?order/,
      /支付|付款|缴费|购买|下单|订单|充值|续费|转账|汇款|还款|提现|打赏|捐赠|購買|下單|訂單|轉帳|支払|購入|注文|送金|결제|구매|송금|주문/,
      /bezahlen|kaufen\b|bestellen\b|überweis|\b(payer|acheter|pagar|comprar|pagare|acquistare)\b|оплат|купить|заказ/,
    ),
  ],
  [
    'delete',
    anyOf(
      /\b(delet|eras|wip)(e|es|ed|ing)\b|\b(remove|discard|shred)(s|d|ed|ing)?\b|\bremoving\b|uninstall|permanently|\b(to|empty) the (recycle|trash|bin)/,
      /\bformat (the |this )?(disk|drive|volume|card|partition|[a-z]:)|factory reset/,
      /删除|移除|清空|抹掉|粉碎|卸载|格式化|注销|回收站|废纸篓|刪除|解除安裝|削除|消去|삭제|제거/,
      /löschen|gelöscht|entfern|deinstallier|papierkorb|supprim|effac|\beliminar|borrar|excluir|cancellare|удал|стереть/,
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

/** Buttons that let things be as they are, or only tell more. */
export const declines = anyOf(
  /^(no|cancel|close|abort|stop|pause|back|keep|skip|later|not now|don.?t|do not|never|help|details|more|show|hide|browse)\b/,
  /^(否|不|取消|关闭|返回|保留|跳过|稍后|以后|暂|帮助|详|查看|更多|關閉|稍後|いいえ|キャンセル|閉じる|아니|취소|닫기)/,
  /^(nein|abbrechen|schließen|nicht|behalten|hilfe|non?|annuler|fermer|cancelar|cerrar|annulla|chiudi|нет|отмена|закрыть)(?![a-zà-ÿа-я])/,
)

export const recycleBinWords = anyOf(
  /回收站|資源回收筒|垃圾桶|废纸篓|ごみ箱|휴지통|корзина/,
  /recycle ?bin|\btrash\b|papierkorb|corbeille|papelera|cestino|lixeira/,
)
export const pasteWords =
  /^(粘贴|貼上|貼り付け|붙여넣기|вставить|(paste|einfügen|coller|pegar|colar|incolla)(?!\p{L}))/iu
export const passwordWords = anyOf(
  /密码|密碼|口令|パスワード|암호|비밀번호|пароль/,
  /pass(word|phrase|code)|passwort|kennwort|mot de passe|contraseña|\bsenha\b|\bpin\b(?! code)/,
)
export const showWords = anyOf(
  /显示|查看|复制|顯示|複製|表示|コピー|표시|복사|показать|копировать/,
  /\b(show|reveal|display|view|unmask|copy)\b|anzeigen|einblenden|kopieren|afficher|copier|mostrar?\b|copiar/,
)
