import { stat } from 'node:fs/promises'
import type { UiaElement } from '../../../desktop'
import { translate } from '../../../shared/texts/translate'
import { Refusal } from '../../../shared/tool-failure'

/** Ways by which an app that is allowed for its files could run any command. */

const runs =
  /\.(exe|bat|cmd|ps1|psm1|vbs|vbe|js|jse|wsf|wsh|hta|msi|msc|scr|pif|cpl|reg|lnk|url|scf|jar|application|appref-ms|appinstaller|msix|settingcontent-ms|chm|inf|xll|rdp|pyw?|ahk|sh)["'\s.]*$/i
const saves = /^(save|保存|另存|儲存|speichern|enregistrer|guardar|salvar?|сохранить|저장)/i
const opens =
  /^(open|run|打开|运行|以管理员|開啟|執行|開く|열기|실행|öffnen|ausführen|als admin|ouvrir|exécuter|abrir|ejecutar|apri|esegui|открыть|запус)/i
const addressLine = /^(address|地址|位址|網址|アドレス|주소|adress|direcci|endere|indirizzo|адрес)/i

export const isProgram = (file: string) => runs.test(file)

const refusal = (message: string) => new Refusal(translate('这里不能点'), message)

/** A file that is saved as a script would run as soon as it is opened. Its name stands in a list of earlier ones. */
export function refuseSavedPrograms(button: string, shown: UiaElement[]): void {
  const file = saves.test(button) && shown.find(({ type, value = '' }) => type === 'ComboBox' && isProgram(value))
  if (file) throw refusal(`"${file.value}" is a file that Windows runs when it is opened: ask the user to save it.`)
}

/** The menu of a file in a dialog starts whatever that file is. The dialog's own button only hands it to the app. */
export const startsFiles = (entry: string) => opens.test(entry)
export const startsAnything = (entry: string) =>
  refusal(`"${entry}" would start whatever the file is: use the dialog's own button, or ask the user.`)

export const isAddressLine = ({ name = '', type = '' }: UiaElement) =>
  /^(Edit|ComboBox)$/.test(type) && addressLine.test(name)

export async function isFolder(path: string): Promise<boolean> {
  return stat(path.trim()).then(
    found => found.isDirectory(),
    () => false,
  )
}
