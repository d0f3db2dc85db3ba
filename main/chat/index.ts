export { computerIntentPattern, isComputerTool } from './calls/computer-tools'
export { planTools } from './calls/plan-tool'
export type { AgentNotes } from './engine'
export type { Generation, GenerationJob, MediaFile, ReferenceMedia } from './generation'
export { attachmentToPicturePart, largestHeld, picturePart, readAttachment } from './media/attachments'
export { mostMediaPerCall } from './media/media-batch'
export { kindWords, mediaListText } from './media/media-index'
export {
  dropMediaMentions,
  hasReferenceMedia,
  mostReferences,
  readReferenceMedia,
  withinReferenceLimits,
} from './media/references'
export type { TaskConsents } from './requests/approvals'
export type { RequestWatcher } from './requests/chat-requests'
export { setup } from './setup'
export type { ToolCard, ToolFamily, ToolOffer, ToolRun } from './tool-family'
export type { ReadingSizes, Turn } from './turn'
