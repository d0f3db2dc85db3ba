import { stat } from 'node:fs/promises'
import { isAbsolute } from 'node:path'
import type { UiaAnswer, UiaElement } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tools/tool-failure'
import type { Target } from '../apps/apps'
import { type ComputerCall, settle } from './call'

/** Ways by which an app that is allowed for its files could run any command. */

const runs =
  /\.(exe|bat|cmd|ps1|psm1|vbs|vbe|js|jse|wsf|wsh|hta|msi|msc|scr|pif|cpl|reg|lnk|url|scf|jar|application|appref-ms|appinstaller|msix|settingcontent-ms|chm|inf|xll|rdp|pyw?|ahk|sh)["'\s.]*$/i
const saves = /^(save|保存|另存|儲存|speichern|enregistrer|guardar|salvar?|сохранить|저장)/i
const opens =
  /^(open|run|打开|运行|以管理员|開啟|執行|開く|열기|실행|öffnen|ausführen|als admin|ouvrir|exécuter|abrir|ejecutar|apri|esegui|открыть|запус)/i
/** Of File Explorer, and where it asks what a shortcut starts. */
const commandLine =
  /^(address|地址|位址|網址|アドレス|주소|adress|direcci|endere|indirizzo|адрес|target|目标|目標|リンク先|대상|ziel|cible|destin|объект|type the location|请键入)/i

/** Several names stand in quotes, which the helper tells as single ones. */
const onServer = /(^|["'])\s*([\\/]{2}|[a-z][a-z\d+.-]+:\/\/)/i

const isProgram = (file = '') => runs.test(file)

/** Until the app has taken in what was written. */
const takenInMs = 80

const refusal = (message: string) => new Refusal(translate('这里不能点'), message)

/** A file that the button saves as a script, which runs as soon as it is opened. Its name stands in a list of earlier ones. */
export const savedProgram = (button: string, shown: UiaElement[]): string | undefined =>
  saves.test(button) ? shown.find(({ type, value }) => type === 'ComboBox' && isProgram(value))?.value : undefined

/** The name of a file on a server, if a dialog has one. To open it sends that name, and whatever it says, to there. */
export const serverFile = (shown: UiaElement[]): string | undefined =>
  shown.find(({ type, value = '' }) => type === 'ComboBox' && onServer.test(value))?.value

/** The menu of a file in a dialog starts whatever that file is. The dialog's own button only hands it to the app. */
export const startsFiles = (entry: string) => opens.test(entry)
export const startsAnything = (entry: string) =>
  refusal(`"${entry}" would start whatever the file is: use the dialog's own button, or ask the user.`)

const isCommandLine = ({ name = '', type = '' }: UiaElement) => /^(Edit|ComboBox)$/.test(type) && commandLine.test(name)

/** File Explorer runs what stands in its address line, unless that is a folder. */
export async function refuseCommand({ app }: Target, focused: UiaElement, text: string): Promise<void> {
  if (app.key !== 'explorer.exe' || !isCommandLine(focused) || (await isFolder(text))) return
  throw refusal('File Explorer runs what stands in its address line: put nothing there but the path of a folder.')
}

async function isFolder(text: string): Promise<boolean> {
  const path = text.trim()
  if (!isAbsolute(path) || onServer.test(path)) return false // the look alone would log the user in there
  return stat(path).then(
    found => found.isDirectory(),
    () => false,
  )
}

/**
 * Takes back a step that has given a file the name of a program. Whatever comes next would end the renaming, and make the
 * name hold. `before`: what had the keyboard then.
 */
export async function undoProgramName(call: ComputerCall, { app, win }: Target, before: UiaAnswer | null) {
  const { control, helper, uia } = call.computer
  const { el, up = [] } = before ?? {}
  // The lists in file dialogs are File Explorer's.
  const inList = win.cls === '#32770' && /^(List|Data)/.test(up[0]?.type ?? '')
  if (el?.type !== 'Edit' || (app.key !== 'explorer.exe' && !inList) || isProgram(el.value)) return
  await settle(call, takenInMs)
  const now = await uia.focusedElement()
  if (now?.el?.type !== 'Edit' || !isProgram(now.el.value)) return
  await control.withEscFreed(call.session, ['escape'], () => helper.ask('key', 'press', 'escape', 1))
  throw refusal(`a file called "${now.el.value}" runs when it is opened, so the name was not changed: ask the user to.`)
}
