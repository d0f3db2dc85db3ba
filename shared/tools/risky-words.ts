/** Words that tell of what the user has to be asked about, or what nobody else may keep. */
import { anyOf } from '../basics/any-of'

/** What buttons and fields say, beside Chinese and English, for which each place has its own. */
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

/** What people read: no marks of shortcut letters, nor the gaps that some programs put between two Chinese characters. */
export function asRead(name: string): string {
  const shown = name.normalize('NFKC').replace(/[\p{Cf}&]/gu, '')
  return shown.replace(/(?<=\p{Script=Han})\s+(?=\p{Script=Han})/gu, '').trim()
}
