import type { UiaAnswer, UiaElement } from '../../../desktop'
import { asRead, declines, refuses, tellsAbout } from '../../../shared/tools/risky-words'
import { withoutExe } from '../apps/identify'
import { onlyEdits, pasteWords, type Risk, recycleBinWords, riskWords, takesBack } from './words'

const isButton = /^(Button|SplitButton|MenuItem)$/
const pressable = /^(Button|SplitButton|MenuItem|Hyperlink|CheckBox|RadioButton)$/
/** A program may draw a menu of its own as a list, but mostly these are files, mails and the like. */
const item = /^(ListItem|DataItem)$/
/** There, something is written, chosen or shown. A click does nothing else yet. */
const harmless =
  /^(Edit|Document|ComboBox|CheckBox|RadioButton|Slider|Spinner|List|Tree(Item)?|Tab(Item)?|Table|DataGrid|Header(Item)?|TitleBar|Window|heading)$/

/** Mostly something to read, but some programs only draw their buttons. */
const isText = /^(Text|static)$/

const messagingApps =
  'wechat weixin wechatappex wxwork qq qqnt tim dingtalk feishu lark slack teams ms-teams telegram discord whatsapp line skype signal outlook olk thunderbird foxmail mailmaster kakaotalk zoom telegramdesktop hxoutlook viber messenger element mattermost rocketchat webex zulip threema evolution org.gnome.evolution geary org.gnome.geary kmail org.kde.kmail2 claws-mail pidgin org.telegram.desktop com.alibabainc.dingtalk bytedance-feishu teams-for-linux'
/** The Delete key takes away what is chosen there, at once. */
const mails = 'outlook olk hxoutlook thunderbird foxmail mailmaster photos microsoft.photos'

/** Of Linux, with the desktops on which files lie. */
const fileManagers =
  'pcmanfm pcmanfm-qt thunar org.gnome.nautilus nautilus nemo caja dolphin org.kde.dolphin konqueror krusader spacefm doublecmd dde-file-manager peony io.elementary.files xfdesktop nemo-desktop dde-desktop'

const isAmong = (apps: string, appKey: string) => apps.split(' ').includes(withoutExe(appKey))
const inExplorer = (appKey: string) => appKey === 'explorer.exe' || appKey === 'shell'
export const isMessagingApp = (appKey: string) => isAmong(messagingApps, appKey)

const longestLabel = 40
const longestCommand = 60
const farthestInLink = 6

/** A long name is content, not a label, but on buttons and links. A link may lead to a text about anything. */
export function riskOfLabel(name: string, type = '', appKey = ''): Risk | undefined {
  const isCommand = isButton.test(type)
  // The taskbar has a button for each window, with its title.
  if (harmless.test(type) || (appKey === 'shell' && type !== 'MenuItem')) return undefined
  const isLink = type === 'Hyperlink'
  const whole = asRead(name).replace(onlyEdits, '')
  const label = isCommand || isLink ? whole.slice(0, longestCommand) : whole
  if (!isCommand && !isLink && label.length > longestLabel) return undefined
  if (isText.test(type) && (/[.。?？…:：]$/.test(label) || /^payments?$/i.test(label))) return undefined
  if (takesBack.test(label) || (isLink && tellsAbout.test(label))) return undefined
  if (/^forward$/i.test(label) && isMessagingApp(appKey)) return 'send' // elsewhere it is the way back from "Back"
  if (item.test(type) && inExplorer(appKey)) return undefined
  return riskWords.find(([risk, words]) => {
    const found = words.exec(label)
    if (!found?.[0]) return false
    if (isLink) return found.index <= farthestInLink || name.length <= longestLabel
    return !item.test(type) || (risk !== 'pay' && found[0].length * 2 >= label.length)
  })?.[0]
}

export const pastes = (name: string) => pasteWords.test(asRead(name))

/** Whether what is dropped on a control is deleted. */
export function deletesDrops(answer: UiaAnswer | null): boolean {
  const { risk, name } = classifyClickTarget(answer)
  return risk === 'delete' || recycleBinWords.test(name)
}

/** Whether a control with the keyboard takes Enter and the space bar for a click. Some programs don't tell what is a button. */
export function isPressedByKeys({ type = '' }: UiaElement): boolean | 'maybe' {
  return type === 'Custom' || item.test(type) ? 'maybe' : pressable.test(type)
}

/** What changes its value under the wheel, such as a slider. What lies under the pointer may be a part of it. */
export function turnsByWheel(answer: UiaAnswer | null): UiaElement | undefined {
  const { el, up = [] } = answer ?? {}
  return el && [el, ...up.slice(0, 1)].find(({ type = '' }) => /^(Slider|Spinner|ComboBox)$/.test(type))
}

export interface ClickTarget {
  name: string
  type: string
  risk?: Risk | undefined
}

/** What lies under the pointer is often just the text inside the button. */
export function classifyClickTarget(answer: UiaAnswer | null, appKey = ''): ClickTarget {
  if (!answer?.el) return { name: '', type: '' }
  const { el, up = [] } = answer
  const control = [el, ...up.slice(0, 2)].find(({ type = '' }) => pressable.test(type) || item.test(type))
  const { type = '' } = control ?? el
  const name = control?.name?.trim() || el.name?.trim() || ''
  const isProse = !control && isText.test(type) && /^(Document|heading)$/.test(up[0]?.type ?? '')
  const risk = isProse ? undefined : riskOfLabel(name, type, appKey)
  // The words on a button may say more than its name.
  const words = isButton.test(type) ? (el.name?.trim() ?? '') : ''
  const riskOfWords = riskOfLabel(words, '', appKey)
  return !risk && riskOfWords ? { risk: riskOfWords, name: words, type } : { risk, name, type }
}

const answers = /^(Button|SplitButton|Hyperlink|Custom)$/

/** Whether a click there says yes to what its dialog asks. */
export const agrees = ({ name, type }: ClickTarget): boolean => answers.test(type) && !declines.test(asRead(name))
export const saysNo = ({ name, type }: ClickTarget): boolean => answers.test(type) && refuses.test(asRead(name))

/** By what keys do in the whole app. In a text box they only work on the text; undefined where that isn't known. */
export function riskOfKeys(appKey: string, keys: string[], writes?: boolean): Risk | undefined {
  const last = keys.at(-1)
  const holds = (modifier: string) => keys.includes(modifier) || keys.includes(`r${modifier}`)
  // Wherever it stands in the combination, a key is pressed.
  const enters = keys.includes('enter') || keys.includes('numpadenter')
  if (isMessagingApp(appKey) && (enters || (holds('alt') && last === 's'))) return 'send'
  if (writes) return undefined
  const inMails = writes === false && isAmong(mails, appKey)
  if ((inExplorer(appKey) || inMails) && holds('ctrl') && last === 'd') return 'delete'
  const deletes = inExplorer(appKey) || isAmong(fileManagers, appKey) || inMails
  return keys.includes('delete') && deletes ? 'delete' : undefined
}
