import { readdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'
import { valueText } from '../../shared/basics/values'
import { translate } from '../../shared/texts/translate'
import { ToolInputError } from '../../shared/tools/tool-failure'
import { isInsideFolders, realPathOf, samePath } from '../shell'
import { isThere } from '../shell/disk/is-there'
import { goneFolder } from './disk/gone-folder'
import { mayBeReached } from './disk/is-open'
import { plainName } from './plain-name'

/**
 * The absolute path that a tool's argument means, proven to lie in the open folders. Without an argument it is the first
 * of them.
 */
export async function resolveToolPath(argument: unknown, roots: readonly string[]): Promise<string> {
  const [first] = roots
  if (!first) throw new ToolInputError(translate('这次对话没有打开任何本地文件夹'))
  const path = resolve(
    first,
    valueText(argument)
      .trim()
      .replace(/^['"]|['"]$/g, '')
      .replace(/^~(?=[\\/]|$)/, () => homedir()),
  )
  await assertInside(path, roots)
  const gone = await goneFolder(path, roots)
  if (gone)
    throw new ToolInputError(
      translate('打开的文件夹不在原来的位置了：{0}。它可能刚被改名、移走或删除，请告诉用户', gone),
    )
  return path
}

/** The path of what may be new. Fails when Windows has no such names. */
export async function newToolPath(argument: unknown, roots: readonly string[]): Promise<string> {
  const path = await resolveToolPath(argument, roots)
  for (let at = path; process.platform === 'win32' && !(await isThere(at)) && dirname(at) !== at; at = dirname(at)) {
    if (fitsWindows(basename(at))) continue
    throw new ToolInputError(
      translate(
        'Windows 里不能有叫“{0}”的文件或文件夹：名字不能含有 < > : " | ? *，不能以句点或空格结尾，也不能是 nul、con 这样的设备名。请换个名字',
        basename(at),
      ),
    )
  }
  return path
}

/**
 * The system itself would take some of the others from us, and do harm: behind a colon the content is hidden in another
 * file, and no other program can open or delete what ends in a dot or has a device's name.
 */
export const fitsWindows = (name: string) =>
  !/[<>:"|?*\x00-\x1f]|[. ]$|^(?:con|prn|aux|nul|(?:com|lpt)\d)(?: *\.|$)/i.test(name)

/**
 * The path of something that should be there, also under the plain name that a model gives it when only one has it. Not
 * for deleting: there it may be another file.
 */
export async function existingToolPath(argument: unknown, roots: readonly string[]): Promise<string> {
  const path = await resolveToolPath(argument, roots)
  const found = await asOnDisk(path)
  if (found !== path) await assertInside(found, roots)
  return found
}

async function asOnDisk(path: string): Promise<string> {
  const folder = dirname(path)
  if (folder === path || (await isThere(path))) return path
  const [place, wanted] = [await asOnDisk(folder), plainName(basename(path))]
  let names: string[] = []
  try {
    names = (await readdir(place)).filter(name => plainName(name) === wanted)
  } catch {
    // No folder, or a closed one: the tool says what is wrong with the path as it was given.
  }
  return names.length === 1 && names[0] ? join(place, names[0]) : path
}

/** To be called again after every wait: a folder may have become a link that leads out. */
export async function assertInside(path: string, roots: readonly string[]): Promise<void> {
  if (!(await mayBeReached(path, roots))) throw new ToolInputError(translate('路径不在授权的文件夹内：{0}', path))
}

/** Below a folder in which writing needs no approval. The folder itself is not. */
export function insideFreeFolders(path: string, free: readonly string[]): boolean {
  return free.some(folder => isInsideFolders(path, [folder]) && !samePath(realPathOf(path), realPathOf(folder)))
}

/** An argument that may be empty, but not missing: under a wrong name it would count as "remove the text". */
export function requiredText(args: Record<string, unknown>, name: string): string {
  if (args[name] == null) throw new ToolInputError(translate('缺少参数 {0}，文件没有改动。要留空，请传空字符串', name))
  return valueText(args[name])
}
