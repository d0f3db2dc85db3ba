import { translate } from '../../../shared/texts/translate'
import { cleanIpcError, ipcClient, showToast } from '../../state'

/** Asks the user where to put a copy of a file. */
export function saveFile(src: string, name?: string): Promise<void> {
  return tellOfSaving(ipcClient.saveAs(src, name))
}

/** Says how it went. `saving` answers false when the user thought better of it. */
export async function tellOfSaving(saving: Promise<boolean>, done = translate('已保存')): Promise<void> {
  try {
    if (await saving) showToast(done, 'success')
  } catch (error) {
    showToast(translate('保存失败：{0}', cleanIpcError(error)), 'error')
  }
}
