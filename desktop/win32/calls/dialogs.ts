import koffi from 'koffi'
import type { Filter } from '../../api'
import { answered, create, guid, method, release, startCom, takeText } from './com'
import { type Handle, kernel, library, type Out, shell, succeeded, sure, WindowsError } from './library'

/** Windows' own dialogs. Each holds up its thread until the user has answered. */

export interface FileQuestion {
  kind: 'open' | 'folder' | 'save'
  /** The window that it stands over; 0 for none. */
  owner: Handle
  title: string
  button?: string
  several?: boolean
  filters?: Filter[]
  folder?: string
  name?: string
}

koffi.struct('COMDLG_FILTERSPEC', { name: 'str16', pattern: 'str16' })
const SHCreateItemFromParsingName = shell<(path: string, context: null, face: Buffer, item: Out<Handle>) => number>(
  'int32 SHCreateItemFromParsingName(str16 path, void *context, uint8 *face, _Out_ intptr *item)',
)
const show = method<[owner: Handle]>(3, 'intptr owner')
const setFileTypes = method<[count: number, filters: object[]]>(4, 'uint32 count, COMDLG_FILTERSPEC *filters')
const setOptions = method<[options: number]>(9, 'uint32 options')
const setFolder = method<[folder: Handle]>(12, 'intptr folder')
const setFileName = method<[name: string]>(15, 'str16 name')
const setTitle = method<[title: string]>(17, 'str16 title')
const setOkLabel = method<[text: string]>(18, 'str16 text')
const getResult = method<[item: Out<Handle>]>(20, '_Out_ intptr *item')
const setDefaultExtension = method<[extension: string]>(22, 'str16 extension')
const getResults = method<[items: Out<Handle>]>(27, '_Out_ intptr *items')
const getCount = method<[count: Out<number>]>(7, '_Out_ uint32 *count')
const getItemAt = method<[index: number, item: Out<Handle>]>(8, 'uint32 index, _Out_ intptr *item')
const getDisplayName = method<[kind: number, name: Out<Handle>]>(5, 'uint32 kind, _Out_ intptr *name')

const openDialog = ['dc1c5a9c-e88a-4dde-a5a1-60f82a20aef7', 'd57c7288-d4ad-4768-be02-9d969532d960'] as const
const saveDialog = ['c0b4e2f3-ba21-4773-8dba-335ec946eb8b', '84bccd23-5fde-4cdb-aea4-af64b83d78ab'] as const
const shellItem = '43826d1e-e718-42ee-bc55-a1e261c37bfe'
const options = {
  ...{ askBeforeOverwriting: 2, staysInFolder: 8, folders: 0x20, filesOnly: 0x40, several: 0x200 },
  ...{ existingFolder: 0x800, existingItem: 0x1000 },
}
/** Else a mistyped folder is taken for one, and the one that was chosen can't be renamed while this program runs. */
const always = options.filesOnly | options.staysInFolder | options.existingFolder
const cancelled = 0x800704c7 | 0
const fullPath = 0x80058000

function pathOf(item: Handle): string {
  try {
    return takeText(answered(name => getDisplayName(item, fullPath, name)))
  } finally {
    release(item)
  }
}

/** Answers the paths; none when the user cancelled. */
export function askForFiles(o: FileQuestion): string[] {
  const { kind, filters = [] } = o
  startCom()
  const [maker, face] = kind === 'save' ? saveDialog : openDialog
  const dialog = create(maker, face)
  try {
    const { existingItem, folders, askBeforeOverwriting } = options
    const own = { open: existingItem, folder: existingItem | folders, save: askBeforeOverwriting }[kind]
    setOptions(dialog, always | own | (o.several ? options.several : 0))
    setTitle(dialog, o.title)
    if (o.button) setOkLabel(dialog, o.button)
    if (filters.length > 0) {
      const patterns = filters.map(({ name, extensions }) => ({
        name,
        pattern: extensions.map(end => `*.${end}`).join(';'),
      }))
      setFileTypes(dialog, patterns.length, patterns)
    }
    if (kind === 'save') setDefaultExtension(dialog, filters[0]?.extensions[0] ?? '')
    if (o.name) setFileName(dialog, o.name)
    if (o.folder) startIn(dialog, o.folder)
    if (!answers(() => show(dialog, o.owner))) return []
    if (kind === 'save') return [pathOf(answered(item => getResult(dialog, item)))]
    const items = answered(list => getResults(dialog, list))
    const count = answered<number>(out => getCount(items, out))
    const paths = Array.from({ length: count }, (_, index) => pathOf(answered(item => getItemAt(items, index, item))))
    release(items)
    return paths
  } finally {
    release(dialog)
  }
}

