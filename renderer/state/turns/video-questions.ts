/*
 * Marks every ask part in all variants of a message as answered through the conversation cache;
 * user messages come back unchanged.
 */
import type { GenParams } from '../../../shared/generation'
import { updateMessage } from '../conversations/conversation-cache'

/** Closes the question of an answer, with the settings that were chosen. */
export function answerAsk(convId: string, msgId: string, values: GenParams): void {
  // Chosen values are spread last, so they replace same-named ones already on the part, while
  // other keys stay.
  updateMessage(
    convId,
    msgId,
    message =>
      message.role === 'user'
        ? message
        : {
            ...message,
            variants: message.variants.map(variant => ({
              ...variant,
              parts: variant.parts.map(part =>
                part.type === 'ask' ? { ...part, state: 'answered', values: { ...part.values, ...values } } : part,
              ),
            })),
          },
    { save: 'later' },
  )
}
