import { translate } from './translate'

/** The last part of a path; the path itself when it has none. */
export function baseName(path: string): string {
  return path.split(/[\\/]/).findLast(Boolean) ?? path
}

export function parentPath(path: string): string {
  return path.replace(/[\\/]?[^\\/]*[\\/]?$/, '') || path
}

/** Of many, only how many they are. Those of one name are told apart by their folders. */
export function fileNames(paths: string[]): string {
  if (paths.length > 3) return translate('{0} 个文件', paths.length)
  const names = paths.map(baseName)
  const inFolder = (path: string) => baseName(parentPath(path)) + path.slice(parentPath(path).length)
  return (new Set(names).size < names.length ? paths.map(inFolder) : names).join(translate('、'))
}
