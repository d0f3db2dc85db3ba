/*
 * Opens a file in the system's program for it, or shows an error toast if there is none. A
 * rejected call passes on to the caller.
 */
import { translate } from '../../shared/texts/translate'
import { ipcClient, showToast } from '../state'

export async function openWithSystem(address: string): Promise<void> {
  if (!(await ipcClient.openFile(address))) showToast(translate('没有找到可以打开这个文件的程序'), 'error')
}
