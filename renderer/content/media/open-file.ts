import { translate } from '../../../shared/texts/translate'
import { cleanIpcError, ipcClient, showToast } from '../../state'

/** Opens a file in the program that the system has for its kind. */
export async function openFile(src: string, name?: string): Promise<void> {
  try {
    if (!(await ipcClient.openFile(src, name))) showToast(translate('没有找到可以打开这个文件的程序'), 'error')
  } catch (error) {
    showToast(cleanIpcError(error), 'error')
  }
}

export async function showInFolder(path: string): Promise<void> {
  if (!(await ipcClient.reveal(path).catch(() => false))) showToast(translate('文件已不在了'), 'error')
}
