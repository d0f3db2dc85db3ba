import { dirname } from 'node:path'
import { pathToFileURL } from 'node:url'
import { startOrTell } from '../system/start-or-tell'
import type { Bus, Remote } from './bus'

const fileManager: Remote = {
  service: 'org.freedesktop.FileManager1',
  path: '/org/freedesktop/FileManager1',
  interface: 'org.freedesktop.FileManager1',
}
const patience = 5000

/** Hands a file, folder or address to the program that the user has for it. Answers what went wrong, or "". */
export function open(target: string): Promise<string> {
  return new Promise(resolve => {
    const opener = startOrTell('xdg-open', [target], { detached: true, stdio: ['ignore', 'ignore', 'pipe'] })
    let errors = ''
    opener.stderr?.on('data', piece => {
      errors += piece
    })
    opener.on('error', error => resolve(error.message))
    opener.on('close', code => resolve(code === 0 ? '' : errors.trim() || `xdg-open: ${code}`))
    // On some desktops it stays for as long as the program it has started.
    setTimeout(() => resolve(''), patience).unref()
    opener.unref()
  })
}

/** Opens the folder with the file selected, or at least the folder. */
export async function showInFolder(bus: Bus | null, path: string): Promise<void> {
  const shown = bus?.call(fileManager, 'ShowItems', 'ass', [pathToFileURL(path).href], '')
  await (shown ?? Promise.reject()).catch(() => open(dirname(path)))
}
