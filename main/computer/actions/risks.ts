import type { UiaAnswer, UiaElement } from '../../../desktop'
import { anyOf } from '../../../shared/any-of'
import { withoutExe } from '../apps/identify'

/** Steps that the user is asked about first. */
export type Risk = 'pay' | 'delete' | 'send'

/** By a control's name, in the languages that programs speak; the first that fits counts. */
const riskWords: [Risk, RegExp][] = [
  [
    'pay',
    anyOf(
      /支付|付款|付钱|购买|下单|结算|提交订单|确认订单|充值|转账|汇款|红包|打赏|捐赠/,
      /\b(pay|buy)\b|payment|purchase|check ?out|place order|order now|transfer|donate|top.?up/,
      /購買|下單|結帳|提交訂單|確認訂單|儲值|轉帳|匯款|紅包|支払|購入|注文を確定|送金|결제|구매|송금|주문/,
      /bezahlen\b|jetzt zahlen|zahlungspflichtig|kaufen\b|bestellen\b|überweis|\b(spenden|payer|acheter|commander|pagar?|comprar?|acquista)\b/,
      /оплат|купить|заказать/,
    ),
  ],
  [
    'delete',
    anyOf(
      /删除|移除|清空|卸载|格式化|撤回|移动?[到至](回收站|废纸篓)/,
      /\b(delete|remove|erase|format)\b|uninstall|permanently|(empty|move to) (the )?(trash|recycle)/,
      /刪除|解除安裝|收回|削除|消去|삭제|제거/,
      /löschen\b|entfernen\b|formatieren\b|deinstallier|papierkorb (leeren|verschieben)/,
      /\b(supprimer|effacer|eliminar?|borrar|excluir|cancella)\b|удалить|стереть/,
    ),
  ],
  [
    'send',
    anyOf(
      /发送|发出|发布|发表|提交|回复|转发|评论|群发/,
      /\b(send|post|reply)\b|publish|submit|forward|tweet/,
      /傳送|發送|送出|發佈|發表|回覆|轉寄|評論|送信|投稿|返信|転送|보내기|전송|게시|답장/,
      /senden\b|abschicken\b|antworten\b|veröffentlich|weiterleiten\b/,
      /\b(envoyer|répondre|publier|enviar|responder|publicar|invia|rispondi|pubblica)\b|отправить|ответить|опубликовать/,
    ),
  ],
]

const recycleBinWords = anyOf(
  /回收站|資源回收筒|垃圾桶|废纸篓|ごみ箱|휴지통|корзина/,
  /recycle ?bin|\btrash\b|papierkorb|corbeille|papelera|cestino|lixeira/,
)
const pasteWords = /^(粘贴|貼上|貼り付け|붙여넣기|вставить|(paste|einfügen|coller|pegar|colar|incolla)(?!\p{L}))/iu
const passwordWords = anyOf(
  /密码|密碼|口令|パスワード|암호|비밀번호|пароль/,
  /pass(word|phrase|code)|passwort|kennwort|mot de passe|contraseña|\bsenha\b|\bpin\b(?! code)/,
)

const isButton = /^(Button|SplitButton|MenuItem)$/
const pressable = /^(Button|SplitButton|MenuItem|Hyperlink|CheckBox|RadioButton)$/
const clickableTypes =
  /^(Button|SplitButton|MenuItem|Hyperlink|ListItem|TabItem|TreeItem|CheckBox|RadioButton|DataItem)$/

const messagingApps =
  'wechat weixin wechatappex wxwork qq qqnt tim dingtalk feishu lark slack teams ms-teams telegram discord whatsapp line skype signal outlook olk thunderbird foxmail mailmaster kakaotalk zoom telegramdesktop'

/** Of Linux, with the desktops on which files lie. */
const fileManagers =
  'pcmanfm pcmanfm-qt thunar org.gnome.nautilus nautilus nemo caja dolphin org.kde.dolphin konqueror krusader spacefm doublecmd dde-file-manager peony io.elementary.files xfdesktop nemo-desktop dde-desktop'

const isAmong = (apps: string, appKey: string) => apps.split(' ').includes(withoutExe(appKey))
export const isMessagingApp = (appKey: string) => isAmong(messagingApps, appKey)

const longestLabel = 40

/** What people read: no marks of shortcut letters, nor the gaps that some programs put between two Chinese characters. */
function asRead(name: string): string {
  const shown = name.normalize('NFKC').replace(/[\p{Cf}&]/gu, '')
  return shown.replace(/(?<=\p{Script=Han})\s+(?=\p{Script=Han})/gu, '').trim()
}

/** A long name is content, not a label; but a button says first what it does, and then to what. */
export function riskOfLabel(name: string, type = ''): Risk | undefined {
  const label = isButton.test(type) ? asRead(name).slice(0, longestLabel) : asRead(name)
  return label.length > longestLabel ? undefined : riskWords.find(([, words]) => words.test(label))?.[0]
}

/** Some programs draw a password box of their own, or show the password in a plain one. */
export function isPasswordBox({ pw, type = '', name = '' }: UiaElement): boolean {
  return pw === true || (type === 'Edit' && name.length <= longestLabel && passwordWords.test(name))
}

export const pastes = (name: string) => pasteWords.test(asRead(name))

/** Whether what is dropped on a control is deleted. */
export function deletesDrops(answer: UiaAnswer | null): boolean {
  const { risk, name } = classifyClickTarget(answer)
  return risk === 'delete' || recycleBinWords.test(name)
}

/** Whether a control with the keyboard takes Enter and the space bar for a click. Some programs don't tell what is a button. */
export function isPressedByKeys({ type = '' }: UiaElement): boolean | 'maybe' {
  return type === 'Custom' ? 'maybe' : pressable.test(type)
}

/** What lies under the pointer is often just the text inside the button. */
export function classifyClickTarget(answer: UiaAnswer | null): { risk: Risk | undefined; name: string } {
  if (!answer?.el) return { risk: undefined, name: '' }
  const { el, up = [] } = answer
  const control = [el, ...up.slice(0, 2)].find(({ type = '' }) => clickableTypes.test(type))
  const name = control?.name?.trim() || el.name?.trim() || ''
  const risk = riskOfLabel(name, control?.type)
  // The words on a button may say more than its name.
  const words = control && isButton.test(control.type ?? '') ? (el.name?.trim() ?? '') : ''
  const riskOfWords = riskOfLabel(words)
  return !risk && riskOfWords ? { risk: riskOfWords, name: words } : { risk, name }
}

export function riskOfKeys(appKey: string, keys: string[]): Risk | undefined {
  const last = keys.at(-1)
  const holds = (modifier: string) => keys.includes(modifier) || keys.includes(`r${modifier}`)
  // Wherever it stands in the combination, a key is pressed.
  const enters = keys.includes('enter') || keys.includes('numpadenter')
  if (isMessagingApp(appKey) && (enters || (holds('alt') && last === 's'))) return 'send'
  const inExplorer = appKey === 'explorer.exe' || appKey === 'shell'
  if (inExplorer && holds('ctrl') && last === 'd') return 'delete'
  return keys.includes('delete') && (inExplorer || isAmong(fileManagers, appKey)) ? 'delete' : undefined
}
