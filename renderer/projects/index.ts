/*
 * Gathers the project components for other modules. Three are imported dynamically on first use;
 * the menu and the icon are exported directly.
 */
import { onFirstUse } from '../kit/on-first-use'

export { MoveToProjectMenu } from './MoveToProjectMenu'
export { ProjectIcon } from './ProjectIcon'

export const ProjectConversations = onFirstUse(() => import('./ProjectConversations'), 'ProjectConversations')
export const ProjectEditorModal = onFirstUse(() => import('./ProjectEditor'), 'ProjectEditorModal')
export const ProjectHome = onFirstUse(() => import('./ProjectHome'), 'ProjectHome')
