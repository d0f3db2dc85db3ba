import { ipcClient } from './ipc'

export const isMac = () => ipcClient.platform === 'darwin'
export const isWindows = () => ipcClient.platform === 'win32'

/** The key that shortcuts are held with, as it is written on the keyboard. */
export const modKeyLabel = () => (isMac() ? '⌘' : 'Ctrl')
