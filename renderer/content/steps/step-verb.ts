import type { ToolPart } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'

/** How a step is called. Chinese needs one word for what was done and what is only wanted; English tells them apart. */
export interface StepWords {
  done: string
  /** While it runs. */
  doing: string
  /** While it waits for the user, and when it came to nothing. */
  wanted?: string
}

export function stepVerb({ status }: ToolPart, { done, doing, wanted = done }: StepWords): string {
  return translate(status === 'running' ? doing : status === 'done' ? done : wanted)
}
