/** Looks into files beside the chat. */

export { FilePreviewPanel } from './FilePreviewPanel'