/** Without the folder, the dialog starts where it was last. */
function startIn(dialog: Handle, folder: string): void {
  const item: Out<Handle> = [0]
  if (SHCreateItemFromParsingName(folder, null, guid(shellItem), item) < 0) return
  setFolder(dialog, item[0])
  release(item[0])
}

function answers(ask: () => void): boolean {
  try {
    ask()
    return true
  } catch (error) {
    if (error instanceof WindowsError && error.code === cancelled) return false
    throw error
  }
}

// Questions

koffi.struct('ACTCTXW', {
  size: 'uint32',
  flags: 'uint32',
  source: 'str16',
  architecture: 'uint16',
  language: 'uint16',
  folder: 'str16',
  resource: 'uintptr',
  application: 'str16',
  module: 'intptr',
})
const CreateActCtxW = kernel<(context: object) => Handle>('intptr CreateActCtxW(ACTCTXW *context)')
const ActivateActCtx = kernel<(context: Handle, cookie: Out<number>) => boolean>(
  'bool ActivateActCtx(intptr context, _Out_ uintptr *cookie)',
)
const DeactivateActCtx = kernel<(flags: number, cookie: number) => boolean>(
  'bool DeactivateActCtx(uint32 flags, uintptr cookie)',
)
// The structures of a task dialog are packed to single bytes.
koffi.pack('TASKDIALOG_BUTTON', { id: 'int', text: 'str16' })
koffi.pack('TASKDIALOGCONFIG', {
  size: 'uint32',
  owner: 'intptr',
  instance: 'intptr',
  flags: 'uint32',
  commonButtons: 'uint32',
  title: 'str16',
  icon: 'uintptr',
  heading: 'str16',
  text: 'str16',
  buttonCount: 'uint32',
  buttons: 'TASKDIALOG_BUTTON *',
  defaultButton: 'int',
  radioCount: 'uint32',
  radios: 'void *',
  defaultRadio: 'int',
  checkText: 'str16',
  moreText: 'str16',
  moreOpen: 'str16',
  moreClosed: 'str16',
  footerIcon: 'uintptr',
  footer: 'str16',
  callback: 'void *',
  data: 'intptr',
  width: 'uint32',
})
const TaskDialogIndirect = library('comctl32.dll')<
  (config: object, button: Out<number>, radio: null, check: null) => number
>('int32 TaskDialogIndirect(TASKDIALOGCONFIG *config, _Out_ int *button, void *radio, void *check)')

export interface Question {
  owner: Handle
  title: string
  message: string
  detail?: string
  buttons: string[]
  default: number
  cancel: number
}

const firstButton = 100
const [escapeCancels, overItsOwner] = [8, 0x1000]

/** Answers the position of the chosen button. */
export function askQuestion(o: Question): number {
  return withNewControls(() => {
    const chosen: Out<number> = [0]
    const nothing = { instance: 0, commonButtons: 0, icon: 0, radioCount: 0, radios: null, defaultRadio: 0 }
    const noMore = { checkText: null, moreText: null, moreOpen: null, moreClosed: null, footerIcon: 0, footer: null }
    const config = {
      ...nothing,
      ...noMore,
      size: koffi.sizeof('TASKDIALOGCONFIG'),
      owner: o.owner,
      flags: escapeCancels | overItsOwner,
      title: o.title,
      heading: o.message,
      text: o.detail ?? null,
      buttonCount: o.buttons.length,
      // One ampersand alone underlines the letter after it.
      buttons: o.buttons.map((text, index) => ({ id: firstButton + index, text: text.replaceAll('&', '&&') })),
      defaultButton: firstButton + o.default,
      callback: null,
      data: 0,
      width: 0,
    }
    succeeded(TaskDialogIndirect(config, chosen, null, null))
    return chosen[0] >= firstButton ? chosen[0] - firstButton : o.cancel
  })
}

/** Programs get the dialogs of old unless they ask for the new ones. Windows' own shell has a text that does. */
function withNewControls<T>(use: () => T): T {
  const [resourceGiven, shellsManifest] = [8, 124]
  const source = `${process.env.SystemRoot ?? 'C:\\Windows'}\\System32\\shell32.dll`
  const none = { architecture: 0, language: 0, folder: null, application: null, module: 0 }
  const context = { size: koffi.sizeof('ACTCTXW'), flags: resourceGiven, source, resource: shellsManifest, ...none }
  const handle = CreateActCtxW(context)
  if (handle === -1) throw new WindowsError()
  const cookie: Out<number> = [0]
  sure(ActivateActCtx(handle, cookie))
  try {
    return use()
  } finally {
    DeactivateActCtx(0, cookie[0])
  }
}
