import type { Conversation } from '../../../shared/chat/conversation'
import type { Project } from '../../../shared/project'
import { translate } from '../../../shared/texts/translate'
import { askConfirm } from '../panels'
import type { RendererState } from '../renderer-state'
import { getStoreState, setStoreState } from '../renderer-store'
import { flushSettings, updateSettings } from '../settings'
import { showToast } from '../toasts'
import { updateConversation } from './conversation-cache'
import { moveToProject } from './edit-conversations'
import { allowFolders } from './folders'
import { freshDraft, loadConversation } from './open-conversation'

/** Stores a new project, or the changed fields of a known one. */
export async function saveProject(project: Omit<Project, 'createdAt'>): Promise<void> {
  const old = getStoreState().settings?.projects.find(({ id }) => id === project.id)
  allowFolders(project.folders.filter(folder => !old?.folders.includes(folder)))
  updateSettings(settings => {
    const { projects } = settings
    const known = projects.some(({ id }) => id === project.id)
    return {
      ...settings,
      projects: known
        ? projects.map(entry => (entry.id === project.id ? { ...entry, ...project } : entry))
        : [...projects, { ...project, createdAt: Date.now() }],
    }
  })
  if (old) setStoreState(state => (state.draftProject === project.id ? changedDraft(state, old, project) : {}))
  await flushSettings()
  if (old) await openInChats(project, old.folders)
}

/** The project's chats go on in the folders that it has now. */
async function openInChats({ id, folders }: Pick<Project, 'id' | 'folders'>, old: string[]): Promise<void> {
  if (String(folders) === String(old)) return
  const inside = getStoreState().convs.filter(({ projectId }) => projectId === id)
  // One after the other: hundreds at once would hold up the window.
  for (const { id: convId } of inside) {
    await loadConversation(convId).catch(() => {}) // a damaged one has no folders
    const change = (conversation: Conversation) => ({
      ...conversation,
      folders: changedFolders(conversation.folders, old, folders),
    })
    updateConversation(convId, change, { save: 'now' })
  }
}

/** What a project has got is opened beside what the user picked, and what it has lost is closed. */
function changedFolders(open: string[], old: string[], folders: string[]): string[] {
  const added = folders.filter(folder => !old.includes(folder) && !open.includes(folder))
  return [...open.filter(folder => folders.includes(folder) || !old.includes(folder)), ...added]
}

/** The chat that is about to begin in a project takes up what has changed there, and keeps what the user picked for it. */
function changedDraft(
  { draftFolders, draftModel, settings }: RendererState,
  old: Project,
  { folders, modelRef }: Pick<Project, 'folders' | 'modelRef'>,
): Partial<RendererState> {
  return {
    draftFolders: changedFolders(draftFolders, old.folders, folders),
    draftModel: modelRef === old.modelRef ? draftModel : (modelRef ?? settings?.defaultModel ?? null),
  }
}

/** The project's conversations stay, outside any project. */
export async function deleteProject(id: string): Promise<void> {
  const { settings, convs } = getStoreState()
  const project = settings?.projects.find(entry => entry.id === id)
  if (!project) return
  const inside = convs.filter(({ projectId }) => projectId === id).map(conversation => conversation.id)
  const yes = await askConfirm({
    title: translate('删除项目「{0}」？', project.name),
    message: inside.length
      ? translate('项目里的 {0} 个对话会移到普通对话列表，不会被删除。文件夹里的文件也不受影响。', inside.length)
      : translate('文件夹里的文件不受影响。'),
    okText: translate('删除项目'),
    danger: true,
  })
  if (!yes) return
  if (inside.length > 0 && !(await moveToProject(inside, null))) return
  updateSettings(current => ({ ...current, projects: current.projects.filter(entry => entry.id !== id) }))
  setStoreState(state => ({ projectEditor: null, ...(state.draftProject === id && freshDraft(state)) }))
  showToast(translate('已删除项目「{0}」', project.name), 'success')
}
