import { translate } from '../../../shared/texts/translate'
import { type RendererState, useStore } from '../../state'

/** The last part of a path; the path itself when it has none. */
export function baseName(path: string): string {
  return path.split(/[\\/]/).findLast(Boolean) ?? path
}

export function parentPath(path: string): string {
  return path.replace(/[\\/]?[^\\/]*[\\/]?$/, '') || path
}

/** Keeps the end, where paths differ. */
export function truncateStart(text: string, length: number): string {
  return text.length > length ? `…${text.slice(1 - length)}` : text
}

/** On a drive, or on another computer: `\\nas\offers`. */
const isWindows = (path: string) => /^(?:[a-z]:|\\\\)/i.test(path)

/** A path as steps show it: from the name of its open folder on. */
export function displayPath(path: string, folders: string[]): string {
  const first = folders[0]
  if (!/^(?:[a-z]:)?[\\/]/i.test(path)) {
    if (!path || !first) return path
    const inner = path.replace(/^\.[\\/]/, '')
    return isWindows(first) ? `${baseName(first)}\\${inner.replaceAll('/', '\\')}` : `${baseName(first)}/${inner}`
  }
  const onWindows = isWindows(path)
  const same = (text: string) => (onWindows ? text.toLowerCase() : text)
  for (const folder of folders) {
    const root = folder.replace(/[\\/]+$/, '')
    if (!same(path).startsWith(same(root))) continue
    const rest = path.slice(root.length)
    if (rest === '' || rest.startsWith('/') || (onWindows && rest.startsWith('\\'))) return baseName(root) + rest
  }
  return path
}

const noFolders: string[] = []

/** The folders of the open conversation, else all that the settings allow. */
export function workspaceFolders({ currentId, cache, settings }: RendererState): string[] {
  return (currentId !== null && cache[currentId]?.folders) || (settings?.workspace.folders ?? noFolders)
}

export function useWorkspaceFolders(): string[] {
  return useStore(workspaceFolders)
}

/** Of many, only how many they are. Those of one name are told apart by their folders. */
export function fileNames(paths: string[]): string {
  if (paths.length > 3) return translate('{0} 个文件', paths.length)
  const names = paths.map(baseName)
  const inFolder = (path: string) => baseName(parentPath(path)) + path.slice(parentPath(path).length)
  return (new Set(names).size < names.length ? paths.map(inFolder) : names).join(translate('、'))
}
