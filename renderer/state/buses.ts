import type { Attachment } from '../../shared/chat/conversation'

/** Tells everyone who listens now; what is said while nobody listens is lost. */
export interface Emitter<Value> {
  /** Ends with the function that comes back. */
  on(listener: (value: Value) => void): () => void
  emit(value: Value): void
}

export function createEmitter<Value = void>(): Emitter<Value> {
  const listeners = new Set<{ listener: (value: Value) => void }>()
  return {
    on(listener) {
      const entry = { listener }
      listeners.add(entry)
      return () => listeners.delete(entry)
    },
    emit(value) {
      for (const { listener } of [...listeners]) listener(value)
    },
  }
}

/** Files to attach to the next message. */
export const composerFilesBus = createEmitter<File[]>()

/** Stored attachments for the next message, with text to add; `replace` names the chip whose place they take. */
export const composerAttachBus = createEmitter<{ atts: Attachment[]; text?: string; replace?: string }>()

/** A text for the message box, which takes the focus; without one only the focus. */
export const composerTextBus = createEmitter<string | void>()

/** Opens the model menu. */
export const modelMenuBus = createEmitter()

/** Event of the window: the opening animation of the very first start is over. */
export const introDoneEvent = 'tavrin:intro-done'
