import { translate } from '../../../shared/texts/translate'
import { ipcClient } from '../ipc'
import { askConfirm } from '../panels'
import { getStoreState, setStoreState } from '../renderer-store'
import { flushSettings, updateSettings } from '../settings'
import { showFailure, showToast } from '../toasts'
import { currentFolders, setCurrentFolders, storeDraftFolders } from './choices'

/** Lets tools work in these folders from now on. */
export function allowFolders(folders: string[]): void {
  const added = notAllowed(folders)
  if (added.length === 0) return
  updateSettings(settings => ({
    ...settings,
    workspace: { ...settings.workspace, folders: [...settings.workspace.folders, ...added] },
  }))
}

/** Conversations keep naming the folder, which has no effect any more. */
export function removeWorkspaceFolder(path: string): void {
  updateSettings(settings => ({
    ...settings,
    workspace: { ...settings.workspace, folders: settings.workspace.folders.filter(folder => folder !== path) },
  }))
  const { draftFolders, draftProject } = getStoreState()
  if (!draftFolders.includes(path)) return
  const left = draftFolders.filter(folder => folder !== path)
  setStoreState(() => ({ draftFolders: left }))
  if (draftProject === null) storeDraftFolders(left)
}

/** Opens the desktop's dialog for folders. Where there is none, the user is told what is missing. */
export function pickFolders(): Promise<string[]> {
  return ipcClient.pickFolders().catch(error => {
    showFailure(error)
    return []
  })
}

/** Shows a folder in the desktop's file manager. One that is gone, or not allowed any more, can't be opened. */
export async function revealFolder(path: string): Promise<void> {
  if (!(await ipcClient.reveal(path))) showToast(translate('打不开这个文件夹'), 'error')
}

/** Has the user pick folders, which are allowed and opened. Resolves with those picked. */
export async function chooseFolders(): Promise<string[]> {
  const { currentId } = getStoreState()
  const picked = await pickFolders()
  if (picked.length) await allowAndOpen(picked, currentId)
  return picked
}

/** Folders dropped on the window: opened once the user agrees that the model may use them. */
export async function allowDroppedFolders(paths: string[]): Promise<void> {
  const { currentId } = getStoreState()
  const added = notAllowed(paths)
  if (added.length && !(await askConfirm(questionFor(added)))) return
  await allowAndOpen(paths, currentId)
  const names = paths.map(path => path.split(/[\\/]/).findLast(Boolean) ?? path)
  showToast(translate('已打开文件夹：{0}', names.join(translate('、'))), 'success')
}

function questionFor(folders: string[]) {
  return {
    title:
      folders.length > 1
        ? translate('允许模型使用这 {0} 个文件夹？', folders.length)
        : translate('允许模型使用这个文件夹？'),
    message: translate(
      '{0}\n\n模型可以读取里面的文件；新建、修改、删除文件和运行命令会按你设置的审批方式进行。随时可以在输入框下方的文件夹按钮里关掉。',
      folders.join('\n'),
    ),
    okText: translate('允许'),
  }
}

/** Another conversation may be shown by now than the one they are for. */
async function allowAndOpen(folders: string[], currentId: string | null): Promise<void> {
  if (notAllowed(folders).length) {
    allowFolders(folders)
    await flushSettings()
  }
  const open = currentFolders({ ...getStoreState(), currentId })
  setCurrentFolders([...open, ...folders.filter(folder => !open.includes(folder))], currentId)
}

function notAllowed(folders: string[]): string[] {
  const allowed = getStoreState().settings?.workspace.folders ?? []
  return folders.filter(folder => !allowed.includes(folder))
}
