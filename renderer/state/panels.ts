/** What is open over and beside the thread. */
import type { Message } from '../../shared/chat/conversation'
import {
  type ComposerFill,
  type ConfirmQuestion,
  isSidebarWanted,
  type PictureToEdit,
  type PreviewTarget,
} from './renderer-state'
import { getStoreState, setStoreState } from './renderer-store'

export function openSettings(tab = 'general'): void {
  setStoreState(() => ({ settingsTab: tab, paletteOpen: false, profileOpen: false }))
}

export function closeSettings(): void {
  setStoreState(() => ({ settingsTab: null }))
}

export function setPaletteOpen(open: boolean): void {
  setStoreState(() => ({ paletteOpen: open }))
}

export function setProfileOpen(open: boolean): void {
  setStoreState(() => ({ profileOpen: open, paletteOpen: false }))
}

/** Without an id, for a new project. */
export function openProjectEditor(id: string | null = null): void {
  setStoreState(() => ({ projectEditor: { id }, paletteOpen: false }))
}

export function closeProjectEditor(): void {
  setStoreState(() => ({ projectEditor: null }))
}

/** In a narrow window the sidebar floats, and comes and goes without being remembered. */
export function toggleSidebar(open = !getStoreState().sidebarOpen, remember = !getStoreState().narrowPanel): void {
  setStoreState(() => ({ sidebarOpen: open }))
  if (remember) localStorage.setItem('zivel.sidebar', open ? '1' : '0')
}

/** Without room beside the chat the sidebar hides by itself; with room again it is as the user left it. */
export function setNarrowPanel(narrow: boolean): void {
  if (getStoreState().narrowPanel === narrow) return
  setStoreState(() => ({ narrowPanel: narrow, sidebarOpen: !narrow && isSidebarWanted() }))
}

const emptyPanel = { artifactId: null, preview: null, browserOpen: false }

export function openArtifact(id: string): void {
  setStoreState(() => ({ ...emptyPanel, artifactId: id }))
}

/** Shows a file in the side panel; the file that is shown already goes away. */
export function togglePreview(target: PreviewTarget | null = null): void {
  const { preview } = getStoreState()
  const same = target !== null && preview !== null && previewKey(target) === previewKey(preview)
  setStoreState(() => (target && !same ? { ...emptyPanel, preview: target } : { preview: null }))
}

/** The file is gone from there. */
export function closePreviewOf(path: string): void {
  const { preview } = getStoreState()
  if (preview && 'path' in preview && preview.path === path) setStoreState(() => ({ preview: null }))
}

function previewKey(target: PreviewTarget): string {
  return 'att' in target ? `attachment ${target.att.id}` : `path ${target.path}:${target.line}`
}

export function openBrowserPanel(): void {
  if (getStoreState().currentId !== null) setStoreState(() => ({ ...emptyPanel, browserOpen: true }))
}

export function closePanel(): void {
  setStoreState(() => emptyPanel)
}

/** Null closes it. */
export function openImageViewer(src: string | null): void {
  setStoreState(() => ({ viewer: src }))
}

/** Null closes it. */
export function openImageEditor(src: string | null, replaceId?: string): void {
  const editor: PictureToEdit | null = src === null ? null : { src, replaceId }
  setStoreState(() => ({ editor, viewer: null }))
}

export function openSummary(convId: string | null): void {
  setStoreState(() => ({ summaryOpen: convId }))
}

export function openFold(fold: { convId: string; id: string } | null): void {
  setStoreState(() => ({ foldOpen: fold }))
}

export function openRewind(msgId: string | null = null, convId = getStoreState().currentId): void {
  if (convId !== null && getStoreState().cache[convId]) setStoreState(() => ({ rewind: { convId, msgId } }))
}

export function closeRewind(): void {
  setStoreState(() => ({ rewind: null }))
}

/** Without a run, the list of runs. */
export function openWorkflows(runId: string | null = null): void {
  setStoreState(() => ({ workflowsOpen: { runId } }))
}

export function closeWorkflows(): void {
  setStoreState(() => ({ workflowsOpen: null }))
}

/** Resolves with the user's answer. */
export function askConfirm(question: ConfirmQuestion): Promise<boolean> {
  getStoreState().confirm?.resolve(false) // one question at a time: the older one counts as declined
  return new Promise(answer => {
    const resolve = (yes: boolean) => {
      setStoreState(() => ({ confirm: null }))
      answer(yes)
    }
    setStoreState(() => ({ confirm: { ...question, resolve } }))
  })
}

export function fillComposer(fill: ComposerFill): void {
  setStoreState(({ composerFills }) => ({ composerFills: [...composerFills, fill] }))
}

/** Puts a message back into the composer, to be changed and sent again. */
export function prefillComposer(convId: string, message: Message, cut = false): void {
  if (message.role === 'user') {
    fillComposer({ convId, text: message.text, atts: message.attachments ?? [], replace: true, cut })
  }
}
