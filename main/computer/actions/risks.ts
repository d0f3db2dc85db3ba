import type { UiaAnswer } from '../../../desktop'
import { anyOf } from '../../../shared/any-of'
import { withoutExe } from '../apps/identify'

/** Steps that the user is asked about first. */
export type Risk = 'pay' | 'delete' | 'send'

/** By a control's name; the first that fits counts. */
const riskWords: [Risk, RegExp][] = [
  [
    'pay',
    anyOf(
      /支付|付款|付钱|购买|下单|结算|提交订单|确认订单|充值|转账|汇款|红包|打赏|捐赠/,
      /\b(pay|buy)\b|payment|purchase|check ?out|place order|order now|transfer|donate|top.?up/,
    ),
  ],
  [
    'delete',
    anyOf(
      /删除|移除|清空|卸载|格式化|撤回|移动?[到至](回收站|废纸篓)/,
      /\b(delete|remove|erase|format)\b|uninstall|permanently|(empty|move to) (the )?(trash|recycle)/,
    ),
  ],
  ['send', anyOf(/发送|发出|发布|发表|提交|回复|转发|评论|群发/, /\b(send|post|reply)\b|publish|submit|forward|tweet/)],
]

export const recycleBinWords = /回收站|資源回收筒|垃圾桶|废纸篓|recycle ?bin|\btrash\b/i

const clickableTypes =
  /^(Button|SplitButton|MenuItem|Hyperlink|ListItem|TabItem|TreeItem|CheckBox|RadioButton|DataItem)$/

const messagingApps =
  'wechat weixin wechatappex wxwork qq qqnt tim dingtalk feishu lark slack teams ms-teams telegram discord whatsapp line skype signal outlook olk thunderbird foxmail mailmaster kakaotalk zoom telegramdesktop'

/** Of Linux, with the desktops on which files lie. */
const fileManagers =
  'pcmanfm pcmanfm-qt thunar org.gnome.nautilus nautilus nemo caja dolphin org.kde.dolphin konqueror krusader spacefm doublecmd dde-file-manager peony io.elementary.files xfdesktop nemo-desktop dde-desktop'

const isAmong = (apps: string, appKey: string) => apps.split(' ').includes(withoutExe(appKey))
export const isMessagingApp = (appKey: string) => isAmong(messagingApps, appKey)

/** A long name is content, not a button's label. */
export function riskOfLabel(name: string): Risk | undefined {
  return name.trim().length > 40 ? undefined : riskWords.find(([, words]) => words.test(name))?.[0]
}

/** What lies under the pointer is often just the text inside the button. */
export function classifyClickTarget(answer: UiaAnswer | null): { risk: Risk | undefined; name: string } {
  if (!answer?.el) return { risk: undefined, name: '' }
  const { el, up = [] } = answer
  const control = [el, ...up.slice(0, 2)].find(({ type = '' }) => clickableTypes.test(type))
  const name = control?.name?.trim() || el.name?.trim() || ''
  return { risk: riskOfLabel(name), name }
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
