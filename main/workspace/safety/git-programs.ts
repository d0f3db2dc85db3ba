import { dirname, join } from 'node:path'
import { isFile, textOfFile } from '../../shell/disk/look'

/** Settings by which git runs a program when one only looks, adds or commits. */
const runs = /^\s*(?:textconv|external|clean|smudge|process|pager|editor|command|driver|sshcommand|program)\s*=(.*)$/gim

/**
 * Whether a folder's own settings name programs for git. A clone has none, but a folder that came as an archive may, and
 * the first thing that anybody does there is to look how it stands.
 */
export function namesPrograms(folder: string): boolean {
  const isRepository = isFile(join(folder, 'HEAD')) // without a folder of files around it
  const text = textOfFile(join(folder, ...(isRepository ? [] : ['.git']), 'config'))
  if (text === null) return dirname(folder) !== folder && namesPrograms(dirname(folder))
  return Array.from(text.matchAll(runs), ([, value = '']) => value).some(
    value => !/^\s*"?git-lfs\b[\w\s%.-]*"?$/.test(value),
  )
}
