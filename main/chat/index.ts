export { mostMediaPerCall } from './calls/media-batch'
export { moreTools } from './calls/more-tools'
export { planTools } from './calls/plan-tool'
export type { AgentNotes, TurnAreas } from './engine'
export type { Generation, GenerationJob, GenInput, MediaFile, ReferenceMedia } from './generation'
export {
  attachmentToPicturePart,
  bytesToPicturePart,
  largestHeld,
  longPictureParts,
  picturePart,
  readAttachment,
} from './media/attachments'
export type { TaskConsents } from './requests/approvals'
export { type Cause, causeOf } from './requests/cause'
export type { RequestWatcher } from './requests/chat-requests'
export { setup } from './setup'
export { kindWords, mediaListText } from './state/media-list'
export type { SentLook, ToolCard, ToolFamily, ToolOffer, ToolRun } from './tool-family'
export type { AgentSteps, ReadingSizes, SubRun, TokenLedger, Turn, TurnAgent, WorkflowAnswer } from './turn'
