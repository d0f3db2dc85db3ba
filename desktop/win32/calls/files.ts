import koffi from 'koffi'
import { create, faceOf, method, release, startCom } from './com'
import { type Handle, kernel, shell, sure, textIn, WindowsError } from './library'

koffi.struct('SHFILEOPSTRUCTW', {
  window: 'intptr',
  what: 'uint32',
  from: 'uint8 *',
  to: 'void *',
  flags: 'uint16',
  aborted: 'int32',
  names: 'void *',
  title: 'void *',
})
interface FileOperation {
  aborted: number
}
const SHFileOperationW = shell<(operation: FileOperation) => number>(
  'int SHFileOperationW(_Inout_ SHFILEOPSTRUCTW *operation)',
)
const GetDriveTypeW = kernel<(root: string) => number>('uint32 GetDriveTypeW(str16 root)')
koffi.struct('SHELLEXECUTEINFOW', {
  size: 'uint32',
  flags: 'uint32',
  window: 'intptr',
  verb: 'str16',
  file: 'str16',
  values: 'str16',
  folder: 'str16',
  show: 'int',
  instance: 'intptr',
  list: 'void *',
  kind: 'str16',
  kindKey: 'intptr',
  hotKey: 'uint32',
  icon: 'intptr',
  process: 'intptr',
})
const ShellExecuteExW = shell<(order: object) => boolean>('bool ShellExecuteExW(_Inout_ SHELLEXECUTEINFOW *order)')
const ILCreateFromPathW = shell<(path: string) => Handle>('intptr ILCreateFromPathW(str16 path)')
const ILFree = shell<(list: Handle) => void>('void ILFree(intptr list)')
const SHOpenFolderAndSelectItems = shell<(folder: Handle, count: number, items: null, flags: number) => number>(
  'int32 SHOpenFolderAndSelectItems(intptr folder, uint32 count, void *items, uint32 flags)',
)

const remove = 3
const silent = 0x4 | 0x10 | 0x400
const [keepInBin, warnWithoutBin] = [0x40, 0x4000]

export const isOnFixedDrive = (root: string): boolean => GetDriveTypeW(root) === 3

/**
 * Moves a file or folder to the recycle bin. Where that has no room for it, Windows asks the user. It must be there:
 * looking for one that is not may take for ever.
 */
export function recycle(path: string): void {
  startCom()
  const operation = {
    window: 0,
    what: remove,
    from: Buffer.from(`${path}\0\0`, 'utf16le'),
    to: null,
    flags: silent | keepInBin | warnWithoutBin,
    aborted: 0,
    names: null,
    title: null,
  }
  const error = SHFileOperationW(operation)
  // These numbers are its own. Elsewhere in Windows they mean something else.
  if (error >= 0x71 && error <= 0xb7) {
    const why = path.length < 260 ? `error 0x${error.toString(16)}` : 'its path is too long'
    throw new Error(`The recycle bin does not take ${path}: ${why}`)
  }
  if (error) throw new WindowsError(error)
  if (operation.aborted) throw new Error('The user kept it')
}

/** Hands a file, folder or address to the program that the user has for it. */
export function open(target: string): void {
  startCom()
  const [noMessages, untilDone, normal] = [0x400, 0x100, 1]
  const none = { window: 0, verb: null, values: null, folder: null, instance: 0, list: null, kind: null, kindKey: 0 }
  const size = koffi.sizeof('SHELLEXECUTEINFOW')
  const order = {
    ...none,
    size,
    flags: noMessages | untilDone,
    file: target,
    show: normal,
    hotKey: 0,
    icon: 0,
    process: 0,
  }
  sure(ShellExecuteExW(order), target)
}

/** Opens the folder with the file selected. */
export function showInFolder(path: string): void {
  startCom()
  const item = sure(ILCreateFromPathW(path))
  const result = SHOpenFolderAndSelectItems(item, 0, null, 0)
  ILFree(item)
  if (result < 0) throw new WindowsError(result)
}

const shellLink = ['00021401-0000-0000-c000-000000000046', '000214f9-0000-0000-c000-000000000046'] as const
const storedFile = '0000010b-0000-0000-c000-000000000046'
const load = method<[path: string, mode: number]>(5, 'str16 path, uint32 mode')
const getPath = method<[path: Buffer, size: number, file: null, how: number]>(
  3,
  '_Out_ uint8 *path, int size, void *file, uint32 how',
)

/** What a shortcut leads to. Empty when that is no file, as with a page of the settings. */
export function targetOf(shortcut: string): string {
  startCom()
  const link = create(...shellLink)
  const stored = faceOf(link, storedFile)
  try {
    load(stored, shortcut, 0)
    const path = Buffer.alloc(2 * 1024)
    getPath(link, path, path.length / 2, null, 0)
    return textIn(path)
  } finally {
    release(stored)
    release(link)
  }
}
