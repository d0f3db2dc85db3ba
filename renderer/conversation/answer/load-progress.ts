import type { MessageVariant } from '../../../shared/chat/conversation'

const loadingStages = ['load', 'kilnor-start', 'kilnor-load', 'ready'] as const

export type LoadProgress = NonNullable<MessageVariant['progress']> & { stage: (typeof loadingStages)[number] }

/** How far the model is, as long as an answer has nothing else to show than that it waits for one on this computer. */
export function loadProgressOf({ status, parts, progress }: MessageVariant): LoadProgress | undefined {
  const stage = loadingStages.find(one => one === progress?.stage)
  return status === 'streaming' && parts.length === 0 && progress && stage ? { ...progress, stage } : undefined
}
