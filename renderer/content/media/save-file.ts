import { translate } from '../../../shared/texts/translate'
import { ipcClient, showToast } from '../../state'

/** Asks the user where to put a copy of a file. */
export async function saveFile(src: string, name?: string): Promise<void> {
  if (await ipcClient.saveAs(src, name)) showToast(translate('已保存'), 'success')
}
