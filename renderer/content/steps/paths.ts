import { baseName } from '../../../shared/texts/file-names'
import { type RendererState, useStore } from '../../state'

export { baseName, fileNames, parentPath } from '../../../shared/texts/file-names'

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
