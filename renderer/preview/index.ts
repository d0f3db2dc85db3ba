/** Looks into files beside the chat. */

import { onFirstUse } from '../kit/on-first-use'

export const FilePreviewPanel = onFirstUse(() => import('./FilePreviewPanel'), 'FilePreviewPanel')
