/** The main window's state and everything that changes it. */

export * from './buses'
export * from './clean-ipc-error'
export * from './conversations/answer-again'
export * from './conversations/choices'
export { flushConversationSaves } from './conversations/conversation-cache'
export * from './conversations/edit-conversations'
export * from './conversations/file-journal'
export * from './conversations/folders'
export * from './conversations/open-conversation'
export * from './conversations/projects'
export { type RewindMode, rewindTo, undoRewind } from './conversations/rewind'
export {
  markFileChangeUndone,
  markMemoryChangeUndone,
  patchVideoMeta,
  refreshMemoryView,
} from './conversations/tool-marks'
export * from './effort'
export * from './freeze-thread-column'
export * from './ipc'
export { languageNeedsReload, switchUiLanguage, veiledStart } from './language'
export * from './panels'
export type * from './renderer-state'
export * from './renderer-store'
export { answerText } from './request/answer-text'
export { flushSettings, updateSettings } from './settings'
export * from './start-renderer'
export * from './summaries/folds'
export * from './theme'
export * from './toasts'
export * from './turns/abort-chat'
export * from './turns/agents'
export * from './turns/answer-approval'
export * from './turns/resume'
export * from './turns/schedules'
export * from './turns/send-message'
export * from './turns/steering'
